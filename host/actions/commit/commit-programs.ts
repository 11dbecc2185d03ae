// Git starts programs for a commit: hooks, filters and whatever signs it. People rely on them, but those that a project
// brings along are foreign code, so the user is told of each.
import { createHash } from "node:crypto";
import { accessSync, constants, readdirSync, readFileSync } from "node:fs";
import { devNull } from "node:os";
import { dirname, join, relative, resolve } from "node:path";
import type { CommitProgram } from "../../../shared/approvals/commit-contents.ts";
import { canonicalPath, isInside, statsOf } from "../../core/path-identity.ts";
import { gitEnvironment, repositoryRootOf } from "../../core/programs/git.ts";
import { filtersForAll, noMonitor, submoduleSettings } from "../../core/programs/git-inspection.ts";
import { type GitSetting, readGitSettings, withGitSettings } from "../../core/programs/git-settings.ts";
import { isOfLfs } from "../../permissions/commands/project-programs.ts";
import { askGit } from "./ask-git.ts";

const hooksOfCommit = new Set([
  "pre-commit",
  "prepare-commit-msg",
  "commit-msg",
  "post-commit",
  "post-index-change",
  "reference-transaction",
]);
const filterSetting = /^filter\..*\.(?:clean|smudge|process)$/is;
const signingSetting = /^gpg\.(?:.*\.)?(?:program|defaultkeycommand)$/is;

/** A partial clone lacks some of the history, and git fetches that as soon as a commit needs it. */
const partialClone = /^(?:extensions\.partialclone|remote\..*\.(?:promisor|partialclonefilter))$/is;
const fetchingSetting =
  /^(?:core\.(?:sshcommand|gitproxy|askpass|alternaterefscommand)|credential\.(?:.*\.)?helper|remote\..*\.(?:uploadpack|vcs))$/is;

const MAX_READ_BYTES = 1024 * 1024;

const isForeignFilter = ({ name, value, isProjects }: GitSetting) =>
  isProjects && value !== "" && filterSetting.test(name) && !isOfLfs(`${name.split(".").at(-1)} = ${value}`);

/** The project's own programs for that. */
const fetchingPrograms = (settings: readonly GitSetting[]) =>
  settings.some(({ name }) => partialClone.test(name))
    ? settings.filter(({ name, value, isProjects }) => isProjects && value !== "" && fetchingSetting.test(name))
    : [];

/** The programs that the project itself adds to a commit. */
export async function projectCommitPrograms(folder: string): Promise<CommitProgram[]> {
  const root = repositoryRootOf(folder) ?? canonicalPath(folder);
  const settings = await settingsOf(folder);
  // Git takes any other number for a yes.
  const signs = !/^(?:|false|no|off|0)$/i.test(settings.findLast(({ name }) => name === "commit.gpgsign")?.value ?? "");
  const named = settings.filter(
    (one) => isForeignFilter(one) || (signs && one.isProjects && one.value !== "" && signingSetting.test(one.name)),
  );
  return [
    ...(await projectHooks(folder, root, settings)),
    ...[...named, ...fetchingPrograms(settings)].map(({ name, value }) => ({
      name: `${name} = ${value}`,
      stamp: stampOf(value, root),
    })),
  ];
}

/** How git is started for a commit, with the programs of the project or without them. */
export async function commitEnvironment(folder: string, withoutPrograms: boolean): Promise<NodeJS.ProcessEnv> {
  // These start at every look at the folder, and nothing of the commit depends on them.
  const neverRun = [
    noMonitor,
    ["gc.auto", "0"],
    ["maintenance.auto", "false"],
    // An address of this kind is a command.
    ["protocol.ext.allow", "never"],
    ...(await submoduleSettings(folder)),
    ...(await filtersForAll([folder])),
  ];
  if (!withoutPrograms) return withGitSettings(gitEnvironment(), neverRun);
  const settings = await settingsOf(folder);
  const env = withGitSettings(gitEnvironment(), [
    ...neverRun,
    ["core.hooksPath", devNull],
    ["commit.gpgSign", "false"],
    // One that is required stays so: git then refuses its files, which it would else store as they are, such as secrets.
    ...settings.filter(isForeignFilter).map(({ name }) => [name, ""]),
  ]);
  // Of some of these settings git takes the first, so they can't be outranked: nothing is fetched at all.
  return fetchingPrograms(settings).length > 0 ? { ...env, GIT_ALLOW_PROTOCOL: "" } : env;
}

async function settingsOf(folder: string): Promise<GitSetting[]> {
  const settings = await readGitSettings(folder);
  if (!settings) throw new Error("The settings of the repository can't be read.");
  return settings;
}

/** The user's own hooks for all repositories lie outside, and no project has put them there. */
async function projectHooks(folder: string, root: string, settings: readonly GitSetting[]): Promise<CommitProgram[]> {
  const places = await askGit(folder, ["rev-parse", "--git-path", "hooks", "--git-common-dir"]);
  const [hooks = "", common = ""] = places.split("\n").map((path) => canonicalPath(resolve(folder, path)));
  const isNamedByProject = settings.findLast(({ name }) => name === "core.hookspath")?.isProjects;
  if (!isNamedByProject && !isInside(hooks, root) && !isInside(hooks, common)) return [];
  return runnableFilesIn(hooks)
    .filter((name) => hooksOfCommit.has(name.replace(/\.exe$/i, "")) && !isOfLfs(contentOf(join(hooks, name))))
    .map((name) => {
      const path = join(hooks, name);
      // A common tool for hooks starts the file of the same name in the folder above.
      const text = contentOf(path) + contentOf(join(dirname(hooks), name));
      return { name: isInside(path, root) ? relative(root, path) : path, stamp: stampOf(text, root) };
    });
}

function runnableFilesIn(folder: string): string[] {
  const isRunnable = (name: string) => {
    try {
      accessSync(join(folder, name), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  };
  try {
    return readdirSync(folder).filter(isRunnable);
  } catch {
    // Many repositories have no such folder.
    return [];
  }
}

/** Of the text and of the project's files that it names, such as the script that a hook or a filter starts. */
function stampOf(text: string, root: string): string {
  const named = [...new Set(text.match(/[\w./+@-]+/g)?.slice(0, 1_000))].map((path) => resolve(root, path));
  const hash = createHash("sha256").update(text);
  for (const path of named) if (isInside(path, root)) hash.update(`\0${contentOf(path)}`);
  return hash.digest("hex");
}

/** Empty for whatever is no file, as most words of a script are. */
export function contentOf(path: string): string {
  const stats = statsOf(path);
  if (!stats?.isFile()) return "";
  return stats.size > MAX_READ_BYTES ? `${stats.size} ${stats.mtimeMs}` : readFileSync(path, "latin1");
}
