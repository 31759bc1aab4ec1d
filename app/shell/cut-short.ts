const MARKER = 0xff;
const START_OF_SCAN = 0xda;
const END_OF_PICTURE = 0xd9;

/** Whether a JPEG or PNG file ends too early. Browsers show what there is of it, and leave the rest grey. */
export function isCutShort(file: Uint8Array): boolean {
  const bytes = new DataView(file.buffer, file.byteOffset, file.byteLength);
  if (file.length < 12) return true;
  if (bytes.getUint16(0) === 0xffd8) return !hasEnd(bytes, file);
  return bytes.getUint32(0) === 0x89504e47 && !hasLastChunk(bytes);
}

/** Small pictures within a photo's notes have ends of their own, so the search begins where its own pixels do. */
function hasEnd(bytes: DataView, file: Uint8Array): boolean {
  let at = 2;
  while (at + 4 <= file.length && file[at] === MARKER && file[at + 1] !== START_OF_SCAN) {
    at += 2 + bytes.getUint16(at + 2);
  }
  do at = file.indexOf(MARKER, at + 1);
  while (at >= 0 && file[at + 1] !== END_OF_PICTURE);
  return at >= 0;
}

function hasLastChunk(bytes: DataView): boolean {
  const IEND = 0x49454e44;
  let at = 8;
  while (at + 8 <= bytes.byteLength) {
    if (bytes.getUint32(at + 4) === IEND) return true;
    at += 12 + bytes.getUint32(at);
  }
  return false;
}
