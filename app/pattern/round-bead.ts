/** Round beads and bare pegs from above. Widths are shares of the cell. */
export const ROUND = { bead: 0.97, hole: 0.33, peg: 0.36, holeColour: 'rgba(27,43,36,0.26)' };

/** A disc in the middle of a cell that is `side` pixels wide and lies at the context's origin. */
export function fillDisc(
  context: CanvasRenderingContext2D,
  side: number,
  width: number,
  colour: string,
): void {
  context.fillStyle = colour;
  context.beginPath();
  context.arc(side / 2, side / 2, (side * width) / 2, 0, 7);
  context.fill();
}
