/*
 * Works out the folder and file name of a write from the paths in a prompt, an attachment's folder
 * and the workspace. One function picks the target; the other takes that result and may move it
 * into the workspace when earlier content is to be saved. Null means that there is nowhere to
 * write.
 */
import { pathRulesFor } from "../local/path-rules.ts";
import { extractPromptOutputFilename, inferGeneratedFilename } from "./generated-filename.ts";
import { normalizeDirectoryPath } from "./prompt-paths.ts";
import { wantsPriorContentSave } from "./prompt-wishes.ts";
import { anyOf } from "./word-tests.ts";

export interface WriteTarget {
  destinationDirectory: string;
  filename: string;
}

const CURRENT_DIRECTORY = anyOf(
  /这个目录|当前目录|工作目录|工作区|项目目录|项目文件夹/,
  /(current|working|this|project) directory|workdir|workspace|project folder/,
);

/**
 * Judged by the ending alone; the disk isn't consulted.
 */
export const looksLikeFile = (path: string): boolean => /\.[a-z0-9]{2,8}$/i.test(path);

export function resolveWriteTarget(
  pathTokens: readonly string[],
  attachmentDirectory: string | null,
  workspacePath: string | null,
  prompt: string,
  wantsHtml: boolean,
): WriteTarget | null {
  // The last path counts: after `/a/in.md` and `/b/out.md` the name is `out.md`.
  const token = pathTokens.at(-1);
  if (token && looksLikeFile(token)) {
    const { dir, base } = pathRulesFor(token).parse(token);
    return { destinationDirectory: normalizeDirectoryPath(dir), filename: base };
  }
  const meansWorkspace = CURRENT_DIRECTORY.test(prompt) || extractPromptOutputFilename(prompt) !== null;
  // The first non-empty entry wins, and the workspace needs a hint in the prompt.
  const folder = token || attachmentDirectory || (meansWorkspace && workspacePath);
  if (!folder) return null;
  return { destinationDirectory: normalizeDirectoryPath(folder), filename: inferGeneratedFilename(prompt, wantsHtml) };
}

/** Where something that was said earlier in the thread is to be saved. */
export function resolvePriorContentSaveTarget(
  prompt: string,
  wantsWrite: boolean,
  writeTarget: WriteTarget | null,
  workspacePath: string | null,
): WriteTarget | null {
  if (!wantsWrite || !writeTarget || !wantsPriorContentSave(prompt)) return null;
  const stated = extractPromptOutputFilename(prompt);
  // The text just before the name is tested too: with `a.md` extracted from `out/a.md`, the slash
  // ahead of it shows that a folder was given.
  const statesNameAlone = stated !== null && !/[\\/]/.test(stated) && !/[\\/]$/.test(prompt.split(stated)[0] ?? "");
  const hasNoFolder = ["", "."].includes(writeTarget.destinationDirectory.trim());
  if (!workspacePath || !(statesNameAlone || hasNoFolder)) return writeTarget;
  return { ...writeTarget, destinationDirectory: normalizeDirectoryPath(workspacePath) };
}
