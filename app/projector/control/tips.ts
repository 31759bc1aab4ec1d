/*
 * Offers help texts for projection trouble, found by the words the user types. Each input event
 * stores the text in `page.tipsInput` and has the page shown again without touching the frame; the
 * layer then searches with the stored text. Closing clears `showTips` but leaves the text alone.
 */
import { html, type TemplateResult } from 'lit-html';
import { onTapBeside } from '../../shell/layers.ts';
import { changed, page } from './projection.ts';

interface Tip {
  keys: string[];
  title: string;
  answer: string;
}

/**
 * The order counts: tips with equally many hits are shown in the order of this table.
 */
const TIPS: Tip[] = [
  {
    keys: ['黑屏', '没有画面', '不显示', '全黑'],
    title: '投影画面黑屏 / 无画面',
    answer: '1. 确认手机与投影设备在同一 Wi-Fi；2. 点右上角菜单「重新投影」；3. 仍不行请重新扫码连接。',
  },
  {
    keys: ['模糊', '看不清', '不清晰'],
    title: '画面模糊',
    answer: '1. 调整投影仪焦距环；2. 降低「亮度」档位过亮会泛白；3. 确认投影距离在 0.5~1.5 米。',
  },
  {
    keys: ['梯形', '变形', '歪'],
    title: '画面变形 / 梯形',
    answer: '进入「校准」：先把绿框缩到与豆板一致，再逐角压准豆针；投影本身斜投造成的梯形需要垫平设备。',
  },
  {
    keys: ['断开', '断连', '连接失败', '连不上'],
    title: '连接断开 / 无法连接',
    answer: '1. 重启投影设备；2. 手机重新扫码激活；3. 确认路由器未开启 AP 隔离。',
  },
  {
    keys: ['颜色', '偏色', '色差'],
    title: '颜色不对 / 偏色',
    answer: '1. 「画面 → 投影颜色」切回原色；2. 关闭自定义高亮色；3. 调整环境光（强光会冲淡投影色）。',
  },
  {
    keys: ['卡顿', '慢', '延迟'],
    title: '画面更新卡顿',
    answer: '投影帧通过 Wi-Fi 推送，信道拥挤时会变慢；尽量使用 5GHz Wi-Fi 或靠近路由器。',
  },
];

/**
 * With six tips, this cuts one off only when the text hits them all.
 */
const MOST_SHOWN = 5;

/** The tips whose words occur in what the user describes, most words first. */
function tipsMatch(input: string): Tip[] {
  // Counts keys found anywhere in the text: 「颜色偏色」 scores 2 for the colour tip. Empty text
  // contains no key and finds nothing.
  const hits = ({ keys }: Tip) => keys.filter((key) => input.includes(key)).length;
  // `filter` returns a new array, so sorting it leaves `TIPS` in its order.
  return TIPS.filter((tip) => hits(tip) > 0).sort((one, other) => hits(other) - hits(one));
}

export function tipsLayer(): TemplateResult {
  const close = () => {
    page.showTips = false;
    changed('same');
  };
  const search = ({ target }: Event) => {
    page.tipsInput = (target as HTMLInputElement).value;
    changed('same');
  };
  const found = tipsMatch(page.tipsInput).slice(0, MOST_SHOWN);
  // Empty input gets an invitation to type, and text without a match gets the advice to word it
  // differently.
  const nothing = page.tipsInput
    ? '没有匹配的提示，试试换个描述（如：黑屏 / 模糊 / 梯形 / 断开）'
    : '输入你遇到的问题，比如「画面模糊」「颜色不对」';
  return html`
    <div class="mask tips active" @click=${onTapBeside(close)}>
      <section class="card">
        <header><h2>投影提示文字</h2><button aria-label="关闭" @click=${close}><i class="ico ico-close">✕</i></button></header>
        <input class="field" placeholder="描述你看到的现象或错误代码" .value=${page.tipsInput} @input=${search}>
        ${found.length ? found.map(({ title, answer }) => html`<div><b>${title}</b><p>${answer}</p></div>`) : html`<p class="soft">${nothing}</p>`}
      </section>
    </div>`;
}
