import { type ColorStep, litColors, type ProjectorPageState } from '../control/state.ts';
import { FRAME_H } from './geometry.ts';

const SOFT_WHITE = 'rgba(255,255,255,0.85)';
const COUNT_WHITE = 'rgba(255,255,255,0.72)';
const SIDE_WHITE = 'rgba(255,255,255,0.6)';

/**
 * Names the colour to bead now, between its neighbours. Everything is divided by `cScale`, the scale that the box will
 * apply, so that the legend keeps its size on the table.
 */
export function _drawLegend(
  ctx: CanvasRenderingContext2D,
  page: ProjectorPageState,
  left: number,
  width: number,
  cScale: number,
): void {
  const k = ((FRAME_H / 450) * (page.rs.legendSize / 100)) / cScale;
  const cx = left + width / 2;
  const cy = FRAME_H / 2;
  const ringWidth = Math.max(1, Math.round(1.5 * k));

  const write = (text: string, y: number, color: string, size: number, bold = '') => {
    ctx.fillStyle = color;
    ctx.font = `${bold} ${size}px sans-serif`;
    ctx.fillText(text, cx, y, width - 8);
  };
  const disc = (y: number, radius: number) => {
    ctx.beginPath();
    ctx.arc(cx, y, radius, 0, 2 * Math.PI);
  };
  const neighbour = (color: ColorStep | undefined, label: string, y: number) => {
    if (!color) return;
    const radius = Math.max(4, Math.round(9 * k));
    disc(y, radius);
    ctx.fillStyle = color.hex;
    ctx.fill();
    write(`${label} ${color.code}`, y + radius + 10 * k, SIDE_WHITE, Math.max(8, Math.round(10 * k)));
  };

  ctx.save();
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.lineWidth = ringWidth;
  ctx.strokeStyle = SOFT_WHITE;

  const height = Math.min(FRAME_H - 8, Math.round(250 * k));
  const gap = Math.max(2, Math.round(width * 0.05));
  ctx.beginPath();
  ctx.roundRect(
    left + gap,
    Math.round((FRAME_H - height) / 2),
    width - 2 * gap,
    height,
    Math.max(4, Math.round(10 * k)),
  );
  ctx.fillStyle = 'rgba(20,20,20,0.92)';
  ctx.fill();
  ctx.stroke();

  const { curColor, prevColor, nextColor } = litColors(page);
  const big = Math.round(20 * k);
  const codeSize = Math.max(10, Math.round(15 * k));
  disc(cy - 8 * k, big);
  if (curColor) {
    ctx.fillStyle = curColor.hex;
    ctx.fill();
    disc(cy - 8 * k, big + 2 * k);
    ctx.stroke();
    write(curColor.code, cy + 26 * k, '#ffffff', codeSize, 'bold');
  } else {
    ctx.stroke();
    write('全', cy - 8 * k, '#ffffff', codeSize, 'bold');
    write('全亮', cy + 26 * k, '#ffffff', Math.max(10, Math.round(13 * k)), 'bold');
  }
  const count = curColor?.count ?? page.totalCount;
  write(`共 ${count} 颗`, cy + 44 * k, COUNT_WHITE, Math.max(8, Math.round(11 * k)));
  neighbour(prevColor, '上一个', cy - 96 * k);
  neighbour(nextColor, '下一个', cy + 92 * k);
  ctx.restore();
}
