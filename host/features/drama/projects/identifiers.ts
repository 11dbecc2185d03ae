import { createHash, randomUUID } from "node:crypto";
import { isIdentifier } from "../document/field-checks.ts";

export const sha256Of = (text: string | Uint8Array): string => createHash("sha256").update(text).digest("hex");

/** A text that is an identifier stays; any other gets one that always comes out the same. */
export const identifierFor = (text: string): string =>
  isIdentifier(text) ? text : `id-${sha256Of(text).slice(0, 24)}`;

/** The form in which ids are also names of files and folders, on every platform. */
export const isFileSafeId = (text: string): boolean => /^[A-Za-z0-9][A-Za-z0-9._-]{0,63}$/.test(text);

export function projectIdFor(given: string | undefined): string {
  if (!given) return newProjectId();
  return isFileSafeId(given) ? given : `id-${sha256Of(given).slice(0, 24)}`;
}

export const newProjectId = (): string => `drama-project-${randomUUID().slice(0, 12)}`;
