// A meeting's name is the name of its folder, so it has to be valid on every platform.
import { parse } from "node:path";
import { isDeviceName } from "../../../../shared/paths.ts";

const MAX_NAME_LENGTH = 80;
const ILLEGAL_NAME_PUNCTUATION = /[\\/:*?"<>|\p{Cc}]/gu;

function sanitizeName(name: string): string {
  const cut = name.replace(ILLEGAL_NAME_PUNCTUATION, "").trim().slice(0, MAX_NAME_LENGTH);
  const safe = cut.replace(/[.\s\p{Surrogate}]+$/u, "");
  return isDeviceName(safe) ? "" : safe;
}

export const isValidMeetingName = (name: string): boolean => name !== "" && sanitizeName(name) === name;

/** Empty when nothing of the name can be used. */
export const sanitizeImportDirName = (fileName: string): string => sanitizeName(parse(fileName).name);
