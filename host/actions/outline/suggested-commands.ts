// The safe commands that an outline offers: to look around, to verify and to recover.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { TaskMode } from "../../../shared/agent/execution-outline.ts";
import type { WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { hostPlatform } from "../../core/platform.ts";
import { resolveGitExecutable } from "../../core/programs/git.ts";
import { buildShellInvocation, createPlatformRuntime } from "../platform/platform-runtime.ts";
import { extractKeywords } from "./task-mode.ts";

/**
 * The readable command line together with the program and its separate arguments.
 */
type Invocation = Pick<CommandSuggestion, "command" | "executable" | "args">;
type Described = Pick<CommandSuggestion, "id" | "label" | "command">;

/**
 * Shared by the first look, the verification and the recovery, so a change here alters the status
 * check in all three.
 */
const STATUS = ["status", "--short", "--branch"];
const DIFF = ["diff", "--stat"];

/**
 * The fallback is the pattern used when a prompt yields no keywords, for instance because it has
 * no Latin letters or digits.
 */
const searches = {
  review: {
    id: "rg-keywords",
    label: "Locate review area",
    fallback: "TODO",
    reason: "Find the code paths most likely related to the requested review.",
  },
  debug: {
    id: "rg-error",
    label: "Trace failing area",
    fallback: "error|fail",
    reason: "Search for the feature, error string, or failing module referenced in the prompt.",
  },
};

/**
 * Judges by the sampled files alone, so a lock file outside the sample goes unnoticed.
 */
export function detectPackageManager({ sampleFiles }: WorkspaceContext): "bun" | "npm" | "unknown" {
  // Bun is tested first because its projects also have a package.json, which would otherwise make
  // them npm projects. Both bun.lock and bun.lockb count.
  if (sampleFiles.some(({ path }) => /bun\.lockb?$/i.test(path))) return "bun";
  return sampleFiles.some(({ path }) => /package(-lock)?\.json$/i.test(path)) ? "npm" : "unknown";
}

/**
 * The list runs from looking to building: status, diff, search, build. Each step has its own
 * condition, so the list can be empty.
 */
export function buildSuggestedCommands(
  mode: TaskMode,
  context: WorkspaceContext,
  prompt: string,
  platform: string = hostPlatform(),
): CommandSuggestion[] {
  const commands: CommandSuggestion[] = [];
  if (context.git.available) {
    const reason = "Confirm the current branch and whether the working tree is already dirty.";
    commands.push(safe("git-status", "Check repo status", git(STATUS), reason));
  }
  if (context.git.changedFiles.length > 0) {
    const reason = "See whether the task should build on existing uncommitted changes.";
    commands.push(safe("git-diff", "Inspect current diff", git(DIFF), reason));
  }
  // Only these two modes have an entry in searches; the condition also narrows the mode so that
  // the lookup type-checks.
  if (mode === "review" || mode === "debug") {
    const { id, label, fallback, reason } = searches[mode];
    // A word such as "--pre" would be an option to ripgrep.
    const pattern = extractKeywords(prompt).slice(0, 2).join("|").replace(/^-/, "\\-") || fallback;
    // "Fix the login error" gives the keywords fix, login and error, of which two form the pattern
    // "fix|login". Keywords consist of lowercase letters, digits, underscores and hyphens, so they
    // need no further regex escaping. In args the pattern is an element of its own, without the
    // quotes seen in the command text.
    commands.push(safe(id, label, { command: `rg "${pattern}" .`, executable: "rg", args: [pattern, "."] }, reason));
  }
  const reason = "Validate the project after editing or when reviewing likely breakage.";
  return [...commands, ...build("", "Build workspace", reason, context, platform)];
}

/**
 * Returns at least one command. The build comes first, as it is the check that can prove
 * something; the git commands after it just list changes.
 */
export function buildVerificationCommands(
  context: WorkspaceContext,
  platform: string = hostPlatform(),
): CommandSuggestion[] {
  const buildReason = "Run a quick verification build after the last command.";
  const commands = build("verify-", "Run build verification", buildReason, context, platform);
  if (context.git.available) {
    const diffReason = "Confirm exactly what changed before continuing or committing.";
    const statusReason = "Check branch state and remaining uncommitted changes.";
    commands.push(
      safe("verify-git-diff", "Verify diff summary", git(DIFF), diffReason),
      safe("verify-git-status", "Verify repository status", git(STATUS), statusReason),
    );
  }
  if (commands.length > 0) return commands;

  const command = 'echo "Review workspace context in the desktop shell"';
  // On Windows echo is built into the shell and is no program of its own, so the line goes through
  // the platform's shell.
  const invocation = { command, ...buildShellInvocation(platform, command) };
  const reason = "No standard verification command was detected for this workspace.";
  return [safe("verify-workspace-scan", "Review workspace snapshot", invocation, reason)];
}

/**
 * Unlike the verification list this one may be empty, namely without git and without a build to
 * retry.
 */
export function buildRecoveryCommands(
  context: WorkspaceContext,
  platform: string = hostPlatform(),
): CommandSuggestion[] {
  const buildReason = "Retry a basic build to narrow the failing area.";
  const builds = build("recover-", "Retry workspace build", buildReason, context, platform);
  if (!context.git.available) return builds;
  const reason = "Review workspace state before retrying a failed loop step.";
  // The repository state comes before the build, so it is looked at before anything is retried.
  return [safe("recover-git-status", "Inspect repository after failure", git(STATUS), reason), ...builds];
}

/**
 * Ids from buildVerificationCommands match by prefix. The label test also accepts commands from
 * elsewhere that call themselves a verification.
 */
export const isVerificationCommand = ({ id, label }: Described): boolean =>
  id.startsWith("verify-") || /verification/i.test(label);

/** The suggested checks that list what has changed. They succeed whatever the state of the work, so they verify nothing. */
export const onlyListsChanges = (commandId: string): boolean => /^verify-(git-|workspace-scan)/.test(commandId);

/** True for a real build or type check, which proves more than a look at the repository. */
export const isBuildVerificationSuggestion = ({ command }: Described): boolean =>
  /\b(?:(?:npm|bun|pnpm|yarn)(?:\.cmd)?\s+(?:run\s+)?(?:build|typecheck)|tsc)\b/i.test(command);

/**
 * The suggestions of this module all pass through here and so carry the permission level "safe". A
 * command that needs approval must not be built with it.
 */
function safe(id: string, label: string, invocation: Invocation, reason: string): CommandSuggestion {
  return { id, label, ...invocation, reason, permissionLevel: "safe" };
}

/**
 * The text says plain "git" while the executable is the resolved one. The arguments are copied so
 * that a change to one suggestion cannot reach the shared STATUS and DIFF lists.
 */
function git(args: string[]): Invocation {
  return { command: `git ${args.join(" ")}`, executable: resolveGitExecutable(), args: [...args] };
}

/** The build of the workspace's package manager; none without one, or where the package has no such script. */
function build(idPrefix: string, label: string, reason: string, context: WorkspaceContext, platform: string) {
  const { npmExecutable } = createPlatformRuntime(platform);
  const manager = detectPackageManager(context);
  // Only an explicit false rules the build out; when it is not known whether a build script
  // exists, the build is still offered.
  if (manager === "unknown" || context.hasBuildScript === false) return [];
  const executable = manager === "npm" ? npmExecutable : manager;
  const invocation = { command: `${manager} run build`, executable, args: ["run", "build"] };
  // The prefix keeps the ids of the three lists apart: with "verify-" and npm the id is
  // "verify-npm-build", with an empty prefix "npm-build".
  return [safe(`${idPrefix}${manager}-build`, label, invocation, reason)];
}
