/** The phone's own picture picker: the album that ships with the project, or a file of this computer. */
export async function pickFromAlbum(phone: string): Promise<string | null> {
  const names: string[] = await (await fetch('/api/phone/album')).json();
  const dialog = document.createElement('dialog');
  dialog.id = 'phoneAlbum';
  dialog.innerHTML = `
    <style>
      #phoneAlbum { border: 0; border-radius: 24px; padding: 16px; width: 330px; font: 15px/22px system-ui; }
      #phoneAlbum::backdrop { background: rgba(0, 0, 0, .6); }
      #phoneAlbum div { display: grid; grid-template-columns: repeat(3, 1fr); gap: 8px; margin: 12px 0; }
      #phoneAlbum img { width: 100%; aspect-ratio: 1; object-fit: cover; border-radius: 8px; display: block; }
      #phoneAlbum input { width: 100%; }
      #phoneAlbum button { min-height: 44px; }
    </style>
    <b>手机相册</b><div></div><input type="file" accept="image/*"> <button>取消</button>`;
  const grid = dialog.querySelector('div') as HTMLDivElement;
  const file = dialog.querySelector('input') as HTMLInputElement;
  document.body.append(dialog);
  dialog.showModal();
  return new Promise((resolve) => {
    const finish = (uri: string | null) => {
      dialog.remove();
      resolve(uri);
    };
    for (const name of names) {
      const picture = new Image();
      picture.src = `/api/phone/album/${name}`;
      picture.alt = name;
      picture.onclick = () => finish(picture.src);
      grid.append(picture);
    }
    file.onchange = async () => {
      const [picture] = file.files ?? [];
      if (picture) finish(await putOnPhone(phone, picture));
    };
    dialog.oncancel = () => finish(null);
    (dialog.querySelector('button') as HTMLButtonElement).onclick = () => finish(null);
  });
}

async function putOnPhone(phone: string, picture: File): Promise<string> {
  const address = `/api/phone/${phone}/pictures/${Date.now()}.${picture.name.split('.').pop()?.toLowerCase()}`;
  await fetch(address, { method: 'PUT', body: picture });
  return new URL(address, location.href).href;
}
