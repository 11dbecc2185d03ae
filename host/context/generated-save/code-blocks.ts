/*
 * Finds the code in an answer and picks the block that best suits the file to be saved. Line ends
 * are reduced to \n before matching, because the patterns know no other.
 */
import { extensionOf, isAbsoluteFilePath } from "./target-path.ts";

export interface CodeBlock {
  language: string | null;
  code: string;
}

/** The fence languages that mean an extension, the best first. */
export const CODE_BLOCK_LANGUAGE_ALIASES: Record<string, readonly string[]> = {
  py: ["python", "py"],
  js: ["javascript", "js"],
  mjs: ["javascript", "js", "mjs"],
  cjs: ["javascript", "js", "cjs"],
  ts: ["typescript", "ts"],
  tsx: ["tsx", "typescript", "ts"],
  jsx: ["jsx", "javascript", "js"],
  ps1: ["powershell", "ps1", "pwsh"],
  sh: ["bash", "sh", "zsh", "shell"],
  md: ["markdown", "md"],
  txt: ["text", "txt", "plaintext", ""],
  yml: ["yaml", "yml"],
};

/**
 * The closing fence must repeat the opening one exactly, so three backticks inside a block fenced
 * with four don't end it. The lookaheads keep a long run from being tried again as a shorter
 * fence.
 */
const fencedBlock = /^ {0,3}(`{3,}(?!`)|~{3,}(?!~))[ \t]*([\w+#-]*)[^\n`]*\n(.*?)^ {0,3}\1[ \t]*$/gms;
const hereString = /@(['"])[ \t]*\n(.*?)\n\1@/s;

export function readCodeBlocks(content: string): CodeBlock[] {
  const blocks = content.replaceAll("\r\n", "\n").matchAll(fencedBlock);
  return [...blocks].map(([, , language, code = ""]) => ({ language: language || null, code }));
}

/** The body of the first PowerShell here-string. */
export function readHereString(content: string): string | null {
  return hereString.exec(content.replaceAll("\r\n", "\n"))?.[2] ?? null;
}

/**
 * One quote mark at either end is ignored, so a quoted path counts too.
 */
export function isMerePath(code: string): boolean {
  return isAbsoluteFilePath(code.trim().replace(/^["']|["']$/g, ""));
}

export function selectBestSaveCodeBlock(blocks: readonly CodeBlock[], targetPath: string | null): CodeBlock | null {
  const usable = blocks
    .map(({ language, code }) => ({ language, code: code.trim() }))
    .filter(({ code }) => code && !isMerePath(code));
  const extension = extensionOf(targetPath).slice(1);
  const languages = extension ? (CODE_BLOCK_LANGUAGE_ALIASES[extension] ?? [extension]) : [];
  // The order of the aliases outranks the order of the blocks. For "a.py" a python block wins over
  // an sh block before it; without a match the first usable block is taken.
  const preferred = languages.flatMap((wanted) =>
    usable.filter(({ language }) => (language ?? "").toLowerCase() === wanted),
  );
  return preferred[0] ?? usable[0] ?? null;
}
