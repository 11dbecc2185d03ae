import { isText } from "../../../../shared/rules.ts";
import { isPlainSegment } from "../../../core/storage/unpack-archive.ts";

/** A path of the catalog, which serves in addresses and on disk. It is returned still encoded. */
export function requireRelativePath(value: unknown, label: string): string {
  if (isText(value) && !/[?#]|^[a-z][a-z\d+.-]*:/i.test(value) && value.split("/").every(isPlainSegment)) return value;
  throw new Error(`Invalid component resource ${label}.`);
}

export function requireFolderName(value: unknown, label: string): string {
  if (isText(value) && /^[\w-][\w.-]*$/.test(value)) return value;
  throw new Error(`Invalid component resource ${label}.`);
}
