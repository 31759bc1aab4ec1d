/*
 * Decides what a finger on the pattern does. Buttons set the active tool, followStrokes reports
 * the cells that a stroke passes, and useToolOn hands them to paintCells with a bead, or with null
 * to erase. Tool and brush colour are module state, and showTools has to run after each change to
 * them, or buttons, hints and swatch show the old state.
 */
import { patternCanvas } from '../canvas/canvas.ts';
import { pickColour } from '../canvas/colour-picker.ts';
import { beginStroke, cancelStroke, endStroke, paintCells } from '../canvas/edit.ts';
import { editor } from '../canvas/state.ts';
import { followStrokes } from '../canvas/strokes.ts';
import { undo } from '../canvas/undo.ts';
import { saveDrawing } from '../drawings/save.ts';
import type { Bead, Cell } from '../pattern/types.ts';
import { byId, onPress, showPressed } from '../shell/dom.ts';

type Tool = 'eraser' | 'brush' | 'eyedropper';

/** What strokes on the canvas do. Tool and brush colour outlive patterns. */
let activeTool: Tool | null = null;
/**
 * Null until a first colour is picked; until then an active brush paints nothing.
 */
let brushColour: Bead | null = null;

const BUTTONS: Record<Tool, string> = {
  eraser: 'eraserBtn',
  brush: 'replacePixelBtn',
  eyedropper: 'eyedropperBtn',
};

function showTools(): void {
  const hints: Record<Tool, string> = {
    eraser: '点击像素擦除',
    brush: brushColour ? `${brushColour.name} 点击涂色` : '选取颜色',
    eyedropper: '点击像素吸取颜色',
  };
  for (const tool of ['eraser', 'brush', 'eyedropper'] as const) {
    const isActive = tool === activeTool;
    showPressed(byId(BUTTONS[tool], HTMLElement), isActive, 'active');
    byId(`${BUTTONS[tool]}Status`, HTMLElement).textContent = isActive ? hints[tool] : '';
  }
  const swatch = byId('brushSwatch', HTMLElement);
  swatch.hidden = !brushColour;
  swatch.style.setProperty('--c', brushColour?.hex ?? '');
  byId('brushHex', HTMLElement).textContent = brushColour?.name ?? '';
}

/** A second press on a tool puts it away. */
function switchTool(tool: Tool): void {
  activeTool = activeTool === tool ? null : tool;
  showTools();
  // The brush is already active when the picker opens, so a cancelled picker leaves it on without
  // a colour. A brush that has a colour keeps it and opens no picker.
  if (activeTool === 'brush' && !brushColour) pickColour(editor.activePalette, useColour);
}

function useColour(colour: Bead): void {
  brushColour = colour;
  // Picker and eyedropper both end here, so either one leaves the brush as the active tool.
  activeTool = 'brush';
  showTools();
}

function useToolOn(cells: Cell[]): void {
  if (activeTool === 'eraser') paintCells(cells, null);
  else if (activeTool === 'eyedropper') cells.forEach(eyedropPixel);
  else if (brushColour) paintCells(cells.filter(hasBead), brushColour);
}

/** The brush recolours beads; empty slots stay empty. */
const hasBead = ([x, y]: Cell): boolean => !!editor.currentPixelData?.pixelColors[y][x];

/** The picked colour goes to the brush, with which the rest of the stroke paints. */
function eyedropPixel([x, y]: Cell): void {
  const bead = editor.currentPixelData?.pixelColors[y][x];
  // An empty slot has nothing to pick, so the eyedropper stays active until the stroke meets a
  // bead.
  if (bead) useColour(bead);
}

export function startTools(): void {
  for (const tool of ['eraser', 'brush', 'eyedropper'] as const) {
    onPress(BUTTONS[tool], () => switchTool(tool));
  }
  onPress('retainBtn', undo);
  onPress('exportBtn', () => saveDrawing());
  // The tool is looked up on each call and not once per stroke, since an eyedropper stroke turns
  // into a brush stroke on its way.
  followStrokes(patternCanvas(), {
    isOn: () => activeTool !== null,
    begin: beginStroke,
    pass: useToolOn,
    end: endStroke,
    cancel: cancelStroke,
  });
}
