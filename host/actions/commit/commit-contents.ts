import { existsSync } from "node:fs";
import { join, relative, resolve } from "node:path";
import type { CommitContents } from "../../../shared/approvals/commit-contents.ts";
import { canonicalPath } from "../../core/path-identity.ts";
import { repositoryRootOf, runGit } from "../../core/programs/git.ts";
import { harmlessGitEnvironment, inspectionOptions } from "../../core/programs/git-inspection.ts";
import { isSecretPath } from "../../core/storage/secret-files.ts";
import { askGit } from "./ask-git.ts";
import { projectCommitPrograms } from "./commit-programs.ts";

const MOST_NAMED_FILES = 20;

/** Each is a file or folder of git's that exists while the work lasts. */
const wholeCommits = {
  MERGE_HEAD: "merge",
  CHERRY_PICK_HEAD: "cherry-pick",
  REVERT_HEAD: "revert",
  "rebase-merge": "rebase",
  "rebase-apply": "rebase",
};

/** Why the workspace can't be committed alone now; null when it can. */
export async function commitObstacle(folder: string): Promise<string | null> {
  const names = Object.keys(wholeCommits);
  const paths = await askGit(folder, ["rev-parse", ...names.flatMap((name) => ["--git-path", name])]);
  const found = paths.split("\n").findIndex((path) => path !== "" && existsSync(resolve(folder, path)));
  const work = Object.values(wholeCommits)[found];
  return work
    ? `A ${work} is in progress, and git records it only as a whole. Finish or abort it with git, then commit.`
    : null;
}

/** Whether files outside the workspace are staged, which its commit must leave alone. */
export async function hasOthersStaged(folder: string): Promise<boolean> {
  const env = await harmlessGitEnvironment(folder);
  const outside = ["diff", "--cached", "--quiet", "--", ":(top)", ":(exclude)."];
  return !env || (await runGit(folder, outside, { env })).exitCode !== 0;
}

/** Looks at the workspace without starting any of its programs. */
export async function readCommitContents(folder: string): Promise<CommitContents> {
  const env = await harmlessGitEnvironment(folder);
  if (!env) throw new Error("The settings of the repository can't be read.");
  const listing = ["--porcelain", "-z", "--no-renames", "--untracked-files=all", "--", "."];
  const changes = await askGit(folder, ["status", ...inspectionOptions.status, ...listing], env);
  const root = repositoryRootOf(folder) ?? folder;
  const workspace = canonicalPath(folder);
  const entries = changes.split("\0").filter((entry) => entry !== "");
  const paths = entries.map((entry) => relative(workspace, join(root, entry.slice(3))));
  const bySecrecy = Map.groupBy(paths, isSecretPath);
  // Where not all are named, the secrets among them are.
  const files = [true, false]
    .flatMap((isSecret) => bySecrecy.get(isSecret) ?? [])
    .slice(0, MOST_NAMED_FILES)
    // A line break in a name would look like another file.
    .map((path) => (/\p{Cc}/u.test(path) ? JSON.stringify(path) : path));
  return { fileCount: paths.length, files, programs: await projectCommitPrograms(folder) };
}
