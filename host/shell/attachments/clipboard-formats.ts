// The forms in which file managers put a list of files on the clipboard.
import { fileURLToPath } from "node:url";
import { decodeText } from "../../core/decode-text.ts";
import type { Platform } from "../../core/platform.ts";

const DROP_HEADER_BYTES = 20;
const xmlEntities: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" };

/** The local paths of the list's file URLs; comments and other addresses are skipped. */
export function parseClipboardUriList(text: string, platform: Platform): string[] {
  return text.split(/[\r\n\0]+/).flatMap((line) => normalizeFileUrl(line.trim(), platform) ?? []);
}

export const parseClipboardFileNameW = (bytes: Buffer): string[] => namesOf(bytes.toString("utf16le"));

/** Nothing tells the code page of such names, so each is decoded by what it holds. */
export function parseClipboardFileNameA(bytes: Buffer): string[] {
  return namesOf(bytes.toString("latin1")).map((name) => decodeText(Buffer.from(name, "latin1"))?.text ?? name);
}

/** A Windows DROPFILES structure: the header tells where the names start and whether they are wide. */
export function parseClipboardDropFiles(bytes: Buffer): string[] {
  if (bytes.length < DROP_HEADER_BYTES) return [];
  const offset = bytes.readUInt32LE(0);
  if (offset === 0 || offset >= bytes.length) return [];
  const names = bytes.subarray(offset);
  return bytes.readUInt32LE(16) === 0 ? parseClipboardFileNameA(names) : parseClipboardFileNameW(names);
}

/** A property list of paths or file URLs; older programs write bare URLs or names. */
export function parseMacFilenameBuffer(bytes: Buffer): string[] {
  const text = bytes.toString("utf8").replaceAll("\0", "");
  const strings = [...text.matchAll(/<string>(.*?)<\/string>/gis)];
  if (strings.length > 0) {
    return strings
      .map(([, escaped = ""]) => decodeXmlEntities(escaped).trim())
      .flatMap((name) => (/^file:/i.test(name) ? normalizeFileUrl(name, "darwin") : name) || []);
  }
  const urls = text.match(/file:\/\/[^\s<>]+/gi);
  return urls ? urls.flatMap((url) => normalizeFileUrl(url, "darwin") ?? []) : parseClipboardFileNameA(bytes);
}

/** Returns null for anything but the URL of a file on this platform. */
function normalizeFileUrl(url: string, platform: Platform): string | null {
  try {
    return fileURLToPath(url, { windows: platform === "win32" });
  } catch {
    return null;
  }
}

/** Names are separated by NUL, and an empty one ends the list. */
function namesOf(text: string): string[] {
  const names = `${text}\0`.split("\0");
  return names.slice(0, names.indexOf(""));
}

function decodeXmlEntities(text: string): string {
  return text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|([a-z]+));/gi, (entity, hex, decimal, name) => {
    if (name) return xmlEntities[name] ?? entity;
    const codePoint = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : entity;
  });
}
