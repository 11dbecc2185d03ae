import { homedir } from "node:os";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { hostPlatform } from "../../core/platform.ts";
import { resolveGitExecutable } from "../../core/programs/git.ts";
import {
  filtersForAll,
  findsOtherRepository,
  harmlessForAll,
  harmlessGitEnvironment,
  inspectionOptions,
  noMonitor,
  submoduleSettings,
  summarizeIndex,
  withGitSettings,
} from "../../core/programs/git-inspection.ts";
import { submoduleLeadsToOtherFiles } from "../../permissions/commands/own-history.ts";
import { isGit, onlyLooks } from "../../permissions/commands/project-programs.ts";
import { foldersOfCommand, startedCommands } from "../../permissions/commands/reached-paths.ts";
import { gitInspectionStart, isReadOnlyShellCommand } from "../../permissions/commands/read-only-commands.ts";
import { isShellInvocation } from "../../permissions/commands/shell-invocation.ts";
import { isDirectory } from "../../permissions/security/is-directory.ts";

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
  { environment, isUnasked = false }: { environment?: NodeJS.ProcessEnv; isUnasked?: boolean } = {},
): Promise<Start> {
  const args = inspectionArguments(suggestion);
  if (!args && !isUnasked) return { args: suggestion.args, env: environment };
  if (!args) return { args: suggestion.args, env: await quietGit(suggestion, cwd, environment ?? process.env) };
  const env = await harmlessGitEnvironment(cwd);
  if (!env) throw new Error(unreadableSettings);
  await refuseForeignContent(cwd, env);
  return { args, env };
}

const unreadableSettings = "Git was not run: it is missing, or the repository's settings can't be read.";

async function refuseForeignContent(folder: string, env: NodeJS.ProcessEnv): Promise<void> {
  const [isOther, index] = await Promise.all([findsOtherRepository(folder, env), summarizeIndex(folder, env)]);
  if (isOther) throw new Error("Git was not run: it would show another repository than the project's.");
  if (index.leadsOutside) throw new Error("Git was not run: the index names files outside the project.");
  if (index.submoduleFolders.some(submoduleLeadsToOtherFiles)) {
    throw new Error("Git was not run: the repository of a submodule contains links.");
  }
}

/** Also for a command that starts git by itself, as compilers do to learn the version of what they build. */
async function quietGit(
  { command }: CommandSuggestion,
  cwd: string,
  environment: NodeJS.ProcessEnv,
): Promise<NodeJS.ProcessEnv> {
  const platform = hostPlatform();
  const gits = startedCommands(command, platform).filter((one) => isGit(one, platform));
  if (gits.length === 0) return withGitSettings(environment, [noMonitor]);
  // Not their roots: git also takes a folder for a repository that has the files of one lying loose.
  const entered = foldersOfCommand(command, { folder: cwd, homePath: homedir(), platform });
  if (!entered.isAll) throw new Error("Git was not run: the command may enter more folders than can be checked.");
  const folders = entered.folders.filter(isDirectory);
  if (!gits.every(onlyLooks)) {
    const ofSubmodules = await Promise.all(folders.flatMap((one) => [submoduleSettings(one), filtersForAll(one)]));
    return withGitSettings(environment, [noMonitor, ...ofSubmodules.flat()]);
  }
  const env = await harmlessForAll(folders, environment);
  if (!env) throw new Error(unreadableSettings);
  for (const folder of folders) await refuseForeignContent(folder, env);
  return env;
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
