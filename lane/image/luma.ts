/** Rec. 709 brightness, 0 to 255, of the pixel whose bytes start at `i`: what the lattice and ruler finders look at. */
export function luma709(rgb: Uint8Array, i: number): number {
  return 0.2126 * rgb[i] + 0.7152 * rgb[i + 1] + 0.0722 * rgb[i + 2];
}

/** BT.601 brightness of one colour, 0 to 255: what the cell features and edge trims look at. */
export function luma601(red: number, green: number, blue: number): number {
  return 0.299 * red + 0.587 * green + 0.114 * blue;
}
