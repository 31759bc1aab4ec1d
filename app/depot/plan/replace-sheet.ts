/*
 * Shows a sheet of substitute colours for one row of a bead plan and swaps the colour in the
 * pattern when one is pressed. The candidates come from `suggestSubstitutes`; when there are none,
 * a toast takes the sheet's place. A press closes the sheet, recolours through `edit` and then
 * calls `onChange`, in that order, so the caller hears of it after `replaceBead` has returned.
 */
import { html, render } from 'lit-html';
import { edit } from '../../canvas/edit.ts';
import { recolour } from '../../pattern/merge.ts';
import { beadColour, byId } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import type { DepotBead } from '../beads.ts';
import { type PlanRow, type Substitute, suggestSubstitutes } from './bead-plan.ts';
import { remainder } from './bill.ts';

/** Offers the nearest colours that are there for one that isn't. */
export function openReplaceSheet(
  row: PlanRow,
  onHand: (beadId: string) => number,
  onChange: () => void,
): void {
  const substitutes = suggestSubstitutes(row, onHand);
  if (!substitutes.length) {
    myToast('没有可用替代色');
    return;
  }
  const close = () => closeLayer('bcReplaceMask');
  const { bead, need } = row;
  // The last figure is what would be left of the substitute: with 100 on hand and 30 needed,
  // `remainder` is given 70.
  const line = (substitute: Substitute) => html`
    <div class="line">
      <span><span class="bead" style=${beadColour(substitute.bead.hex)}></span><b>${substitute.bead.code}</b></span>
      <span>${need}</span><span>${substitute.onHand}</span>${remainder(substitute.onHand - need)}
      <span>
        <button
          class="btn"
          @click=${() => {
            close();
            replaceBead(row, substitute.bead);
            onChange();
          }}
        >
          替换
        </button>
      </span>
    </div>`;
  // Filled before it is opened, so the layer doesn't come up with the row of an earlier call.
  render(
    html`
      <header>
        <button class="close" aria-label="返回" @click=${close}><i class="ico ico-back">‹ 返回</i></button>
        <h2>替换建议</h2>
        <button class="close" aria-label="关闭" @click=${close}><i class="ico ico-close">×</i></button>
      </header>
      <p class="soft">把所有选中图纸里库存不足的色号替换为色值相近、且库存充足的常用色</p>
      <div class="source num">
        <span class="bead" style=${beadColour(bead.hex)}></span>
        <span><b>${bead.code}</b><span class="soft">消耗 ${need} · 库存 ${row.onHand} · 拼完剩余 ${row.remain}</span></span>
      </div>
      <section class="body bom">
        <div class="line head"><span>色号</span><span>消耗</span><span>库存</span><span>拼完剩余</span><span>操作</span></div>
        ${substitutes.map(line)}
      </section>`,
    byId('bcReplaceMask', HTMLElement).firstElementChild as HTMLElement,
  );
  openLayer('bcReplaceMask');
}

/** Gives the pattern's beads of one colour another bead. The stock stays as it is. */
function replaceBead({ hex, need }: PlanRow, { code, hex: newHex }: DepotBead): void {
  edit((pattern) => {
    // Patterns from elsewhere may write the same colour in small letters.
    const taken = [...pattern.colorMap.values()].find((other) => isSameColour(other.hex, newHex));
    // When the pattern has the new colour already, its own entry is passed on, spelling included:
    // '#ff0000' in the pattern wins over '#FF0000' from the bead. If that entry is the very colour
    // being replaced, the bead's code and hex are used instead.
    recolour(pattern, hex, taken && taken.hex !== hex ? taken : { name: code, hex: newHex });
  });
  myToast(`已替换 ${need} 颗为 ${code}`);
}

const isSameColour = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();
