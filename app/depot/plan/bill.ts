/*
 * Turns a finished bead plan into the sections of its page. The sections only read the plan and
 * pass taps on to the callbacks they are given, so stock and pattern are changed elsewhere. Advice
 * and unmatched colours give an empty string when there is nothing to tell, which lets the caller
 * place them without a check.
 */
import { html, type TemplateResult } from 'lit-html';
import { beadColour, onceAtATime } from '../../shell/dom.ts';
import { naturalCodeCompare } from '../beads.ts';
import { type BeadPlan, inPacks, type PlanRow } from './bead-plan.ts';

/**
 * The number of colours counts those with a bead; unmatched ones are left to their own section.
 */
export const planFigures = ({ rows, totalNeed, coveredOnHand, totalGap }: BeadPlan): TemplateResult => html`
  <div class="figures">
    <div><b>${rows.length}</b><span>用色数</span></div>
    <div><b>${totalNeed.toLocaleString()}</b><span>需豆(粒)</span></div>
    <div><b>${coveredOnHand.toLocaleString()}</b><span>在手可拼</span></div>
    <div><b class=${totalGap ? 'bad' : ''}>${totalGap.toLocaleString()}</b><span>缺(粒)</span></div>
  </div>`;

/** What the pattern takes, missing colours first. */
export function billSection(
  { rows, short }: BeadPlan,
  replace: ((row: PlanRow) => void) | null,
): TemplateResult {
  // Sorts a copy, because sort works in place and plan.rows must keep the pattern's order. The
  // code decides only between two rows that are both short or both covered, so a short B9 comes
  // before a covered A1.
  const ordered = [...rows].sort(
    (one, other) =>
      Number(other.gap > 0) - Number(one.gap > 0) || naturalCodeCompare(one.bead.code, other.bead.code),
  );
  // The cell of the button stays when it is empty, so that each line has the five columns of the
  // head. Without a replace callback no row gets a button.
  const line = (row: PlanRow) => html`
    <div class="line">
      <span><span class="bead" style=${beadColour(row.bead.hex)}></span><b>${row.bead.code}</b></span>
      <span>${row.need}</span><span>${row.onHand}</span>
      <span>${row.gap && replace ? html`<button class="btn" @click=${() => replace(row)}>替换</button>` : ''}</span>
      ${remainder(row.remain)}
    </div>`;
  return html`
    <h2 class="section">用料清单 BOM<small>${short.length} 项缺口</small></h2>
    <section class="list bom">
      <div class="line head"><span>色号</span><span>需</span><span>在手</span><span>${replace && '操作'}</span><span>余</span></div>
      ${rows.length ? ordered.map(line) : html`<p class="soft">用料清单为空</p>`}
    </section>`;
}

/** Beads left over, or missing. */
export const remainder = (beads: number): TemplateResult =>
  beads < 0
    ? html`<span class="bad">${beads}</span>`
    : html`<span class="soft">${beads && `+${beads}`}</span>`;

export function adviceSection({ short, totalGap }: BeadPlan, pack: number, record: () => void) {
  if (!short.length) return '';
  // Each colour is rounded up by itself, since a pack is not shared between colours: gaps of 100
  // and 100 with packs of 500 make 1000, not 500.
  const packed = short.reduce((total, { gap }) => total + inPacks(gap, pack), 0);
  return html`
    <h2 class="section">补豆建议</h2>
    <section class="card advice">
      <p>共缺 ${totalGap} 粒，建议按包装补 ${packed} 粒（${short.length} 色）。用替代色可立刻开拼；不补豆则部分色需替换或留白。</p>
      <button class="btn" @click=${onceAtATime(record)}><i class="ico ico-plus">＋</i> 记入补豆清单</button>
    </section>`;
}

export function unmappedSection({ unmapped }: BeadPlan) {
  if (!unmapped.length) return '';
  // A colour without a name shows its hex in place of it.
  return html`
    <h2 class="section">未匹配颜色<small>原图用到但无对应珠子</small></h2>
    <ul class="list">
      ${unmapped.map(
        ({ hex, name, count }) => html`
          <li class="row">
            <span class="bead" style=${beadColour(hex)}></span><span>${hex}<br><span class="soft">${name || hex}</span></span>
            <span class="soft num end">×${count}</span><span class="tag">无对应珠子</span>
          </li>`,
      )}
    </ul>`;
}
