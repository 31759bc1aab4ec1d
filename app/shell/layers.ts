/** Whether the page, mask or column with this id is there and open. */
export function isLayerOpen(id: string): boolean {
  return document.getElementById(id)?.classList.contains('active') ?? false;
}

export function openLayer(id: string): void {
  document.getElementById(id)?.classList.add('active');
}

export function closeLayer(id: string): void {
  document.getElementById(id)?.classList.remove('active');
}

/** A tap beside a sheet, on the dimmed page around it, closes it. */
export function closeOnTapBeside(maskId: string, close = () => closeLayer(maskId)): void {
  document.getElementById(maskId)?.addEventListener('click', ({ target, currentTarget }) => {
    if (target === currentTarget) close();
  });
}
