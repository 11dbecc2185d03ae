import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { truncateToolOutputText } from "../history/truncate-output.ts";
import { canRecord } from "./history-loading.ts";
import { type TurnId, textPart, userItem } from "./items.ts";

/** Tells the model about a command that answers none of its calls. */
export function recordHostAction(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: TurnId,
  record: ExecutionRecord,
): void {
  const { contextManager } = host;
  const id = `host-action-${record.executionId}`;
  if (!canRecord(host, sessionId) || contextManager.hasItem(sessionId, id)) return;
  // A message between a call and its output would make the call count as aborted.
  if (contextManager.hasPendingCalls(sessionId)) return;
  const text = truncateToolOutputText(describeRun(record));
  contextManager.append(sessionId, [{ ...userItem(turnId, "host_action", textPart(text)), id }]);
}

function describeRun({ label, command, status, exitCode, artifacts, summary, stdout, stderr }: ExecutionRecord) {
  return [
    "<host_action>",
    `label: ${label}`,
    `command: ${command}`,
    `status: ${status}${exitCode === null ? "" : ` (exit ${exitCode})`}`,
    ...(artifacts.length > 0 ? [`artifacts: ${artifacts.map(({ path }) => path).join(", ")}`] : []),
    `summary: ${summary}`,
    ...(stdout.trim() ? ["stdout:", stdout] : []),
    ...(stderr.trim() ? ["stderr:", stderr] : []),
    "</host_action>",
  ].join("\n");
}
