import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { canonicalSecurityPath, pathWithinWorkspace } from "../security/canonical-path.ts";

/**
 * False for a project whose ".git" leads to the history of another, which git would print. A linked worktree and a
 * submodule keep theirs elsewhere too, but that place knows of them. Throws for a repository that can't be read.
 */
export function keepsOwnHistory(root: string): boolean {
  const dotGit = join(root, ".git");
  const pointedTo = (from: string, file: string) =>
    canonicalSecurityPath(resolve(from, readFileSync(file, "utf8").replace(/^gitdir: |[\r\n]+$/g, "")));
  const gitFolder = statSync(dotGit).isFile() ? pointedTo(root, dotGit) : canonicalSecurityPath(dotGit);

  if (pathWithinWorkspace(root, gitFolder)) {
    const holdsLink = (folder: string) =>
      readdirSync(folder, { withFileTypes: true }).some((entry) => entry.isSymbolicLink() && entry.name !== "hooks");
    const borrows = ["commondir", "objects/info/alternates"].some((name) => existsSync(join(gitFolder, name)));
    return !borrows && !holdsLink(gitFolder) && !holdsLink(join(gitFolder, "objects"));
  }
  if (basename(dirname(gitFolder)) === "worktrees") {
    return pointedTo(gitFolder, join(gitFolder, "gitdir")) === canonicalSecurityPath(dotGit);
  }
  const [, superproject] = /^(.+?)[\\/]\.git[\\/]modules[\\/]/.exec(gitFolder) ?? [];
  return superproject !== undefined && pathWithinWorkspace(superproject, root);
}
