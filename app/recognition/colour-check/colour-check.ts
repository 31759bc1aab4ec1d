import { html, nothing, render } from 'lit-html';
import { beadingRun, startBeading } from '../../canvas/beading-run.ts';
import { edit } from '../../canvas/edit.ts';
import { editor } from '../../canvas/state.ts';
import { canUndo, undo } from '../../canvas/undo.ts';
import { saveDrawing } from '../../drawings/save.ts';
import { inkOn } from '../../pattern/colour.ts';
import type { Bead } from '../../pattern/types.ts';
import { assign } from '../../shell/assign.ts';
import { beadColour, byId, onPress, showPressed } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, isLayerOpen, openLayer } from '../../shell/layers.ts';
import { afterDrawing } from '../../shell/pace.ts';
import { services } from '../../shell/services.ts';
import { markRecognitionTiming } from '../bridge.ts';
import { BLANK, beadsToCheck, UNREAD } from '../check-beads.ts';
import { rememberPrediction, sendCorrections } from '../feedback/feedback.ts';
import { recognition } from '../session.ts';
import { closeAssignLayer, openAssignSheet, startAssignSheet } from './assign.ts';
import { type CheckBucket, firstToCheck, infoText, isChangedBy, printedText, replaceBeads } from './model.ts';
import { activeBeads, colourCheck, currentBuckets } from './state.ts';
import { chartSize, useChart } from './thumbnails.ts';
import { renderTiles, showSelection, startTiles } from './tiles.ts';

let road: { back(): void };

/** Opens the review of the current pattern, bead by bead, against what the chart's legend declares. */
export function openColourCheck(): void {
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  colourCheck.beads = beadsToCheck();
  rememberPrediction(pattern, colourCheck.beads);
  useChart(pattern.chart ?? null, renderTiles);
  colourCheck.activeKey = firstToCheck(currentBuckets())?.key ?? '';
  colourCheck.selected.clear();
  colourCheck.recent = [];
  setPaint(false);
  openLayer('colorCheckPage');
  renderColourCheck();
  markRecognitionTiming('reviewActive');
  if (recognition.applied?.prepareMode !== 'local_lane') return;
  afterDrawing(() => {
    if (isLayerOpen('colorCheckPage')) markRecognitionTiming('reviewFrame');
  });
}

function renderColourCheck(): void {
  const buckets = currentBuckets();
  const active = buckets.find(({ key }) => key === colourCheck.activeKey);
  byId('ccInfo', HTMLElement).textContent = infoText(buckets, recognition.expected, recognition.unverified);
  render(buckets.map(bucketItem), byId('ccBuckets', HTMLElement));
  const name = byId('ccBkName', HTMLElement);
  name.textContent = active ? (NAMES[active.key] ?? active.key) : '—';
  name.classList.toggle('code', !!active && !NAMES[active.key]);
  const stats = byId('ccBkStats', HTMLElement);
  stats.textContent = active ? `${active.label} · ${active.count} 颗` : '';
  stats.classList.toggle('diff', active?.tone === 'diff');
  byId('ccBkPrinted', HTMLElement).textContent = printedText(
    colourCheck.activeKey,
    recognition.expected,
    recognition.unverified,
  );
  renderTiles();
  render(quickChips(buckets), byId('ccChips', HTMLElement));
}

const NAMES: Record<string, string> = { [BLANK]: '空桶', [UNREAD]: '未识别（读不出的格）' };

/** The brightness above which a code is printed dark on its bead. */
const DARK_PRINT_FROM = 140;

function bucketItem({ key, hex, label, tone }: CheckBucket) {
  const kind = key === BLANK ? 'blank' : key === UNREAD ? 'unread' : 'full';
  const style = kind === 'full' && hex ? `${beadColour(hex)};color:${inkOn(hex, DARK_PRINT_FROM)}` : nothing;
  const isOn = key === colourCheck.activeKey;
  return html`
    <button class="bucket ${tone} ${isOn ? 'on' : ''}" aria-pressed=${isOn} @click=${() => selectBucket(key)}>
      <span class="bead ${kind}" style=${style}>${key.slice(0, 4)}</span>${label}
    </button>`;
}

function quickChips(buckets: CheckBucket[]) {
  const codes = buckets.filter(({ key }) => key !== BLANK && key !== UNREAD);
  const recent = colourCheck.recent.flatMap((code) => codes.find(({ key }) => key === code) ?? []);
  const chip = ({ key, hex }: CheckBucket) =>
    hex &&
    html`
      <button @click=${() => quickReplace({ name: key, hex })}>
        <span class="bead" style=${beadColour(hex)}></span>${key.slice(0, 4)}
      </button>`;
  return html`
    <button @click=${() => quickReplace(null)}><span class="bead checker"></span>${BLANK}</button>
    ${[...recent, ...codes.filter((bucket) => !recent.includes(bucket))].map(chip)}`;
}

function quickReplace(target: Bead | null): void {
  if (colourCheck.selected.size === 0) myToast('请先选珠子');
  else replaceSelected(target);
}

function selectBucket(key: string): void {
  if (key === colourCheck.activeKey) return;
  colourCheck.activeKey = key;
  colourCheck.selected.clear();
  renderColourCheck();
}

/** Gives the selected beads another code, or empties them. */
function replaceSelected(target: Bead | null): void {
  const changing = activeBeads().filter(
    (bead) => colourCheck.selected.has(bead.id) && isChangedBy(bead, target),
  );
  if (changing.length === 0) return;
  edit((pattern) => replaceBeads(pattern, changing, target));
  for (const bead of changing) {
    assign(bead, { hex: target?.hex ?? null, key: target?.name ?? BLANK, unread: false });
  }
  if (target)
    colourCheck.recent = [target.name, ...colourCheck.recent.filter((code) => code !== target.name)].slice(
      0,
      12,
    );
  colourCheck.selected.clear();
  renderColourCheck();
}

function selectActive(isWanted: (id: number) => boolean): void {
  colourCheck.selected = new Set(
    activeBeads()
      .map(({ id }) => id)
      .filter(isWanted),
  );
  showSelection();
}

function setPaint(on: boolean): void {
  colourCheck.paint = on;
  showPressed(byId('ccPaintBtn', HTMLElement), on);
  byId('ccBeads', HTMLElement).classList.toggle('painting', on);
}

function finish(): void {
  const isUnderReview = editor.currentPixelData?.reviewedBlank !== undefined;
  if (isUnderReview && colourCheck.beads.some(({ unread }) => unread)) {
    selectBucket(UNREAD);
    myToast('还有待判格，请先在「?」桶逐格确认色号或空白。');
    return;
  }
  sendCorrections(colourCheck.beads, chartSize());
  // Reading and correcting took its time: the pattern is kept even when its beading begins another day.
  saveDrawing();
  closeColourCheck(false);
  beadingRun.isFromPhoto = false;
  startBeading();
}

/** Closes the review; with `fromBack`, the lattice check opens again for the result that was applied. */
export function closeColourCheck(fromBack: boolean): void {
  closeLayer('colorCheckPage');
  closeAssignLayer();
  if (fromBack) road.back();
}

export function startColourCheck(from: { back(): void }): void {
  road = from;
  services.refreshColourCheck = () => {
    if (!isLayerOpen('colorCheckPage')) return;
    colourCheck.beads = beadsToCheck();
    colourCheck.selected.clear();
    renderColourCheck();
  };
  services.goOnReviewing = () => {
    // What the last chart declared says nothing of this one.
    services.resetRecognition?.();
    openColourCheck();
  };
  startTiles();
  startAssignSheet(replaceSelected);
  onPress('ccBack', () => closeColourCheck(true));
  onPress('ccDone', finish);
  onPress('ccPaintBtn', () => setPaint(!colourCheck.paint));
  onPress('ccSelAll', () => selectActive(() => true));
  onPress('ccSelInv', () => selectActive((id) => !colourCheck.selected.has(id)));
  onPress('ccAssignBtn', openAssignSheet);
  onPress('ccUndo', () => (canUndo() ? undo() : myToast('没有可撤销的操作')));
}
