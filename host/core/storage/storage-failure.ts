import type { Language } from "../../../shared/preferences/desktop-preferences.ts";

/** True for an error of a full or failing disk, which says nothing against the work that met it. */
export function isStorageFailure(error: unknown): error is NodeJS.ErrnoException {
  return error instanceof Error && "code" in error && Object.hasOwn(sentences, String(error.code));
}

type Sentence = Record<Language, string>;

const fullDisk: Sentence = {
  "zh-CN": "磁盘已满，请清理出空间后重试。",
  "en-US": "The disk is full. Free some space and try again.",
};

const sentences: Record<string, Sentence> = {
  ENOSPC: fullDisk,
  EDQUOT: fullDisk,
  EROFS: {
    "zh-CN": "磁盘现在是只读的，无法保存。请恢复写入权限后重试。",
    "en-US": "The disk is read-only now, so nothing can be saved. Make it writable and try again.",
  },
  EIO: {
    "zh-CN": "磁盘读写出错，请检查磁盘后重试。",
    "en-US": "The disk reports an error. Check it and try again.",
  },
};

/** What Node says of such a disk: "ENOSPC: no space left on device, write '/a/b'". */
const systemText = /\b(ENOSPC|EDQUOT|EROFS|EIO): [\w/ -]+(?:, \w+)?(?: '[^']*')?(?: -> '[^']*')?/g;

/** The system's own words for a failing disk say nothing to most people, also where a sentence quotes them. */
const withPlainWords = (text: string, language: Language): string =>
  text.replace(systemText, (_, code: string) => sentences[code]![language]);

/** What the user is told of a failed request, whether it threw or returned its failure. */
export function inPlainWords(outcome: unknown, language: Language): unknown {
  if (outcome instanceof Error) {
    const sentence = isStorageFailure(outcome) ? sentences[outcome.code ?? ""] : undefined;
    const message = sentence?.[language] ?? withPlainWords(outcome.message, language);
    if (message === outcome.message) return outcome;
    return Object.assign(new Error(message, { cause: outcome }), { name: outcome.name });
  }
  if (typeof outcome !== "object" || !outcome || !("ok" in outcome) || outcome.ok !== false) return outcome;
  const plain = (value: unknown) => (typeof value === "string" ? withPlainWords(value, language) : value);
  return Object.fromEntries(Object.entries(outcome).map(([name, value]) => [name, plain(value)]));
}
