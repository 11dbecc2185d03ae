import type { Language } from "../../../shared/preferences/desktop-preferences.ts";

const codes: readonly unknown[] = ["ENOSPC", "EDQUOT", "EIO", "EROFS"];

/** True for an error of a full or failing disk, which says nothing against the work that met it. */
export function isStorageFailure(error: unknown): error is NodeJS.ErrnoException {
  return error instanceof Error && "code" in error && codes.includes(error.code);
}

const fullDisk: Record<Language, string> = {
  "zh-CN": "磁盘已满，请清理出空间后重试。",
  "en-US": "The disk is full. Free some space and try again.",
};

/** What Node says of a full disk: "ENOSPC: no space left on device, write '/a/b'". */
const systemText = /\b(?:ENOSPC|EDQUOT): [\w ]+(?:, \w+)?(?: '[^']*')?(?: -> '[^']*')?/g;

/** The system's own words for a full disk say nothing to most people, also where a sentence quotes them. */
const withPlainWords = (text: string, language: Language): string => text.replace(systemText, fullDisk[language]);

/** What the user is told of a failed request, whether it threw or returned its failure. */
export function inPlainWords(outcome: unknown, language: Language): unknown {
  if (outcome instanceof Error) {
    const isFull = isStorageFailure(outcome) && ["ENOSPC", "EDQUOT"].includes(outcome.code ?? "");
    const message = isFull ? fullDisk[language] : withPlainWords(outcome.message, language);
    if (message === outcome.message) return outcome;
    return Object.assign(new Error(message, { cause: outcome }), { name: outcome.name });
  }
  if (typeof outcome !== "object" || !outcome || !("ok" in outcome) || outcome.ok !== false) return outcome;
  const plain = (value: unknown) => (typeof value === "string" ? withPlainWords(value, language) : value);
  return Object.fromEntries(Object.entries(outcome).map(([name, value]) => [name, plain(value)]));
}
