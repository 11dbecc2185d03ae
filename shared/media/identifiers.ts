// The ids and names of media tasks and their references. Never tighten these: stored drafts are checked at every read.

export const isSafeIdentifier = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9][\w.:-]{0,255}$/.test(value);

export const isSafeLabel = (value: unknown): value is string =>
  typeof value === "string" && value.length <= 255 && value.trim() !== "" && !hasControlCharacter(value);

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for.
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f]/g;

export const hasControlCharacter = (text: string): boolean => text.search(CONTROL_CHARACTERS) >= 0;
export const withoutControlCharacters = (text: string): string => text.replace(CONTROL_CHARACTERS, "");
