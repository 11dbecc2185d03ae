/**
 * Decodes a file whose encoding nobody tells: by its byte order mark, else as UTF-8, else as GB 18030, in which Chinese
 * Windows saves text. Returns null for binary data. A character that the end cuts in two is dropped.
 */
export function decodeText(bytes: Uint8Array): { text: string; encoding: string } | null {
  const decode = (encoding: string, fatal = false) => ({
    text: new TextDecoder(encoding, { fatal }).decode(bytes, { stream: true }),
    encoding,
  });
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return decode("utf-16le");
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return decode("utf-16be");
  if (bytes.subarray(0, 8_192).includes(0)) return null;
  for (const encoding of ["utf-8", "gb18030"]) {
    try {
      return decode(encoding, true);
    } catch {
      // Not this one.
    }
  }
  return decode("windows-1252");
}
