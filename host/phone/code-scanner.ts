/** The phone's camera, held at the code of its projector box, or at any text. Null when the scan is given up. */
export async function scanCode(phone: string): Promise<string | null> {
  const { code } = await (await fetch(`/api/projector-box/${phone}`)).json();
  const dialog = document.createElement('dialog');
  dialog.id = 'phoneScanner';
  dialog.innerHTML = `
    <style>
      #phoneScanner { border: 0; border-radius: 24px; padding: 16px; width: 330px; font: 15px/22px system-ui; }
      #phoneScanner::backdrop { background: rgba(0, 0, 0, .8); }
      #phoneScanner form { display: grid; gap: 12px; margin-top: 12px; }
      #phoneScanner textarea { font: 13px/19px monospace; height: 90px; }
      #phoneScanner button { min-height: 44px; }
    </style>
    <b>扫描二维码</b>
    <form method="dialog">
      <button value="box">扫投影仪上的码</button>
      <textarea placeholder="或粘贴别的码"></textarea>
      <button value="text">扫这段文字</button>
      <button value="">取消</button>
    </form>`;
  document.body.append(dialog);
  dialog.showModal();
  await new Promise((resolve) => dialog.addEventListener('close', resolve));
  dialog.remove();
  if (dialog.returnValue === 'box') return code;
  return dialog.returnValue === 'text' ? (dialog.querySelector('textarea')?.value ?? '') : null;
}
