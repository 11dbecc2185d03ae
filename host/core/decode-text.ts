import { isUtf8 } from "node:buffer";

export interface DecodedText {
  text: string;
  encoding: string;
  /** False when no encoding fits the bytes well, so that the text may be garbled. */
  isCertain: boolean;
}

/** The patterns read bytes as Latin-1 characters. */
interface Encoding {
  name: string;
  /** One character outside ASCII. */
  character: RegExp;
  /** Those that everyday text consists of. */
  common: RegExp;
}

const doubleByte = /[\x81-\xfe].|[\x80-\xff]/gs;

/** Most bytes are valid in several of these. Of two that fit equally well, the earlier one is taken. */
const encodings: readonly Encoding[] = [
  {
    name: "utf-8",
    character: /[\xc2-\xdf][\x80-\xbf]|[\xe0-\xef][\x80-\xbf]{2}|[\xf0-\xf4][\x80-\xbf]{3}|[\x80-\xff]/g,
    common: /^../s,
  },
  { name: "gb18030", character: doubleByte, common: /^[\xa1-\xa3\xb0-\xd7][\xa1-\xfe]/ },
  {
    // Accented letters come alone or in pairs, within a word; signs and quotes come alone.
    name: "windows-1252",
    character: /[a-z]?[\x80-\xff]+[a-z]?/gi,
    common:
      /^(?:[a-z][\xc0-\xff]{1,2}[a-z]?|[\xc0-\xff]{1,2}[a-z]|[\xc0\xe0\xe8\xe9]|[a-z]?[\x80\x85\x91-\x97\x9c\xa0-\xbf][a-z]?)$/i,
  },
  {
    name: "shift_jis",
    character: /[\x81-\x9f\xe0-\xfc].|[\x80-\xff]/gs,
    common: /^[\x81-\x83\x88-\x98][\x40-\xfc]/,
  },
  { name: "big5", character: doubleByte, common: /^[\xa1\xa4-\xc6][\x40-\x7e\xa1-\xfe]/ },
];

const SAMPLE_BYTES = 32 * 1024;
const CERTAIN_FIT = 0.7;

/**
 * Decodes a file whose encoding nobody tells: by its byte order mark, else as UTF-8, else in the encoding that gives the
 * most ordinary text. Returns null for binary data. `isCut` says that more bytes follow, so that a character which the
 * end cuts in two is dropped.
 */
export function decodeText(bytes: Uint8Array, { isCut = false } = {}): DecodedText | null {
  const decode = (encoding: string, fatal = false) =>
    new TextDecoder(encoding, { fatal }).decode(bytes, { stream: isCut });
  if (bytes[0] === 0xff && bytes[1] === 0xfe)
    return { text: decode("utf-16le"), encoding: "utf-16le", isCertain: true };
  if (bytes[0] === 0xfe && bytes[1] === 0xff)
    return { text: decode("utf-16be"), encoding: "utf-16be", isCertain: true };
  if (startsLikeBinary(bytes)) return null;
  try {
    return { text: decode("utf-8", true), encoding: "utf-8", isCertain: true };
  } catch {
    const { name, fit } = likeliestEncoding(sampleOf(bytes));
    const text = decode(name);
    return { text, encoding: name, isCertain: fit >= CERTAIN_FIT && !text.includes("\ufffd") };
  }
}

/** True where `decodeText` would find UTF-8, without a copy of a long file. */
export const isUtf8Text = (bytes: Uint8Array): boolean => isUtf8(bytes) && !startsLikeBinary(bytes);

const startsLikeBinary = (bytes: Uint8Array) => bytes.subarray(0, 8_192).includes(0);

function likeliestEncoding(sample: string): { name: string; fit: number } {
  const fits = encodings.map(({ name, character, common }) => {
    const characters = sample.match(character) ?? [];
    return { name, fit: characters.filter((one) => common.test(one)).length / characters.length };
  });
  const best = fits.reduce((best, next) => (next.fit > best.fit ? next : best));
  if (best.name === "big5" && looksJapanese(sample)) return { ...best, name: "euc-jp" };
  return best.name === "gb18030" && looksKorean(sample) ? { ...best, name: "euc-kr" } : best;
}

/** Begins at the letter before the first byte outside ASCII. */
function sampleOf(bytes: Uint8Array): string {
  const start = Math.max(0, bytes.findIndex((byte) => byte > 0x7f) - 1);
  return Buffer.from(bytes.subarray(start, start + SAMPLE_BYTES)).toString("latin1");
}

/** Hangul lies where the Chinese characters from A to R do, and no Chinese text of some length does without S to Z. */
function looksKorean(sample: string): boolean {
  const characters = new Set(sample.match(doubleByte));
  return characters.size >= 16 && [...characters].every((one) => one.charCodeAt(0) <= 0xc8);
}

/** Kana lie where the commonest Big5 characters do, of which two in five end in an ASCII byte. In EUC-JP none does. */
function looksJapanese(sample: string): boolean {
  const characters = new Set(sample.match(doubleByte));
  return characters.size >= 16 && [...characters].every((one) => one.charCodeAt(1) >= 0xa1);
}
