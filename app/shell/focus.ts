/** A button touched on a phone would keep its focus ring. What is typed into keeps the focus. */
export function startFocus(): void {
  document.addEventListener('touchend', () => {
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && !focused.matches('body, input, textarea, select')) focused.blur();
  });
}
