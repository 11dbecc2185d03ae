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

/** What the user is told of a failed request: the system's own words for a full disk say nothing to most people. */
export const inPlainWords = (error: unknown, language: Language): unknown =>
  isStorageFailure(error) && ["ENOSPC", "EDQUOT"].includes(error.code ?? "")
    ? new Error(fullDisk[language], { cause: error })
    : error;
