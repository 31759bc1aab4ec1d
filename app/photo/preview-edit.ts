/*
 * Lets a finger paint, erase or pick a colour on the preview while the column of tools is open.
 * The buttons only change what hand holds, and a touch reads it: begin fixes the tool, pass hands
 * the cells to paintCells or picks from them, and end or cancel closes the stroke. The pattern
 * itself is changed through the canvas modules, and nothing is drawn on the preview from here.
 */
import { pickColour } from '../canvas/colour-picker.ts';
import { beginStroke, cancelStroke, endStroke, paintCells } from '../canvas/edit.ts';
import { editor } from '../canvas/state.ts';
import { followStrokes } from '../canvas/strokes.ts';
import { canUndo, undo } from '../canvas/undo.ts';
import { isBright } from '../pattern/colour.ts';
import { byCount } from '../pattern/counts.ts';
import type { Bead, Cell } from '../pattern/types.ts';
import { assign } from '../shell/assign.ts';
import { byId, onPress, showPressed } from '../shell/dom.ts';
import { bindDragButton } from '../shell/drag-button.ts';
import { myToast } from '../shell/feedback.ts';
import { closeLayer, isLayerOpen, openLayer } from '../shell/layers.ts';
import { hasImage } from './preview.ts';

/** What a finger does on the preview. It outlives pictures. */
const hand = { tool: 'brush' as 'brush' | 'picker' | 'eraser', colour: null as string | null };

const BUTTONS = { brush: 'phEditBrush', picker: 'phEditPicker', eraser: 'phEditEraser' };

/**
 * Has to run after each change to hand, since the buttons don't follow it by themselves.
 */
function showEditState(): void {
  for (const [tool, id] of Object.entries(BUTTONS)) {
    showPressed(byId(id, HTMLElement), tool === hand.tool);
  }
  const { style } = byId('phBrushColorBtn', HTMLElement);
  style.backgroundColor = hand.colour ?? '';
  // White letters on a dark colour; an empty string gives the look back to the stylesheet.
  style.color = hand.colour && !isBright(hand.colour) ? '#ffffff' : '';
}

/**
 * Also switches to the brush, so a picked colour can be painted with at once.
 */
function useColour(hex: string): void {
  hand.colour = hex;
  hand.tool = 'brush';
  showEditState();
}

function chooseBrushColour(): void {
  pickColour(editor.activePalette, ({ hex }) => {
    useColour(hex);
    myToast(`🎨 画笔颜色 ${hex}`);
  });
}

function openTools(): void {
  const [mostUsed] = byCount(editor.currentPixelData?.colorMap ?? new Map());
  // A colour chosen earlier stays, even for another picture. Without one the first of the
  // pattern's counts is taken, and an empty pattern leaves it null.
  hand.colour ??= mostUsed?.hex ?? null;
  const fab = byId('phEditFab', HTMLElement).getBoundingClientRect();
  const column = byId('phEditCol', HTMLElement);
  // Opened before it is placed, because a hidden column has no size to measure.
  openLayer('phEditCol');
  placeBeside(column, fab, byId('phPreviewArea', HTMLElement).getBoundingClientRect());
  showEditState();
}

/** Above the button where there is room for it, else below it or as high as the picture allows. */
function placeBeside(column: HTMLElement, fab: DOMRect, area: DOMRect): void {
  const { width, height } = column.getBoundingClientRect();
  // Lines up the right edges, kept 4 px inside the picture. With the button's right edge at 320
  // and a column 56 wide, left is 264; with the edge at 40 it would be -16 and becomes 4.
  const left = Math.max(4, Math.min(fab.right - area.left - width, area.width - width - 4));
  let top = fab.top - area.top - height - 8;
  // With the button from 200 to 248, a column 240 high and an area of 300, above gives -48. Below
  // would be 256, but only 56 keeps the column inside, so it takes 56.
  if (top < 4) top = Math.min(fab.bottom - area.top + 8, Math.max(4, area.height - height - 4));
  assign(column.style, { left: `${left}px`, top: `${top}px`, right: 'auto', bottom: 'auto' });
}

export function closeTools(): void {
  closeLayer('phEditCol');
}

/** The colour with this hex, from the pattern or the palette in use. */
const findColour = (hex: string): Bead | undefined =>
  editor.currentPixelData?.colorMap.get(hex) ?? editor.activePalette.find((colour) => colour.hex === hex);

/**
 * Cells come as column and row, while the pattern is indexed by row first. An empty cell is passed
 * over and leaves the picker on.
 */
function pickFrom([x, y]: Cell): void {
  const bead = editor.currentPixelData?.pixelColors[y][x];
  if (!bead) return;
  useColour(bead.hex);
  myToast(`🧪 取色 ${bead.name || bead.hex}`);
}

function startStrokes(): void {
  let tool = hand.tool;
  followStrokes(byId('phPreviewImg', HTMLCanvasElement), {
    isOn: () => isLayerOpen('phEditCol'),
    begin() {
      // A touch that picks a colour paints nothing, however the finger trembles.
      tool = hand.tool;
      // Begun only for tools that paint, so picking a colour starts no stroke; cancel makes the
      // same distinction.
      if (tool !== 'picker') beginStroke();
      if (tool === 'brush' && !findColour(hand.colour ?? '')) myToast('请先选择画笔颜色');
    },
    pass(cells) {
      if (tool === 'picker') {
        // The first bead found turns hand.tool into the brush, which ends the picking for this
        // touch. Until then the finger may slide over empty cells in search of one.
        if (hand.tool === 'picker') pickFrom(cells[0]);
        return;
      }
      // Null empties the cells, while undefined means that no colour was found; begin has already
      // said so, and nothing is painted.
      const colour = tool === 'eraser' ? null : findColour(hand.colour ?? '');
      if (colour !== undefined) paintCells(cells, colour);
    },
    end: endStroke,
    cancel: () => tool !== 'picker' && cancelStroke(),
  });
}

/** The button can be dragged to where it covers nothing of interest, and stays there while the app runs. */
function startFab(): void {
  const fab = byId('phEditFab', HTMLElement);
  bindDragButton(fab, {
    // Right and down are added up: 5 and 3 px make a drag, 4 and 3 are still a press.
    isDrag: (right, down) => Math.abs(right) + Math.abs(down) >= 8,
    moveTo(left, top) {
      fab.style.setProperty('--left', `${Math.max(0, left)}px`);
      fab.style.setProperty('--top', `${Math.max(0, top)}px`);
      fab.classList.add('moved');
    },
    press: () => (hasImage() ? openTools() : myToast('请先选择图片')),
  });
}

export function startPreviewEdit(): void {
  startFab();
  startStrokes();
  onPress('phEditClose', closeTools);
  onPress('phEditPicker', () => switchTool('picker'));
  onPress('phEditEraser', () => switchTool('eraser'));
  // Without a colour the brush can't paint, so one is asked for first; choosing it selects the
  // brush.
  onPress('phEditBrush', () => (hand.colour ? switchTool('brush') : chooseBrushColour()));
  onPress('phEditUndo', () => (canUndo() ? undo() : myToast('没有可撤销的操作')));
  onPress('phBrushColorBtn', chooseBrushColour);
}

function switchTool(tool: typeof hand.tool): void {
  hand.tool = tool;
  showEditState();
}
