import type { ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { TaskResultSummary } from "../../../shared/agent/task-result-summary.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { moment, sessionId, turnMessageId } from "../session-records.fixture.ts";
import { messageTimeLabel } from "../time-labels.ts";
import type { TurnRecords } from "./types.ts";

export const run = (changes: Partial<ExecutionRecord> = {}): ExecutionRecord => ({
  executionId: "run-1",
  commandId: "command-1",
  turnMessageId,
  label: "Run npm test",
  command: "npm test",
  status: "completed",
  summary: "Tests passed.",
  stdout: "",
  stderr: "",
  exitCode: 0,
  startedAt: moment(3),
  finishedAt: moment(9),
  artifacts: [],
  ...changes,
});

export const action = (changes: Partial<ToolActionResult> = {}): ToolActionResult => ({
  actionId: "action-1",
  adapterId: "command.shell",
  actionKind: "shell",
  status: "succeeded",
  taskId: null,
  turnMessageId,
  commandExecutionId: null,
  approvalId: null,
  summary: "Tests passed.",
  startedAt: moment(3),
  finishedAt: moment(9),
  command: null,
  artifacts: [],
  approval: null,
  error: null,
  metadata: {},
  ...changes,
});

export const step = (second: number, changes: Partial<TaskRuntimeStep> = {}): TaskRuntimeStep => ({
  id: `step-${second}`,
  title: "Run npm test",
  detail: "npm test",
  timestampLabel: moment(second),
  kind: "command",
  status: "done",
  turnMessageId,
  ...changes,
});

export const message = (id: string, second: number, changes: Partial<SessionMessage> = {}): SessionMessage => ({
  id,
  role: "assistant",
  title: "Corvanta",
  content: `The text of ${id}`,
  timestampLabel: messageTimeLabel(moment(second)),
  ...changes,
});

export const approvalRequest = (changes: Partial<ApprovalRequest> = {}): ApprovalRequest => ({
  sessionId,
  id: "approval-1",
  kind: "command",
  title: "Run npm test",
  detail: "npm test",
  permissionLabel: "Command",
  turnMessageId,
  createdAt: moment(1),
  ...changes,
});

export const approvalBlock = (
  decision: "pending" | "approved" | "rejected",
  changes: { approvalId?: string; title?: string; detail?: string } = {},
): MessageBlock => ({
  kind: "approval",
  approvalId: "approval-1",
  title: "Run npm test",
  detail: "npm test",
  permissionLabel: "Command",
  decision,
  ...changes,
});

export const artifact = (path: string, changes: Partial<ExecutionArtifact> = {}): ExecutionArtifact => ({
  path,
  kind: "created",
  added: null,
  removed: null,
  ...changes,
});

export const summaryOf = (title: string, changes: Partial<TaskResultSummary> = {}): TaskResultSummary => ({
  schemaVersion: 1,
  kind: "document_download",
  status: "succeeded",
  title,
  detail: "",
  primaryArtifactPath: null,
  metrics: [],
  artifacts: [],
  sources: [],
  warnings: [],
  ...changes,
});

/** The records of a turn that was asked at second 0. */
export const turn = (changes: Partial<TurnRecords> = {}): TurnRecords => ({
  turnMessageId,
  messages: [message(turnMessageId, 0, { role: "user" })],
  history: [],
  runtimeSteps: [],
  toolActions: [],
  interruptions: [],
  pendingApproval: null,
  elapsedMs: 0,
  isActiveTurn: false,
  terminalFailure: false,
  ...changes,
});
