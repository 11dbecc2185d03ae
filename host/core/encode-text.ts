import { decodeText, isUtf8Text } from "./decode-text.ts";

const UTF8_MARK = Buffer.from("\ufeff");

/** A page or script that names its encoding means the whole file, whatever it was before. */
const declaresUtf8 = /\b(?:charset|coding|encoding)\s*[:=]\s*["']?utf-?8\b/i;

/**
 * The text as bytes in the encoding of the file that it replaces, and behind the byte order mark that the file has.
 * UTF-8 where nothing is replaced or the old encoding can't be told. Throws for a character that the encoding lacks.
 */
export function encodeLike(text: string, replaced: Uint8Array | null): Buffer {
  const old = replaced && (isUtf8Text(replaced) ? { encoding: "utf-8", isCertain: true } : decodeText(replaced));
  if (!replaced || !old?.isCertain) return Buffer.from(text);
  if (old.encoding === "utf-8") {
    const isMarked = UTF8_MARK.equals(replaced.subarray(0, UTF8_MARK.length)) && !text.startsWith("\ufeff");
    return isMarked ? Buffer.concat([UTF8_MARK, Buffer.from(text)]) : Buffer.from(text);
  }
  if (declaresUtf8.test(text.slice(0, 1_024))) return Buffer.from(text);
  if (old.encoding.startsWith("utf-16")) {
    const bytes = Buffer.from(text.startsWith("\ufeff") ? text : `\ufeff${text}`, "utf16le");
    return old.encoding === "utf-16le" ? bytes : bytes.swap16();
  }
  const codes = codesByCharacter(old.encoding);
  const bytes = Buffer.alloc(text.length * 2);
  let length = 0;
  for (const character of text) {
    const code = character < "\x80" ? character.charCodeAt(0) : codes.get(character);
    if (code === undefined) {
      throw new Error(
        `The file is ${old.encoding} text, which has no "${character}". Leave the character out, or convert the file to UTF-8 with a command first.`,
      );
    }
    if (code > 0xff) bytes[length++] = code >> 8;
    bytes[length++] = code & 0xff;
  }
  return bytes.subarray(0, length);
}

const tables = new Map<string, Map<string, number>>();

/**
 * The codes of one and two bytes. The platform only decodes, so they are read off what each of them decodes to. The
 * longer ones of GB 18030 are left out, since most programs that read such a file know only GBK.
 */
function codesByCharacter(encoding: string): Map<string, number> {
  const known = tables.get(encoding);
  if (known) return known;
  const codes = Array.from({ length: 0xfeff - 0x80 }, (_, index) => index + 0x80).filter(
    (code) => code <= 0xff || (code >= 0x8100 && (code & 0xff) >= 0x40),
  );
  const lines = codes.flatMap((code) => (code > 0xff ? [code >> 8, code & 0xff, 0x0a] : [code, 0x0a]));
  const decoded = new TextDecoder(encoding).decode(Uint8Array.from(lines)).split("\n");
  const found = new Map<string, number>();
  for (const [index, text] of decoded.entries()) {
    if (text.length === 1 && text !== "\ufffd" && !found.has(text)) found.set(text, codes[index]!);
  }
  tables.set(encoding, found);
  return found;
}
