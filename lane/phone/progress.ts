import type { EngineContext } from '../core/context.ts';
import type { PhoneRun } from './state.ts';

/** Tells whoever waits how far the run has come. What a listener throws is its own affair. */
export function mark(ctx: EngineContext, run: PhoneRun, label: string): void {
  if (ctx.setting('PP_PROFILE')) {
    ctx.host.log(`[PP_PROFILE] ${label} ${Math.round(ctx.host.now() - run.t0)}ms`);
  }
  try {
    run.options.onStage?.(label);
  } catch {}
}

/** Writes a line of the phone's reading; those with "null@" become part of the failure that the phone reports. */
export function logLine(ctx: EngineContext, line: string): void {
  if (ctx.setting('VOZAZO_DBG')) ctx.host.log(`[VOZAZO] ${line}`);
}

/** Gives the chart up: the attempt ends after this stage. */
export function decline(ctx: EngineContext, run: PhoneRun, reason?: string): void {
  if (reason) logLine(ctx, `null@${reason}`);
  run.answer = null;
}

export function isOverBudget(ctx: EngineContext, { t0 }: PhoneRun): boolean {
  const budget = ctx.setting('VOZAZO_BUDGET_MS');
  return budget > 0 && ctx.host.now() - t0 > budget;
}
