import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { diskFailures } from "../../../shared/text/disk-failures.ts";

/** True for an error of a full or failing disk, which says nothing against the work that met it. */
export function isStorageFailure(error: unknown): error is NodeJS.ErrnoException {
  return error instanceof Error && "code" in error && Object.hasOwn(sentences, String(error.code));
}

export const isFullDisk = (error: unknown): boolean =>
  ["ENOSPC", "EDQUOT"].includes((error as NodeJS.ErrnoException | null)?.code ?? "");

/** What a program says when it meets a full disk, as the error that it was. */
export function fullDiskIn(output: string): Error | null {
  if (!/no space left|out of disk ?space|disk quota exceeded/i.test(output)) return null;
  return Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC", syscall: "write" });
}

type Sentence = Record<Language, string>;

const sentences: Record<string, Sentence> = diskFailures;

/** Node says so of a new folder on a read-only disk, and of one on a disk that is gone. */
const noNewFolder: Sentence = {
  "zh-CN": "无法在这里创建文件夹：磁盘可能是只读的，或者已经断开。请检查后重试。",
  "en-US": "A folder can't be created there: the disk may be read-only or gone. Check it and try again.",
};

const noAccess: Sentence = {
  "zh-CN": "没有权限读写“{path}”。请检查它的权限后重试。",
  "en-US": "“{path}” can't be read or written with your permissions. Check them and try again.",
};

const ofPath: Record<string, Sentence> = {
  EACCES: noAccess,
  EPERM: noAccess,
  ENOENT: {
    "zh-CN": "找不到“{path}”，它可能已被移动或删除。",
    "en-US": "“{path}” can't be found. It may have been moved or deleted.",
  },
  EEXIST: { "zh-CN": "“{path}”已经存在。", "en-US": "“{path}” exists already." },
};

const otherFailure: Sentence = {
  "zh-CN": "无法读写“{path}”（{code}）。",
  "en-US": "“{path}” can't be read or written ({code}).",
};

/** What Node says of a file: "ENOSPC: no space left on device, write '/a/b'". A name may hold such a mark too. */
const systemText = /\b(E[A-Z]{2,}): [\w/ -]+(?:, (\w+))?(?: '(.*?)'(?!\w))?(?: -> '(.*?)'(?!\w))?/g;

/** A file is written, and a folder copied, under such a name beside its own. */
const temporaryEnding = /[\\/]?\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp([\\/].*)?$/;

/** The user's own names of what a call works on. */
function placesOf(paths: (string | undefined)[]): string | undefined {
  const named = paths.flatMap((path) => (path === undefined ? [] : path.replace(temporaryEnding, "")));
  return named.length > 0 ? [...new Set(named)].join("” → “") : undefined;
}

function sentenceFor(code: string, call: string | undefined, path: string | undefined): Sentence | undefined {
  if (Object.hasOwn(sentences, code)) return sentences[code];
  if (path === undefined) return undefined;
  if (code === "ENOENT" && call === "mkdir") return noNewFolder;
  return ofPath[code] ?? otherFailure;
}

/** The system's own words for a failing disk say nothing to most people, also where a sentence quotes them. */
export const withPlainWords = (text: string, language: Language): string =>
  text.replace(systemText, (words: string, code: string, call?: string, path?: string, target?: string) => {
    const places = placesOf([path, target]);
    const sentence = sentenceFor(code, call, places)?.[language];
    return sentence?.replace("{code}", code).replace("{path}", () => places ?? "") ?? words;
  });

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

const QUIET_MS = 10 * 60_000;
const warnedAt = new Map<string, number>();

/** True also where the right to write is missing. What was to be written may be taken another time. */
export const isRefusedWrite = (error: unknown): boolean =>
  isStorageFailure(error) || ["EACCES", "EPERM"].includes((error as NodeJS.ErrnoException | null)?.code ?? "");

/** A disk that takes nothing refuses every write of a turn. One line in a while says it, without the stack. */
export function warnUnwritten(message: string, error: unknown): void {
  const { code = "" } = error as NodeJS.ErrnoException;
  if (!isRefusedWrite(error)) {
    console.warn(message, error);
    return;
  }
  const now = performance.now();
  if (now < (warnedAt.get(code) ?? Number.NEGATIVE_INFINITY) + QUIET_MS) return;
  warnedAt.set(code, now);
  console.warn(`${message} ${(error as Error).message}`);
}
