// Git proposes a message, a template or a signature from whatever file the repository names for it, and quotes what it
// can't understand of its own files. A link or a setting can lead each of these to a key of the user.
import { existsSync, readdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { repositoryRootOf, runGit } from "../../core/programs/git.ts";
import { settingsFoldersOf } from "../../permissions/commands/own-history.ts";
import { assessFileTargets } from "../../permissions/security/assess-file-targets.ts";

const foldersWithTexts = ["", "info", "rebase-merge", "rebase-apply"];

/** Whether git would take a text from a file that is guarded from every command, such as a key. */
export async function quotesGuardedFile(folder: string): Promise<boolean> {
  const root = repositoryRootOf(folder);
  if (root === null) return false;
  const paths = [...linksOf(root), ...(await textsNamedIn(root))];
  const targets = paths.map((path) => ({ path, recursive: false }));
  return assessFileTargets(targets, { allow: [], ask: [] }).decision !== "allow";
}

function linksOf(root: string): string[] {
  try {
    const folders = settingsFoldersOf(root).flatMap((folder) => foldersWithTexts.map((name) => join(folder, name)));
    return folders.filter(existsSync).flatMap((folder) =>
      readdirSync(folder, { withFileTypes: true })
        .filter((entry) => entry.isSymbolicLink())
        .map(({ name }) => join(folder, name)),
    );
  } catch {
    // Git will say what is wrong with the repository.
    return [];
  }
}

async function textsNamedIn(root: string): Promise<string[]> {
  const named = ["config", "--type=path", "-z", "--get-regexp", String.raw`^(commit\.template|format\.signaturefile)$`];
  const { stdout } = await runGit(root, named);
  return [...stdout.matchAll(/[^\0\n]*\n([^\0]+)\0/g)].map(([, path]) => resolve(root, path!));
}
