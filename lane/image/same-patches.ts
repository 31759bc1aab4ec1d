/** Patches of which none is the same as another, and for each patch given its place among them. */
export interface Distinct {
  patches: Uint8Array[];
  places: Int32Array;
}

/** Charts saved without loss show the same few cells again and again. */
export function distinctPatches(all: readonly Uint8Array[]): Distinct {
  const patches: Uint8Array[] = [];
  const places = new Int32Array(all.length);
  const byHash = new Map<number, number[]>();
  for (const [i, patch] of all.entries()) {
    const hash = hashOf(patch);
    const alike = byHash.get(hash) ?? [];
    let place = alike.find((at) => isSame(patches[at], patch));
    if (place === undefined) {
      place = patches.push(patch) - 1;
      byHash.set(hash, [...alike, place]);
    }
    places[i] = place;
  }
  return { patches, places };
}

/** Four bytes at a time where the patch lies so in memory. */
const wordsOf = (patch: Uint8Array): Int32Array | Uint8Array =>
  patch.byteOffset % 4 || patch.length % 4
    ? patch
    : new Int32Array(patch.buffer, patch.byteOffset, patch.length / 4);

function hashOf(patch: Uint8Array): number {
  let hash = 0;
  for (const word of wordsOf(patch)) hash = (Math.imul(hash, 31) + word) | 0;
  return hash;
}

function isSame(one: Uint8Array, other: Uint8Array): boolean {
  const [a, b] = [wordsOf(one), wordsOf(other)];
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}
