import { shutCovered } from './covered.ts';

/** Whether the page, mask or column with this id is there and open. */
export function isLayerOpen(id: string): boolean {
  return document.getElementById(id)?.classList.contains('active') ?? false;
}

export function openLayer(id: string): void {
  const layer = document.getElementById(id);
  layer?.classList.add('active');
  for (const dialog of layer?.querySelectorAll('[role=dialog]') ?? []) nameByTitle(dialog);
  shutCovered();
}

export function closeLayer(id: string): void {
  document.getElementById(id)?.classList.remove('active');
  shutCovered();
}

/** For screen readers; many a sheet shows something else each time. */
function nameByTitle(dialog: Element): void {
  const title = dialog.querySelector('h2')?.textContent.trim();
  if (title) dialog.ariaLabel = title;
}

/** A tap beside a sheet, on the dimmed page around it, closes it. */
export function closeOnTapBeside(maskId: string, close = () => closeLayer(maskId)): void {
  document.getElementById(maskId)?.addEventListener('click', onTapBeside(close));
}

/** The same for a mask's own listener. */
export function onTapBeside(close: () => void): (event: Event) => void {
  return ({ target, currentTarget }) => {
    if (target === currentTarget) close();
  };
}
