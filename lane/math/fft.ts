import { mean } from './numeric.ts';

/** The forward discrete Fourier transform in place, unscaled; the length must be a power of two. */
export function fftInPlace(re: Float64Array, im: Float64Array): void {
  const n = re.length;
  for (let i = 1, j = 0; i < n; i++) {
    let bit = n >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) {
      [re[i], re[j]] = [re[j], re[i]];
      [im[i], im[j]] = [im[j], im[i]];
    }
  }
  for (let length = 2; length <= n; length *= 2) {
    const half = length / 2;
    const stepRe = Math.cos((-2 * Math.PI) / length);
    const stepIm = Math.sin((-2 * Math.PI) / length);
    for (let start = 0; start < n; start += length) {
      let turnRe = 1;
      let turnIm = 0;
      for (let a = start, b = start + half; a < start + half; a++, b++) {
        const vRe = re[b] * turnRe - im[b] * turnIm;
        const vIm = re[b] * turnIm + im[b] * turnRe;
        re[b] = re[a] - vRe;
        im[b] = im[a] - vIm;
        re[a] += vRe;
        im[a] += vIm;
        const next = turnRe * stepRe - turnIm * stepIm;
        turnIm = turnRe * stepIm + turnIm * stepRe;
        turnRe = next;
      }
    }
  }
}

/** How alike a profile is to itself when it is moved by 0, 1, 2 … samples; null for a flat one. */
export function autocorrelation(profile: Float64Array): Float64Array | null {
  const level = mean(profile);
  let size = 2;
  while (size < 2 * profile.length) size *= 2;
  const re = new Float64Array(size);
  const im = new Float64Array(size);
  for (let i = 0; i < profile.length; i++) re[i] = profile[i] - level;
  fftInPlace(re, im);
  for (let i = 0; i < size; i++) {
    re[i] = re[i] * re[i] + im[i] * im[i];
    im[i] = 0;
  }
  fftInPlace(re, im);
  return re[0] > 0 ? re.subarray(0, profile.length).map((value) => value / re[0]) : null;
}
