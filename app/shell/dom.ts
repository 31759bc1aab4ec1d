/** The element with the given id, checked to be of the given class. */
export function byId<T extends HTMLElement>(id: string, type: new () => T): T {
  const element = document.getElementById(id);
  if (!(element instanceof type)) throw new Error(`#${id} is missing or not a ${type.name}`);
  return element;
}

/** The element with the given id, for controls that a page may lack. */
export function findById<T extends HTMLElement>(id: string, type: new () => T): T | null {
  const element = document.getElementById(id);
  return element instanceof type ? element : null;
}

/** Calls `action` on every press of the button with the given id. */
export function onPress(id: string, action: (event: MouseEvent) => unknown): void {
  byId(id, HTMLElement).addEventListener('click', (event) => void action(event));
}
