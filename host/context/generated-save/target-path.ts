import { posix, win32 } from "node:path";

/** Quoted, a path may contain spaces; bare, it ends with its extension. An endless one isn't read again from each word. */
const path = String.raw`(?:[\x60"'“]((?:[A-Za-z]:[\\/]|/)[^\x60"'”\n]{1,500})[\x60"'”]|((?:[A-Za-z]:[\\/]|/)[^\s\x60"'<>|*，。；：！？（）]{0,500}\.[A-Za-z0-9]{1,8})(?![\w/\\]))`;
const introducing = (phrase: string) => new RegExp(String.raw`(?:${phrase})[\s:：*]*${path}`, "gi");

/** The phrases that introduce a target path. */
export const SAVE_TARGET_PATTERNS: readonly RegExp[] = [
  introducing("(?:保存|写|存|另存)(?:到|至|为|入|进)(?:文件)?"),
  introducing("目标(?:文件|路径)|保存(?:路径|位置)"),
  introducing(String.raw`\b(?:sav(?:e|ing)|writ(?:e|ing))\b[^\n.]{0,60}?\b(?:to|as|into|at)(?: the file)?`),
  introducing(String.raw`\b(?:target (?:file|path)|save path)`),
  introducing(String.raw`\b(?:Set-Content|Out-File)\s+(?:-(?:Literal|File)?Path\s+)?`),
];

const runnableExtensions = [".py", ".js", ".mjs", ".cjs", ".ps1", ".ts"];
const dataExtensions = [".xlsx", ".xls", ".csv", ".pdf", ".docx", ".json"];

/** An answer that names a script and the data it produces means to save the script. */
export function detectSaveTargetPath(content: string): string | null {
  const text = content.replaceAll("\r", "");
  const candidates = SAVE_TARGET_PATTERNS.flatMap((pattern) => [...text.matchAll(pattern)])
    .map(([, quoted, bare]) => (quoted ?? bare ?? "").trim())
    .filter(isAbsoluteFilePath);
  return candidates.toSorted((left, right) => rankOf(left) - rankOf(right))[0] ?? null;
}

export function isAbsoluteFilePath(text: string): boolean {
  return (posix.isAbsolute(text) || win32.isAbsolute(text)) && /^[^\n<>|*?"]+\.[A-Za-z0-9]{1,8}$/.test(text);
}

/** The extension with its dot, in lower case; empty when there is none. */
export function extensionOf(path: string | null): string {
  return /\.[a-z0-9]{1,8}$/i.exec(path ?? "")?.[0].toLowerCase() ?? "";
}

function rankOf(path: string): number {
  if (runnableExtensions.includes(extensionOf(path))) return 0;
  return dataExtensions.includes(extensionOf(path)) ? 2 : 1;
}
