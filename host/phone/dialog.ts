import { html, render, type TemplateResult } from 'lit-html';

/** Shows a dialog of the phone's own over the page until it is closed. Its return value is that of the button pressed. */
export async function showDialog(
  id: string,
  title: string,
  content: TemplateResult,
): Promise<HTMLDialogElement> {
  const dialog = document.createElement('dialog');
  dialog.id = id;
  const form = html`
    <style>
      .phone { border: 0; border-radius: 24px; padding: 16px; width: 330px; font: 15px/22px system-ui; }
      .phone::backdrop { background: rgba(0, 0, 0, .7); }
      .phone form { display: grid; grid-template-columns: minmax(0, 1fr); gap: 12px; }
      .phone header { display: flex; justify-content: space-between; align-items: center; }
      .phone button { min-height: 44px; }
    </style>
    <form method="dialog">
      <header><b>${title}</b><button value="">取消</button></header>
      ${content}
    </form>`;
  dialog.className = 'phone';
  render(form, dialog);
  document.body.append(dialog);
  dialog.showModal();
  await new Promise((resolve) => dialog.addEventListener('close', resolve));
  dialog.remove();
  return dialog;
}
