/** Rec. 709 brightness, 0 to 255: what the lattice and ruler finders look at. Made once per picture. */
export function luma709(rgb: Uint8Array): Float64Array {
  const luma = new Float64Array(rgb.length / 3);
  for (let i = 0, p = 0; i < luma.length; i++, p += 3) {
    luma[i] = 0.2126 * rgb[p] + 0.7152 * rgb[p + 1] + 0.0722 * rgb[p + 2];
  }
  return luma;
}

/** BT.601 brightness of one colour, 0 to 255: what the cell features and edge trims look at. */
export function luma601(red: number, green: number, blue: number): number {
  return 0.299 * red + 0.587 * green + 0.114 * blue;
}
