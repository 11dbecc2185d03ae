import { existsSync, readFileSync, statSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { isFreeOfLinks } from "../../core/storage/link-free.ts";
import { canonicalSecurityPath, pathWithinWorkspace } from "../security/canonical-path.ts";

const largestPointerBytes = 4096;

/** Hooks are often links, and are switched off. Nobody can name another project's object without having its content. */
const hooks = /^(?:modules\/.+\/)?hooks$/;
const looseObjects = /^(?:modules\/.+\/)?(?:objects\/[0-9a-f]{2}|lfs\/objects)$/;

/**
 * False for a project whose ".git" leads to the history of another, or to any other file, which git would print. Throws
 * for a repository that can't be read.
 */
export function keepsOwnHistory(root: string): boolean {
  const history = historyFolderOf(root);
  if (history === null) return false;
  const borrows = ["commondir", "objects/info/alternates"].some((name) => existsSync(join(history, name)));
  return !borrows && hasNoLinks(history);
}

/** Git reads the head of each submodule, and quotes a file that it can't understand there. Throws like the above. */
export function submoduleLeadsToOtherFiles(folder: string): boolean {
  if (!existsSync(join(folder, ".git"))) return false;
  return !settingsFoldersOf(folder).every(hasNoLinks);
}

/** The folder of a repository's own settings, and that which a linked worktree shares with others. Throws like the above. */
export function settingsFoldersOf(root: string): string[] {
  const gitFolder = gitFolderOf(root);
  return existsSync(join(gitFolder, "commondir")) ? [gitFolder, pointedTo(gitFolder, "commondir")] : [gitFolder];
}

const hasNoLinks = (gitFolder: string) => isFreeOfLinks(gitFolder, { ignored: hooks, unopened: looseObjects });

function gitFolderOf(root: string): string {
  const dotGit = join(root, ".git");
  return statSync(dotGit).isFile() ? pointedTo(root, ".git") : canonicalSecurityPath(dotGit);
}

/** A linked worktree and a submodule keep their history elsewhere, but that place knows of them. Null when it doesn't. */
function historyFolderOf(root: string): string | null {
  const gitFolder = gitFolderOf(root);
  if (pathWithinWorkspace(root, gitFolder)) return gitFolder;
  if (basename(dirname(gitFolder)) === "worktrees") {
    const shared = dirname(dirname(gitFolder));
    const isKnown = pointedTo(gitFolder, "gitdir") === canonicalSecurityPath(join(root, ".git"));
    return isKnown && pointedTo(gitFolder, "commondir") === shared ? shared : null;
  }
  const [, superproject] = /^(.+?)[\\/]\.git[\\/]modules[\\/]/.exec(gitFolder) ?? [];
  return superproject !== undefined && pathWithinWorkspace(superproject, root) ? gitFolder : null;
}

function pointedTo(folder: string, name: string): string {
  const file = join(folder, name);
  const stats = statSync(file);
  if (!stats.isFile() || stats.size > largestPointerBytes) throw new Error(`${file} doesn't name a folder.`);
  const target = readFileSync(file, "utf8").replace(/^gitdir: |[\r\n]+$/g, "");
  // Git follows a link before it goes up, we would go up first.
  const goesUpLater = target
    .replace(/^(?:\.\.(?:[\\/]|$))+/, "")
    .split(/[\\/]/)
    .includes("..");
  if (goesUpLater || target.includes("\ufffd")) throw new Error(`${file} names no plain path.`);
  return canonicalSecurityPath(resolve(canonicalSecurityPath(folder), target));
}
