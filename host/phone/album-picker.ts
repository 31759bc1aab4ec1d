/*
 * Offers the phone's album and a file input in one dialog, and answers the absolute address of the
 * picture chosen there. An album picture closes the dialog through its button, whose value is the
 * address. A file of this computer is first put on the phone, and its new address then closes the
 * dialog from code, so both ways end in the same return value.
 */
import { html } from 'lit-html';
import { showDialog } from './dialog.ts';

/** The phone's own picture picker: the album that ships with the project, or a file of this computer. */
export async function pickFromAlbum(phone: string): Promise<string | null> {
  const names: string[] = await (await fetch('/api/phone/album')).json();
  const picture = (name: string) => {
    const address = new URL(`/api/phone/album/${name}`, location.href).href;
    return html`<button value=${address}><img src=${address} alt=${name}></button>`;
  };
  const upload = async ({ target }: Event) => {
    const input = target as HTMLInputElement;
    const [file] = input.files ?? [];
    if (file) input.closest('dialog')?.close(await putOnPhone(phone, file));
  };
  const album = html`
    <style>
      .pictures { display: grid; grid-template-columns: repeat(3, 1fr); gap: 8px; }
      .pictures img { width: 100%; aspect-ratio: 1; object-fit: cover; border-radius: 8px; display: block; }
    </style>
    <div class="pictures">${names.map(picture)}</div>
    <input type="file" accept="image/*" @change=${upload}>`;
  const { returnValue } = await showDialog('phoneAlbum', '手机相册', album);
  return returnValue || null;
}

async function putOnPhone(phone: string, picture: File): Promise<string> {
  // The time in milliseconds names the picture and its own ending is kept in small letters:
  // Cat.JPG put at 1000 becomes 1000.jpg.
  const address = `/api/phone/${phone}/pictures/${Date.now()}.${picture.name.split('.').pop()?.toLowerCase()}`;
  await fetch(address, { method: 'PUT', body: picture });
  return new URL(address, location.href).href;
}
