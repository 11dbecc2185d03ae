/*
 * Builds the rows of one turn from the session's records. Each group is filtered to the turn and
 * turned from newest first to oldest first. Actions have the first claim on a command run, steps
 * may show the runs left over, and a run that no row holds gets a row of its own. A turn without
 * any rows gets a single "thinking" placeholder.
 */
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import { actionStepStatus, recordStepStatus } from "../step-status.ts";
import { ofTurn } from "../turn-records.ts";
import type { TurnInterruption } from "../types.ts";
import { detailForToolAction, presentRuntimeStep, titleForToolAction } from "./tool-action-text.ts";

/** The session's records, of all its turns and newest first. */
export interface TurnTimelineInput {
  turnMessageId: string;
  history: readonly ExecutionRecord[];
  toolActions?: readonly ToolActionResult[];
  runtimeSteps: readonly TaskRuntimeStep[];
  interruptions?: readonly TurnInterruption[];
  /** Shown while the turn has nothing else. */
  thinkingTitle: string;
  thinkingDetail: string;
}

export interface TurnTimelineItem {
  /** The turn's id, then ":tool:", ":step:" or ":command:" and the id of the record. */
  id: string;
  title: string;
  detail: string;
  status: TaskRuntimeStep["status"];
  /**
   * The runs shown under this row, in the order of the history; empty when none is linked.
   */
  commands: ExecutionRecord[];
  kind: "runtime" | "command" | "thinking";
  groupId?: string | null;
}

/**
 * Limits the steps only; actions and runs are not capped.
 */
const MAX_RUNTIME_ITEMS = 12;

/** The turn's work, each piece once: actions, then steps, then the runs that neither of them shows, all oldest first. */
export function timelineItemsForTurn(input: TurnTimelineInput): TurnTimelineItem[] {
  const { turnMessageId, thinkingTitle, thinkingDetail } = input;
  const records = ofTurn(input.history, turnMessageId);
  const actions = ofTurn(input.toolActions ?? [], turnMessageId).reverse();
  // Cutting before reversing keeps the newest: of 15 steps the three oldest go. A run that only a
  // dropped step would have shown still gets its own row.
  const steps = ofTurn(input.runtimeSteps, turnMessageId).slice(0, MAX_RUNTIME_ITEMS).reverse();
  // The empty array makes flatMap skip actions without a run.
  const claimed = new Set(actions.flatMap(({ commandExecutionId }) => commandExecutionId || []));
  // Keeps a step from repeating a run that an action already shows.
  const unclaimed = records.filter(({ executionId }) => !claimed.has(executionId));

  const items = [
    ...actions.map((action) => actionItem(turnMessageId, action, records)),
    ...steps
      .filter((step) => !isToldByActions(step, actions, claimed))
      .map((step) => stepItem(turnMessageId, step, unclaimed)),
  ];
  // Compares the record objects themselves, which works because the rows hold the very objects
  // found in records.
  const shown = new Set(items.flatMap(({ commands }) => commands));
  items.push(
    ...records
      .filter((record) => !shown.has(record))
      .reverse()
      .map((record) => commandItem(turnMessageId, record)),
  );
  if (items.length > 0) return items;
  return [
    {
      id: `${turnMessageId}:optimistic:analysis`,
      title: thinkingTitle,
      detail: thinkingDetail,
      status: "active",
      commands: [],
      kind: "thinking",
    },
  ];
}

function actionItem(
  turnMessageId: string,
  action: ToolActionResult,
  records: readonly ExecutionRecord[],
): TurnTimelineItem {
  // An action may name no run, or one that isn't in the turn's records. It then has no commands
  // and is of kind "runtime", as an approval is in either case.
  const { actionId, actionKind, status, commandExecutionId, groupId } = action;
  const commands = records.filter(({ executionId }) => executionId === commandExecutionId);
  return {
    id: `${turnMessageId}:tool:${actionId}`,
    title: titleForToolAction(action),
    detail: detailForToolAction(action),
    status: actionStepStatus[status],
    commands,
    kind: actionKind !== "approval" && commands.length > 0 ? "command" : "runtime",
    groupId,
  };
}

function stepItem(turnMessageId: string, step: TaskRuntimeStep, records: readonly ExecutionRecord[]): TurnTimelineItem {
  const { id, title, detail, kind, status, groupId, commandExecutionIds = [] } = step;
  // Other kinds of step are linked by run ids alone. For these two, text will do as well: the
  // detail "Run npm test" holds the command "npm test".
  const namesItsRuns = kind === "command" || kind === "approval";
  return {
    id: `${turnMessageId}:step:${id}`,
    ...presentRuntimeStep(step),
    status,
    commands: records.filter(
      ({ executionId, command, label }) =>
        commandExecutionIds.includes(executionId) ||
        (namesItsRuns && (holdsText(detail, command) || holdsText(title, label))),
    ),
    kind: "runtime",
    groupId,
  };
}

function commandItem(turnMessageId: string, record: ExecutionRecord): TurnTimelineItem {
  return {
    id: `${turnMessageId}:command:${record.executionId}`,
    title: record.summary || record.label,
    detail: record.command,
    status: recordStepStatus[record.status],
    commands: [record],
    kind: "command",
  };
}

/** True for a step that an action of the turn shows already. */
function isToldByActions(
  { title, detail, kind, status, commandExecutionIds = [] }: TaskRuntimeStep,
  actions: readonly ToolActionResult[],
  claimed: ReadonlySet<string>,
): boolean {
  // One approval action is enough to hide every approval step of the turn.
  if (kind === "approval" && actions.some(({ actionKind }) => actionKind === "approval")) return true;
  if (commandExecutionIds.some((id) => claimed.has(id))) return true;
  // Text is compared only for a step that is active or "staged". A finished step whose detail
  // holds the same command keeps its row, unless a check above applied.
  const announces = status === "active" || title.toLowerCase().includes("staged");
  return announces && actions.some(({ command }) => holdsText(detail, command?.command.trim()));
}

/** An empty text is in every other, and says nothing. */
function holdsText(text: string, part: string | undefined): boolean {
  // Without the first check, an action with a blank command would match, and so hide, every
  // announcing step.
  return Boolean(part) && text.includes(part!);
}
