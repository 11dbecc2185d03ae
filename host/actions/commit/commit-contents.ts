import { hash } from "node:crypto";
import { existsSync } from "node:fs";
import { join, relative, resolve } from "node:path";
import type { CommitContents, CommitProgram } from "../../../shared/approvals/commit-contents.ts";
import { canonicalPath, statsOf } from "../../core/path-identity.ts";
import { repositoryRootOf, runGit } from "../../core/programs/git.ts";
import { harmlessGitEnvironment, inspectionOptions } from "../../core/programs/git-inspection.ts";
import { isSecretPath } from "../../core/storage/secret-files.ts";
import { mapInSlices } from "../../core/time-slices.ts";
import { askGit } from "./ask-git.ts";
import { contentOf, projectCommitPrograms } from "./commit-programs.ts";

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

/**
 * Looks at the workspace without starting any of its programs. Beside contents that the user was shown earlier, it names
 * what has changed since.
 */
export async function readCommitContents(folder: string, shown?: CommitContents): Promise<CommitContents> {
  const env = await harmlessGitEnvironment(folder);
  if (!env) throw new Error("The settings of the repository can't be read.");
  const listing = ["--porcelain", "-z", "--no-renames", "--untracked-files=all", "--", "."];
  const changes = await askGit(folder, ["status", ...inspectionOptions.status, ...listing], env);
  const root = repositoryRootOf(folder) ?? folder;
  const workspace = canonicalPath(folder);
  const entries = changes.split("\0").filter((entry) => entry !== "");
  const paths = entries.map((entry) => relative(workspace, join(root, entry.slice(3))));
  const stamps = await mapInSlices(paths, (path) => fileStamp(workspace, path));
  const branch = await checkedOut(folder);
  const programs = await projectCommitPrograms(folder);
  const contents = { branch, fileCount: paths.length, files: mostTelling(paths), stamps, programs };
  if (!shown) return contents;

  const names = new Set(paths.map(printable));
  const seen = new Set(shown.stamps);
  const changed = [
    ...(branch === (shown.branch ?? branch) ? [] : [`${shown.branch} → ${branch}`]),
    ...mostTelling(paths.filter((_, index) => !seen.has(stamps[index]!))),
    ...shown.files.filter((name) => !names.has(name)),
    ...(shown.withoutPrograms ? [] : changedPrograms(shown.programs, programs)),
  ];
  return { ...contents, changed };
}

/** The branch, also one without a commit, or else the commit itself. */
async function checkedOut(folder: string): Promise<string> {
  const { exitCode, stdout } = await runGit(folder, ["symbolic-ref", "--quiet", "--short", "HEAD"]);
  return (exitCode === 0 ? stdout : await askGit(folder, ["rev-parse", "--short", "HEAD"])).trim();
}

/** Where not all are named, the secrets among them are. */
function mostTelling(paths: readonly string[]): string[] {
  const bySecrecy = Map.groupBy(paths, isSecretPath);
  const ordered = [true, false].flatMap((isSecret) => bySecrecy.get(isSecret) ?? []);
  return ordered.slice(0, MOST_NAMED_FILES).map(printable);
}

/** A line break in a name would look like another file. */
const printable = (path: string) => (/\p{Cc}/u.test(path) ? JSON.stringify(path) : path);

function fileStamp(workspace: string, path: string): string {
  const file = join(workspace, path);
  return hash("sha256", `${path}\0${statsOf(file)?.mode}\0${contentOf(file)}`, "base64").slice(0, 8);
}

function changedPrograms(shown: readonly CommitProgram[], found: readonly CommitProgram[]): string[] {
  const isIn = (programs: readonly CommitProgram[], { name, stamp }: CommitProgram) =>
    programs.some((one) => one.name === name && one.stamp === stamp);
  const changed = [...shown, ...found].filter((program) => !(isIn(shown, program) && isIn(found, program)));
  return [...new Set(changed.map(({ name }) => name))];
}
