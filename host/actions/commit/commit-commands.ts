import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { Session } from "../../../shared/session/session.ts";
import { resolveGitExecutable } from "../../core/programs/git.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export const COMMIT_ID = "commit-create";
export const COMMIT_LABEL = "Create commit";

/**
 * The git commands of a commit, as the command rules judge them and as they run: for the workspace alone. Beside staged
 * files of others git makes a partial commit, which doesn't stage what a hook has changed.
 */
export function commitCommandSuggestions(
  _host: CorvantaBackendHost,
  { workspacePath }: Session,
  message: string,
  besideOthers = false,
): CommandSuggestion[] {
  const stage = { command: "git add -A -- .", args: ["add", "-A", "--", "."] };
  const commit = { command: `git commit -m ${JSON.stringify(message)}`, args: ["commit", "-m", message] };
  const partial = { command: `${commit.command} -- .`, args: [...commit.args, "--", "."] };
  return (besideOthers ? [stage, partial, stage] : [stage, commit]).map(({ command, args }, index) => ({
    id: `${COMMIT_ID}-${index}`,
    label: COMMIT_LABEL,
    command,
    executable: resolveGitExecutable(),
    args: ["-C", workspacePath, ...args],
    workingDirectory: workspacePath,
    reason: "Create a local Git commit.",
    permissionLevel: "approval_required",
  }));
}
