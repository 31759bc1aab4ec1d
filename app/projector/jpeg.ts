/** The canvas as the box takes pictures: base-64 text of a JPEG. Rejects when the canvas has no picture. */
export async function jpegText(canvas: HTMLCanvasElement, quality: number): Promise<string> {
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
  if (!picture) throw new Error('the canvas gave no picture');
  const reader = new FileReader();
  reader.readAsDataURL(picture);
  await new Promise((resolve) => reader.addEventListener('loadend', resolve));
  return String(reader.result).split(',')[1];
}
