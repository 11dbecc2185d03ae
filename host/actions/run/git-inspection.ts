import { homedir } from "node:os";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { words } from "../../../shared/text/words.ts";
import { hostPlatform } from "../../core/platform.ts";
import { repositoryRootOf, resolveGitExecutable } from "../../core/programs/git.ts";
import {
  diffOptionsVariable,
  filtersForAll,
  findsOtherRepository,
  harmlessForAll,
  harmlessGitEnvironment,
  inspectionOptions,
  noMonitor,
  noRefresh,
  plainDiffsForAll,
  submoduleSettings,
  summarizeIndex,
} from "../../core/programs/git-inspection.ts";
import { withGitSettings } from "../../core/programs/git-settings.ts";
import { placesOfGit } from "../../permissions/commands/git-places.ts";
import { actionIndex, isGit } from "../../permissions/commands/git-words.ts";
import { submoduleLeadsToOtherFiles } from "../../permissions/commands/own-history.ts";
import { onlyLooks } from "../../permissions/commands/project-programs.ts";
import { gitInspectionStart, isReadOnlyShellCommand } from "../../permissions/commands/read-only-commands.ts";
import { submoduleFoldersOf } from "../../permissions/commands/repository-files.ts";
import { isShellInvocation } from "../../permissions/commands/shell-invocation.ts";
import { executableName, isInstalledProgram } from "../../permissions/commands/syntax/executable-name.ts";
import { startedCommands, writtenCommands } from "../../permissions/commands/syntax/started-commands.ts";
import { isDirectory } from "../../permissions/security/is-directory.ts";
import { quotesGuardedFile } from "./private-messages.ts";

interface HowStarted {
  environment?: NodeJS.ProcessEnv;
  /** A rule, a grant or full access has let it through, without a card. */
  isUnasked?: boolean;
  isFullAccess?: boolean;
}

interface Start {
  args: string[];
  env: NodeJS.ProcessEnv | undefined;
}

/**
 * How a command is started. `git status` and `git diff` run unasked because they only read, which holds only while the
 * repository has no say in them. So it is with every git of a command that a rule has let through. Throws for a
 * repository that can't be looked at safely.
 */
export async function withHarmlessGit(
  suggestion: CommandSuggestion,
  cwd: string,
  { environment, isUnasked = false, isFullAccess = false }: HowStarted = {},
): Promise<Start> {
  const args = inspectionArguments(suggestion);
  if (!args && !isUnasked) return { args: suggestion.args, env: environment };
  if (!args) return { args: suggestion.args, env: await quietGit(suggestion, cwd, environment, isFullAccess) };
  const env = await harmlessGitEnvironment(cwd);
  if (!env) throw new Error(unreadableSettings);
  await refuseGuardedTexts([cwd]);
  await refuseForeignContent(cwd, env);
  return { args, env };
}

const unreadableSettings = "Git was not run: it is missing, or the repository's settings can't be read.";

async function refuseGuardedTexts(folders: readonly string[]): Promise<void> {
  if ((await Promise.all(folders.map(quotesGuardedFile))).includes(true)) {
    throw new Error("Git was not run: the repository makes it read a private file, such as a key.");
  }
}

async function refuseForeignContent(folder: string, env: NodeJS.ProcessEnv): Promise<void> {
  const [isOther, index] = await Promise.all([findsOtherRepository(folder, env), summarizeIndex(folder, env)]);
  if (isOther) throw new Error("Git was not run: it would show another repository than the project's.");
  if (index.leadsOutside) throw new Error("Git was not run: the index names files outside the project.");
  if (index.submoduleFolders.some(submoduleLeadsToOtherFiles)) {
    throw new Error("Git was not run: the repository of a submodule contains links.");
  }
}

/** Programs that run code of the project, unless they only tell something or are given a script of the command's own. */
const interpreters = new Set(
  words("make just rake gradle npm npx pnpm yarn bun deno node python python3 ruby sh bash zsh"),
);
const tellsOrCarries =
  /^(?:|-|-[vVhp]|-[a-z]*[ce]|--version|--help|help|list|ls|config|why|outdated|info|view|root|prefix|bin)$/;

/** Git only prints what it has read there. */
const readsSettings = /^(?:config|rev-parse --git-path) /;
/** The only looks that start hooks. */
const startsHooks = /^(?:diff|describe|branch|tag|reflog)(?: |$)/;

const patchOptions = / (?:--binary|-U\d+)(?= |$)/g;
/**
 * Compilers, too, start git to learn the version of what they build, and scripts of the project commit. A filter that
 * was off for those would let secrets into a commit, which git would call a success.
 */
async function quietGit(
  { command }: CommandSuggestion,
  cwd: string,
  environment: NodeJS.ProcessEnv = process.env,
  isFullAccess = false,
): Promise<NodeJS.ProcessEnv> {
  const platform = hostPlatform();
  const commands = startedCommands(command, platform);
  const gits = commands.filter((one) => isGit(one, platform));
  const runsProjectCode =
    commands.some(
      ([name = "", first = ""]) => interpreters.has(executableName(name, platform)) && !tellsOrCarries.test(first),
    ) ||
    writtenCommands(command, platform).some(
      ([name = ""]) => !/^\w+=/.test(name) && !isInstalledProgram(name, platform),
    );
  if (gits.length === 0 || runsProjectCode) return withGitSettings(environment, [noMonitor]);
  const places = placesOfGit(command, { folder: cwd, homePath: homedir(), platform });
  // Not their roots: git also takes a folder for a repository that has the files of one lying loose.
  const folders = places.folders.filter(isDirectory);
  if (!places.isAll) throw new Error("Git was not run: the command may enter more folders than can be checked.");
  await refuseGuardedTexts([...folders, ...places.found]);
  // With full access, a command may also go where its text doesn't tell.
  const isTold = !isFullAccess || (places.isTold && !/[$`]/.test(command));
  const told = gits.map((git) => git.slice(actionIndex(git)).join(" "));
  const diffOptions = told.flatMap((text) => (text.startsWith("diff ") && text.match(patchOptions)) || []);
  const withDiffOptions = { ...environment, [diffOptionsVariable]: diffOptions.join("") };
  if (!gits.every(onlyLooks)) {
    const entered = [...folders, ...places.found];
    const settings = await Promise.all([
      ...entered.map(submoduleSettings),
      plainDiffsForAll(entered),
      isTold ? filtersForAll(entered, entered.flatMap(knownSubmodules)) : [],
    ]);
    return { ...withGitSettings(withDiffOptions, [noMonitor, ...settings.flat()]), ...noRefresh };
  }
  const env = await harmlessForAll(folders, withDiffOptions, {
    others: places.found,
    isTold,
    tellsHooks: told.some((text) => readsSettings.test(text)) && !told.some((text) => startsHooks.test(text)),
  });
  if (!env) throw new Error(unreadableSettings);
  for (const folder of folders) await refuseForeignContent(folder, env);
  return told.every((text) => readsSettings.test(text)) ? environment : env;
}

function knownSubmodules(folder: string): string[] {
  try {
    return submoduleFoldersOf(repositoryRootOf(folder) ?? folder);
  } catch {
    // Git will say what is wrong with their list.
    return [];
  }
}

function inspectionArguments(suggestion: CommandSuggestion): string[] | null {
  const { executable, args, command } = suggestion;
  const [, action] = gitInspectionStart.exec(command) ?? [];
  if (action !== "status" && action !== "diff") return null;
  const options = inspectionOptions[action];
  if (executable === resolveGitExecutable()) return args.toSpliced(1, 0, ...options);
  const platform = hostPlatform();
  if (!isShellInvocation(suggestion, platform) || !isReadOnlyShellCommand(platform, command)) return null;
  return args.with(-1, command.replace(gitInspectionStart, ["git", action, ...options].join(" ")));
}
