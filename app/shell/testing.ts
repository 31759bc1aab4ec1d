/** For tests: the whole page in a frame as large as a phone, on a phone of its own. */
export async function openApp(phone: string): Promise<Window & typeof globalThis> {
  const frame = document.createElement('iframe');
  frame.src = `/index.html?phone=${phone}`;
  Object.assign(frame.style, { width: '390px', height: '844px', border: '0' });
  document.body.replaceChildren(frame);
  await new Promise((resolve) => frame.addEventListener('load', resolve));
  frame.contentDocument?.getElementById('zqSpSkip')?.click();
  return frame.contentWindow as Window & typeof globalThis;
}

/** A picture file of plain squares, one character each, drawn `scale` pixels wide. */
export async function drawnPicture(
  rows: string[],
  colors: Record<string, string>,
  scale: number,
): Promise<File> {
  const canvas = new OffscreenCanvas(rows[0].length * scale, rows.length * scale);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  rows.forEach((row, y) => {
    [...row].forEach((square, x) => {
      context.fillStyle = colors[square] ?? 'transparent';
      context.fillRect(x * scale, y * scale, scale, scale);
    });
  });
  return new File([await canvas.convertToBlob()], 'picture.png', { type: 'image/png' });
}

export function chooseFile(input: HTMLInputElement, file: File): void {
  const chosen = new DataTransfer();
  chosen.items.add(file);
  input.files = chosen.files;
  input.dispatchEvent(new Event('change'));
}
