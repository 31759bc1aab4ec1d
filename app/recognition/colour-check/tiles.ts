import { clamp } from '../../shell/clamp.ts';
import { byId } from '../../shell/dom.ts';
import type { Point } from '../../shell/homography.ts';
import type { CheckBead } from '../check-beads.ts';
import { activeBeads, colourCheck } from './state.ts';
import { hasChart, thumbnailOf } from './thumbnails.ts';

const pane = () => byId('ccBeads', HTMLElement);

/** The beads on show by id. A bucket may hold thousands, so tiles are changed one by one and never drawn anew for a tap. */
let tiles = new Map<number, HTMLElement>();

/** Little pictures are cut a group at a time, when its first tile comes near: to watch every tile takes longer than to cut. */
const GROUP = 10;
let groups = new Map<Element, CheckBead[]>();
let nearView: IntersectionObserver;

function cutNearPictures(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    if (!isIntersecting) continue;
    nearView.unobserve(target);
    for (const bead of groups.get(target) ?? []) {
      const thumbnail = thumbnailOf(bead);
      if (thumbnail) tiles.get(bead.id)?.style.setProperty('background-image', `url(${thumbnail})`);
    }
  }
}

const idOf = (tile: Element): number => Number((tile as HTMLElement).dataset.bead);

export function renderTiles(): void {
  nearView.disconnect();
  const shown = activeBeads();
  tiles = new Map(shown.map((bead) => [bead.id, tileOf(bead)]));
  if (shown.length > 0) pane().replaceChildren(...tiles.values());
  else {
    const hint = document.createElement('p');
    hint.textContent = '该桶无珠子';
    pane().replaceChildren(hint);
  }
  const rendered = [...tiles.values()];
  groups = new Map();
  for (let at = 0; at < shown.length; at += GROUP) {
    groups.set(rendered[at], shown.slice(at, at + GROUP));
    nearView.observe(rendered[at]);
  }
  showSelection();
}

function tileOf({ id, x, y, hex }: CheckBead): HTMLElement {
  const tile = document.createElement('button');
  tile.ariaLabel = `${x + 1},${y + 1}`;
  tile.className = hex || hasChart() ? 'tile' : 'tile checker';
  tile.dataset.bead = String(id);
  if (hex) tile.style.setProperty('--c', hex);
  return tile;
}

/** Shows which beads are selected, and what can be done with them. */
export function showSelection(): void {
  for (const [id, tile] of tiles) showSelected(tile, colourCheck.selected.has(id));
  showCount();
}

function showCount(): void {
  byId('ccSelCount', HTMLElement).textContent =
    colourCheck.selected.size > 0 ? `已选 ${colourCheck.selected.size} 颗` : '';
  byId('ccQuick', HTMLElement).classList.toggle('off', colourCheck.selected.size === 0);
}

function select(id: number, on: boolean): void {
  if (on) colourCheck.selected.add(id);
  else colourCheck.selected.delete(id);
  const tile = tiles.get(id);
  if (tile) showSelected(tile, on);
}

function showSelected(tile: HTMLElement, on: boolean): void {
  tile.classList.toggle('sel', on);
  tile.ariaPressed = String(on);
}

function tileAt({ x, y }: Point): number | null {
  const tile = document.elementFromPoint(x, y)?.closest('#ccBeads .tile');
  return tile ? idOf(tile) : null;
}

const STEP = 10;
const MOST_STEPS = 32;

/** Selects, or clears, every bead under a finger that moves over the tiles. */
function startPainting(): void {
  let last: Point | null = null;
  let selects = true;
  const paintAt = (point: Point) => {
    const id = tileAt(point);
    if (id !== null) select(id, selects);
  };
  const pointOf = ({ touches: [touch] }: TouchEvent): Point => ({ x: touch.clientX, y: touch.clientY });

  pane().addEventListener(
    'touchstart',
    (event) => {
      if (!colourCheck.paint) return;
      event.preventDefault();
      last = pointOf(event);
      const under = tileAt(last);
      selects = under === null || !colourCheck.selected.has(under);
      paintAt(last);
      showCount();
    },
    { passive: false },
  );
  pane().addEventListener(
    'touchmove',
    (event) => {
      if (!colourCheck.paint || !last) return;
      event.preventDefault();
      const from = last;
      const to = pointOf(event);
      const distance = Math.hypot(to.x - from.x, to.y - from.y);
      if (distance < 2) return;
      // A quick finger jumps over beads: look between the points as well.
      const steps = clamp(Math.ceil(distance / STEP), 1, MOST_STEPS);
      for (let step = 1; step <= steps; step++) {
        const share = step / steps;
        paintAt({ x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share });
      }
      last = to;
      showCount();
    },
    { passive: false },
  );
  const end = () => {
    last = null;
  };
  pane().addEventListener('touchend', end);
  pane().addEventListener('touchcancel', end);
}

export function startTiles(): void {
  nearView = new IntersectionObserver(cutNearPictures, { root: pane(), rootMargin: '300px 0px' });
  pane().addEventListener('click', (event) => {
    const tile = (event.target as Element).closest('.tile');
    if (!tile) return;
    select(idOf(tile), !colourCheck.selected.has(idOf(tile)));
    showCount();
  });
  startPainting();
}
