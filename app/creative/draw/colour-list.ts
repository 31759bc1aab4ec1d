import { html, type TemplateResult } from 'lit-html';
import { editor, type FlatKind } from '../../canvas/state.ts';
import { shortColourLabel } from '../four-colours.ts';
import { CRAYONS, isLight, type Paint, paintName, STANDARD_PAINTS } from '../paints.ts';

export interface SlotColour extends Paint {
  slot: number;
}

/** What the photo is painted with: four colours from the lightest, the many of a fill picture from the largest. */
export function listColours(look: FlatKind): SlotColour[] {
  const { colours, slots } = editor.flats[look];
  const named = colours.map((hex, slot) => ({ slot, hex, name: nameOf(look, hex) }));
  if (look === 'fourcolor') return named.reverse();
  const counts = new Uint32Array(256);
  for (const slot of slots ?? []) counts[slot]++;
  return named
    .filter(({ slot }) => counts[slot] > 0)
    .sort((one, other) => counts[other.slot] - counts[one.slot]);
}

const nameOf = (look: FlatKind, hex: string): string =>
  look === 'fill'
    ? (paintName(STANDARD_PAINTS, hex) ?? '')
    : (paintName(CRAYONS, hex) ?? shortColourLabel(hex));

export const paintClass = (hex: string, isOn: boolean): string =>
  ['paint', isLight(hex) ? 'light' : '', isOn ? 'on' : ''].join(' ').trim();

/** The colours as dabs with their names; a press shows one alone, a second press all. */
export const paintButtons = (look: FlatKind, select: (slot: number | null) => void): TemplateResult[] =>
  listColours(look).map(({ slot, hex, name }) => {
    const isOn = editor.flats[look].selected === slot;
    return html`
      <button
        class=${paintClass(hex, isOn)}
        style=${`--c:${hex}`}
        aria-pressed=${isOn}
        @click=${() => select(isOn ? null : slot)}
      >
        ${name}
      </button>`;
  });
