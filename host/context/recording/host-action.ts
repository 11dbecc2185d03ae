import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { withoutOwnTags } from "../../core/foreign-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { truncateToolOutputText } from "../history/truncate-output.ts";
import { canRecord } from "./history-loading.ts";
import { newItemId, type TurnId, textPart, userItem } from "./items.ts";

/** Tells the model about a command that answers none of its calls. */
export function recordHostAction(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: TurnId,
  record: ExecutionRecord,
): void {
  recordAction(host, sessionId, turnId, `host-action-${record.executionId}`, describeRun(record));
}

/** Tells the model what came of the user's work in a panel: the thread shows it, so they may speak of it. */
export function recordPanelAction(host: CorvantaBackendHost, sessionId: string, result: string): void {
  recordAction(host, sessionId, null, newItemId(), `The user did this in a panel, outside of any turn.\n${result}`);
}

function recordAction(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: TurnId,
  id: string,
  description: string,
): void {
  const { contextManager } = host;
  if (!canRecord(host, sessionId) || contextManager.hasItem(sessionId, id)) return;
  // A message between a call and its output would make the call count as aborted.
  if (contextManager.hasPendingCalls(sessionId)) return;
  // A page that was fetched could close the element, and go on in the user's name.
  const text = truncateToolOutputText(withoutOwnTags(description));
  const element = `<host_action>\n${text}\n</host_action>`;
  contextManager.append(sessionId, [{ ...userItem(turnId, "host_action", textPart(element)), id }]);
}

function describeRun({ label, command, status, exitCode, artifacts, summary, stdout, stderr }: ExecutionRecord) {
  return [
    `label: ${label}`,
    `command: ${command}`,
    `status: ${status}${exitCode === null ? "" : ` (exit ${exitCode})`}`,
    ...(artifacts.length > 0 ? [`artifacts: ${artifacts.map(({ path }) => path).join(", ")}`] : []),
    `summary: ${summary}`,
    ...(stdout.trim() ? ["stdout:", stdout] : []),
    ...(stderr.trim() ? ["stderr:", stderr] : []),
  ].join("\n");
}
