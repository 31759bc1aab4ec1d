import { createPhoneRun, type PhoneRun } from './state.ts';

/** An attempt as some stage finds it: nothing is known but what a test says. */
export function testRun(known: Partial<PhoneRun> = {}): PhoneRun {
  const none = { grid: null, ppRec: null, ppDet: null, ppDict: null, cell: null };
  const run = createPhoneRun({
    t0: 0,
    options: known.options ?? {},
    attempt: {},
    sessions: none as unknown as PhoneRun['sessions'],
    picture: known.picture ?? { rgb: new Uint8Array(), w: 0, h: 0 },
  });
  return { ...run, ...known };
}
