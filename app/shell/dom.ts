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

/** The same for what must not happen twice when a finger taps twice. */
export function onSinglePress(id: string, action: () => unknown): void {
  onPress(id, ({ detail: taps }) => taps < 2 && action());
}

/** For buttons that follow fingers by themselves: keys and screen readers press without one. */
export const withoutFinger =
  (action: () => void) =>
  ({ detail: taps }: MouseEvent): void => {
    if (taps === 0) action();
  };

/** Shows a button as chosen or switched on, to screen readers too. */
export function showPressed(button: HTMLElement, isOn: boolean, look: 'on' | 'active' = 'on'): void {
  button.classList.toggle(look, isOn);
  button.ariaPressed = String(isOn);
}

/** For the buttons in the element with the given id, of which one is always chosen. */
export function onChoice(id: string, choose: (chosen: HTMLElement) => void): void {
  const buttons = [...byId(id, HTMLElement).querySelectorAll('button')];
  const show = (chosen: Element | undefined) => {
    for (const button of buttons) showPressed(button, button === chosen);
  };
  show(buttons.find(({ classList }) => classList.contains('on')));
  for (const button of buttons) {
    button.addEventListener('click', () => {
      show(button);
      choose(button);
    });
  }
}

/** For fields whose sheet has one thing to do: the keyboard's enter key does it, once a word is put together. */
export const onEnter =
  (action: () => void) =>
  ({ key, isComposing }: KeyboardEvent): void => {
    if (key === 'Enter' && !isComposing) action();
  };

/** How soon the second tap of a double tap comes. */
export const SECOND_TAP_MS = 350;
let lastSinglePress = Number.NEGATIVE_INFINITY;

/** For buttons in a list that moves on when one is pressed: the second tap of two would hit the next one. */
export const onceAtATime = (action: () => void) => (event: Event) => {
  if (event.timeStamp - lastSinglePress < SECOND_TAP_MS) return;
  lastSinglePress = event.timeStamp;
  action();
};

/**
 * The style that shows a bead in its colour. Patterns come from strangers too: a text that is no colour, and might
 * bring rules of its own, is left out.
 */
export const beadColour = (hex: string): string => (CSS.supports('color', hex) ? `--c:${hex}` : '');
