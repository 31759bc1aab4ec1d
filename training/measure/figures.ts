/** Adds up what was counted on several charts. */
export function total<Figures extends Record<keyof Figures, number>>(parts: readonly Figures[]): Figures {
  const sum = { ...parts[0] };
  for (const part of parts.slice(1)) {
    for (const key in part) sum[key] = (sum[key] + part[key]) as Figures[typeof key];
  }
  return sum;
}

/** A share in percent, with its aim: at least that, or at most when it starts with "<". */
export function percent(part: number, whole: number, aim?: number | `<${number}`): string {
  if (!whole) return 'none';
  const share = (100 * part) / whole;
  const text = `${share.toFixed(2)} %`;
  if (aim === undefined) return text;
  const reached = typeof aim === 'number' ? share >= aim : share <= Number(aim.slice(1));
  return `${text} (aim ${aim}${reached ? '' : ', missed'})`;
}
