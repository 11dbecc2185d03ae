import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { hostPlatform } from "../../core/platform.ts";
import { resolveGitExecutable } from "../../core/programs/git.ts";
import {
  findsOtherRepository,
  harmlessGitEnvironment,
  inspectionOptions,
  summarizeIndex,
} from "../../core/programs/git-inspection.ts";
import { submoduleLeadsToOtherFiles } from "../../permissions/commands/own-history.ts";
import { gitInspectionStart, isReadOnlyShellCommand } from "../../permissions/commands/read-only-commands.ts";
import { isShellInvocation } from "../../permissions/commands/shell-invocation.ts";

interface Start {
  args: string[];
  env: NodeJS.ProcessEnv | undefined;
}

/**
 * How a command is started. `git status` and `git diff` run unasked because they only read, which holds only while the
 * repository has no say in them. Throws for a repository that can't be looked at safely.
 */
export async function withHarmlessGit(
  suggestion: CommandSuggestion,
  cwd: string,
  environment?: NodeJS.ProcessEnv,
): Promise<Start> {
  const args = inspectionArguments(suggestion);
  if (!args) return { args: suggestion.args, env: environment };
  const env = await harmlessGitEnvironment(cwd);
  if (!env) throw new Error("Git was not run: it is missing, or the repository's settings can't be read.");
  const [isOther, index] = await Promise.all([findsOtherRepository(cwd, env), summarizeIndex(cwd, env)]);
  if (isOther) throw new Error("Git was not run: it would show another repository than the project's.");
  if (index.leadsOutside) throw new Error("Git was not run: the index names files outside the project.");
  if (index.submoduleFolders.some(submoduleLeadsToOtherFiles)) {
    throw new Error("Git was not run: the repository of a submodule contains links.");
  }
  return { args, env };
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
