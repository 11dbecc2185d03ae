// How git reads its own command line.
import { words } from "../../../shared/text/words.ts";
import type { Platform } from "../../core/platform.ts";
import { executableName } from "./syntax/executable-name.ts";

/** Their value can be the next word. */
const valueOptions = new Set(
  words("-C -c --git-dir --work-tree --namespace --config-env --super-prefix --attr-source"),
);

export const isGit = ([program = ""]: readonly string[], platform: Platform): boolean =>
  executableName(program, platform) === "git";

/** The place of the word that tells git what to do, behind its global options; the length where there is none. */
export function actionIndex(git: readonly string[]): number {
  let index = 1;
  while (git[index]?.startsWith("-")) index += valueOptions.has(git[index]!) ? 2 : 1;
  return Math.min(index, git.length);
}
