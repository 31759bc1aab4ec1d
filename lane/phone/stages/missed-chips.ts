/*
 * Goes through the chips that no text was found for, reads each one alone and adds its code to the
 * legend in place. Where the readings don't agree, the chip's colour decides the code. An error
 * ends the search but keeps the codes added before it.
 */
import type { EngineContext } from '../../core/context.ts';
import { boxKey } from '../../text/crop-readers.ts';
import { readJobs } from '../../text/read.ts';
import { beadCode, keyCode } from '../codes.ts';
import {
  agreedReading,
  beadOfColour,
  chipColour,
  chipJobs,
  findMissedChips,
} from '../legend/missed-chips.ts';
import { logLine } from '../progress.ts';
import type { PhoneRun } from '../state.ts';

/**
 * Adds the codes of chips whose text nobody read, for example under a watermark: otherwise their cells would go to
 * neighbouring colours.
 */
export async function rescueChips(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { legend, sessions, picture, title, vocab } = run;
  const { ppRec } = sessions;
  if (!ctx.setting('LEG_CHIP_RESCUE') || !legend || !ppRec) return;
  const texts = run.notes.selfRead?.toks.map(({ x }) => x) ?? [];
  const confirmed = new Set(
    Object.values(legend.pairs).flatMap(({ confirmedChip }) => (confirmedChip ? boxKey(confirmedChip) : [])),
  );
  // Grows with each rescued code, so a second chip of the same code is passed over and the title's
  // colour count can end the loop early.
  const codes = new Set(Object.keys(legend.pairs).flatMap((name) => keyCode(name) ?? []));
  try {
    for (const chip of findMissedChips(picture, run.strip, texts)) {
      if (title?.colors && codes.size >= title.colors) return;
      if (confirmed.has(boxKey(chip))) {
        if (run.notes.legendReads) run.notes.legendReads.reused++;
        continue;
      }
      const colour = chipColour(picture, chip);
      const jobs = chipJobs(picture, chip, colour);
      const reads = await readJobs(ppRec, vocab, picture, jobs);
      // A colour tells which bead it is but not how many, so the quantity stays null.
      const reading = agreedReading(reads.map(({ text }) => text)) ?? {
        code: beadOfColour(colour),
        qty: null,
      };
      const code = reading.code && beadCode(reading.code);
      if (!code || codes.has(code)) continue;
      codes.add(code);
      // Changing the legend in place leaves it identical to run.audit where it was so before.
      legend.pairs[code] = { qty: reading.qty, conf: 0.5, sw: colour, swA: colour, chipRescue: true };
    }
  } catch (error) {
    logLine(ctx, `chips: ${error}`);
  }
}
