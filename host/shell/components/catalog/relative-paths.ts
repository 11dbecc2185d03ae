import { isText } from "../../../../shared/rules.ts";

/** Returns true if the segment names one entry of its folder, also after percent-decoding. */
export function isPlainSegment(segment: string): boolean {
  try {
    return !/^\.{0,2}$|[/\\]/.test(decodeURIComponent(segment));
  } catch {
    return false;
  }
}

/** A path of the catalog, which serves in addresses and on disk. It is returned still encoded. */
export function requireRelativePath(value: unknown, label: string): string {
  if (isText(value) && !/[?#]|^[a-z][a-z\d+.-]*:/i.test(value) && value.split("/").every(isPlainSegment)) return value;
  throw new Error(`Invalid component resource ${label}.`);
}

export function requireFolderName(value: unknown, label: string): string {
  if (isText(value) && /^[\w-][\w.-]*$/.test(value)) return value;
  throw new Error(`Invalid component resource ${label}.`);
}
