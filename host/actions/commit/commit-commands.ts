import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { Session } from "../../../shared/session/session.ts";
import { resolveGitExecutable } from "../../core/programs/git.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export const COMMIT_ID = "commit-create";
export const COMMIT_LABEL = "Create commit";

/** The two git commands of a commit, as the command rules judge them and as they run: for the workspace alone. */
export function commitCommandSuggestions(
  _host: CorvantaBackendHost,
  { workspacePath }: Session,
  message: string,
): CommandSuggestion[] {
  return [
    { command: "git add -A -- .", args: ["add", "-A", "--", "."] },
    { command: `git commit -m ${JSON.stringify(message)} -- .`, args: ["commit", "-m", message, "--", "."] },
  ].map(({ command, args }, index) => ({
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
