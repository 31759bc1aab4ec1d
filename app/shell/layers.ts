const OPEN_STATES = ['active', 'open', 'visible'];

/** Whether the page, mask or column with this id is there and open. */
export function isLayerOpen(id: string): boolean {
  const layer = document.getElementById(id);
  return layer !== null && OPEN_STATES.some((state) => layer.classList.contains(state));
}

export function openLayer(id: string): void {
  document.getElementById(id)?.classList.add('active');
}

export function closeLayer(id: string): void {
  document.getElementById(id)?.classList.remove(...OPEN_STATES);
}

/** A tap beside a sheet, on the dimmed page around it, closes it. */
export function closeOnTapBeside(maskId: string, close = () => closeLayer(maskId)): void {
  document.getElementById(maskId)?.addEventListener('click', ({ target, currentTarget }) => {
    if (target === currentTarget) close();
  });
}
