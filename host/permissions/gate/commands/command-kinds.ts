// Tells the commands that the rules judge from the host's own actions, which have policies of their own.
import { type CommandSuggestion, HOST_NATIVE_EXECUTABLE } from "../../../../shared/agent/command-suggestion.ts";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { isNonBlank, isText } from "../../../../shared/rules.ts";
import { isSamePlain } from "../../../../shared/same-plain.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { words } from "../../../../shared/text/words.ts";
import { isDependencyInstall } from "../../../actions/dependencies/install-suggestions.ts";
import { type FileHandlingPlan, filesOfPlan } from "../../../actions/generated-content.ts";
import { temporaryPythonScriptPathFromSuggestion } from "../../../actions/local/python-scripts.ts";
import { buildSideEffectPlanFromPendingIntent } from "../../../agent/plans/pending-intent.ts";
import { resolveRunCommandOperation } from "../../../agent/policy/run-command-operation.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { commandIdentity } from "../../commands/command-fingerprint.ts";
import { openApproval } from "../permission-owner.ts";

/**
 * Compared with the first argument exactly as written. A name missing from this set makes a
 * suggestion with the host's executable a terminal command, which the command rules then judge.
 */
const hostActions = new Set(
  words(`
    filesystem-action filesystem-action-batch
    read-file read-web search-web inspect-image paper-resource-download
  `),
);

/** True for a command text that the model wrote itself, whatever the suggestion claims to be. */
export function isRawProviderCommand(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
): boolean {
  // The id prefix decides before anything else is looked at, so even a suggestion that names the
  // host's own executable counts as raw when its id starts this way.
  if (suggestion.id.startsWith("tool-run-command-")) return true;
  // Its approval carries the call that missed the package.
  if (isDependencyInstall(suggestion)) return false;
  const approval = openApproval(host, session.id);
  if (!approval || !refersToSuggestion(approval, suggestion)) return false;
  // One approved call that runs command text is enough, even if the same approval holds other
  // calls.
  return approvedToolCalls(approval).some((call) => resolveRunCommandOperation(call) === "command");
}

/** The session's pending write, when this suggestion is the one that carries it out. */
export function pendingNativeFilesystemPlan(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
): FileHandlingPlan | null {
  // Has to come first: otherwise text from the model could pass for the write that the session has
  // pending, and so escape the command rules.
  if (isRawProviderCommand(host, session, suggestion)) return null;
  const plan = buildSideEffectPlanFromPendingIntent(session.pendingIntent);
  const files = filesOfPlan(plan);
  // The length test is needed because `every` holds for an empty list. A single incomplete file
  // turns down the whole plan.
  if (files.length === 0 || !files.every(isCompleteFile)) return null;
  const { executable, args } = suggestion;
  const isBatchWrite =
    executable === HOST_NATIVE_EXECUTABLE && (args.length === 0 || args[0] === "filesystem-action-batch");
  return isBatchWrite || isSameCommand(session.pendingIntent?.commandSuggestion, suggestion, session) ? plan : null;
}

/**
 * The order matters. With a complete write pending, the host executable without arguments is that
 * write and gives false; with none pending, the lookup of "" in `hostActions` fails and the same
 * suggestion is a terminal command.
 */
export function isTerminalCommand(host: CorvantaBackendHost, session: Session, suggestion: CommandSuggestion): boolean {
  if (isRawProviderCommand(host, session, suggestion)) return true;
  if (pendingNativeFilesystemPlan(host, session, suggestion)) return false;
  if (suggestion.executable === HOST_NATIVE_EXECUTABLE) return !hostActions.has(suggestion.args[0] ?? "");
  // Matches `python`, `python3`, `python3.11`, `py` and `Python.exe`, but not `python2` or
  // `pythonw`.
  const runsPython = /^(?:python(?:3(?:\.\d+)?)?|py)(?:\.exe)?$/i.test(displayNameForPath(suggestion.executable));
  return !(runsPython && temporaryPythonScriptPathFromSuggestion(suggestion));
}

/**
 * The id and the identity must both agree, so a reused id with another command fails. A missing
 * candidate fails at the id, before its identity is computed.
 */
export function isSameCommand(
  candidate: CommandSuggestion | null | undefined,
  suggestion: CommandSuggestion,
  { workspacePath }: Session,
): boolean {
  return (
    candidate?.id === suggestion.id &&
    isSamePlain(commandIdentity(candidate, workspacePath), commandIdentity(suggestion, workspacePath))
  );
}

export function refersToSuggestion(
  { commandId, directSuggestion }: ApprovalRequest,
  { id }: CommandSuggestion,
): boolean {
  return commandId === id || directSuggestion?.id === id;
}

/**
 * Without a list of approved ids every previous call counts; an empty list approves none. For
 * calls a and b, no list gives both, ["b"] gives b and [] gives nothing.
 */
export function approvedToolCalls({ providerContinuation }: ApprovalRequest): ToolCallUse[] {
  const { previousToolCalls = [], approvedToolCallIds } = providerContinuation ?? {};
  const approved = approvedToolCallIds && new Set(approvedToolCallIds);
  return previousToolCalls.filter(({ id }) => approved?.has(id) ?? true);
}

function isCompleteFile({ destinationDirectory, filename, content }: GeneratedFile): boolean {
  return isNonBlank(destinationDirectory) && isNonBlank(filename) && isText(content);
}
