import { html } from 'lit-html';
import { showDialog } from './dialog.ts';

/** The phone's camera, held at the code of its projector box, or at any text. Null when the scan is given up. */
export async function scanCode(phone: string): Promise<string | null> {
  const { code } = await (await fetch(`/api/projector-box/${phone}`)).json();
  const codes = html`
    <button value="box">扫投影仪上的码</button>
    <textarea placeholder="或粘贴别的码" rows="4"></textarea>
    <button value="text">扫这段文字</button>`;
  const dialog = await showDialog('phoneScanner', '扫描二维码', codes);
  if (dialog.returnValue === 'box') return code;
  return dialog.returnValue === 'text' ? (dialog.querySelector('textarea')?.value ?? '') : null;
}
