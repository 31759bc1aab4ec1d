/** What a JPEG file's frame header says. */
export interface JpegFrame {
  w: number;
  h: number;
  /** 1 for grey, 3 for colours of light, 4 for those of a printer. */
  channels: number;
}

export function frameOf(file: Uint8Array): JpegFrame {
  let at = 2;
  while (at + 9 < file.length) {
    const marker = file[at + 1];
    if (file[at] !== 0xff || marker === 0xff) at++;
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd9)) at += 2;
    else if (marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc) {
      return {
        h: (file[at + 5] << 8) | file[at + 6],
        w: (file[at + 7] << 8) | file[at + 8],
        channels: file[at + 9],
      };
    } else at += 2 + ((file[at + 2] << 8) | file[at + 3]);
  }
  throw new Error('JPEG without a frame header');
}
