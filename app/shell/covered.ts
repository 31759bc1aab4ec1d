/** The pages and sheets that `openLayer` opens. The loading card and the splash soon go by themselves. */
const LAYERS = ':is(main, section, .mask)[id].active';
let isPlanned = false;

/** What lies under an open page or sheet is out of the fingers' reach. Keys and screen readers shall not find it either. */
export function shutCovered(): void {
  if (isPlanned) return;
  isPlanned = true;
  // Once for all that opens and closes together, when the browser lays the page out anyway.
  requestAnimationFrame(() => {
    isPlanned = false;
    for (const shut of document.querySelectorAll<HTMLElement>('[inert]')) shut.inert = false;
    for (const layer of document.querySelectorAll<HTMLElement>(LAYERS)) {
      for (const other of (layer.parentElement?.children ?? []) as Iterable<HTMLElement>) {
        if (liesOver(layer, other)) other.inert = true;
      }
    }
  });
}

function liesOver(layer: Element, other: Element): boolean {
  const isLater = Boolean(layer.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING);
  const higher = levelOf(layer) - levelOf(other);
  return (higher > 0 || (higher === 0 && isLater)) && covers(layer, other);
}

const levelOf = (element: Element): number => Number(getComputedStyle(element).zIndex) || 0;

/** Whether the other's middle is hidden: some pages end above the tab bar, and the ones under them below it. */
function covers(layer: Element, other: Element): boolean {
  const [over, under] = [layer.getBoundingClientRect(), other.getBoundingClientRect()];
  const [x, y] = [(under.left + under.right) / 2, (under.top + under.bottom) / 2];
  return x >= over.left && x <= over.right && y >= over.top && y <= over.bottom;
}
