import { CELLS_SWITCHES } from './cells/switches.ts';
import { COLOUR_SWITCHES } from './colour/switches.ts';
import type { Form } from './core/switch-forms.ts';
import { CORE_SWITCHES } from './core/switches.ts';
import { LAST_LOOKS_SWITCHES } from './corrections/last-looks/switches.ts';
import { CORRECT_SWITCHES } from './corrections/switches.ts';
import { DRIVER_SWITCHES } from './driver/switches.ts';
import { IMAGE_SWITCHES } from './image/switches.ts';
import { LATTICE_SWITCHES } from './lattice/switches.ts';
import { CHIPS_SWITCHES } from './legend/chips/switches.ts';
import { LEGEND_SWITCHES } from './legend/switches.ts';
import { TEXT_REVIEW_SWITCHES } from './phone/review/switches.ts';
import { PHONE_SWITCHES } from './phone/switches.ts';
import { RULERS_SWITCHES } from './rulers/switches.ts';
import { TEXT_SWITCHES } from './text/switches.ts';

/** Every switch of the engine, how it is tested and what holds when it is not set. Each area declares its own. */
const SWITCHES = {
  ...CORE_SWITCHES,
  ...IMAGE_SWITCHES,
  ...CELLS_SWITCHES,
  ...CORRECT_SWITCHES,
  ...LAST_LOOKS_SWITCHES,
  ...DRIVER_SWITCHES,
  ...LEGEND_SWITCHES,
  ...CHIPS_SWITCHES,
  ...LATTICE_SWITCHES,
  ...RULERS_SWITCHES,
  ...TEXT_SWITCHES,
  ...COLOUR_SWITCHES,
  ...PHONE_SWITCHES,
  ...TEXT_REVIEW_SWITCHES,
} satisfies Record<string, Form<unknown>>;

export type SwitchName = keyof typeof SWITCHES;

/** Reads a switch at the moment of the call. */
export type Setting = <Name extends SwitchName>(name: Name) => ReturnType<(typeof SWITCHES)[Name]>;

export function settingsOf(env: Record<string, string | undefined>): Setting {
  return ((name: SwitchName) => SWITCHES[name](env[name])) as Setting;
}
