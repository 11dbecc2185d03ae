// Timeline entries for work that has none of its own: older turns, and what reaches the page only as a process step.
import { isNonBlank } from "../../../shared/rules.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { TaskTimelineEntry, TimelineToolReference } from "../../../shared/session/progress/task-timeline.ts";
import type { SteeringMessageAnchor } from "../../../shared/session/queue/submission.ts";
import { recordTime } from "../time-labels.ts";
import type { StepEvidence, TurnProcessStep } from "../turn/types.ts";
import { isToolTimelineActivity } from "./tools/tool-activity.ts";

/**
 * Merging needs no more of a steering message than its place in the sequence and its time.
 */
export type SteeringBoundary = Pick<SteeringMessageAnchor, "afterSequence" | "submittedAt">;

/**
 * One item of these kinds makes a step a row. Runtime evidence is missing here because the kind of
 * its inner step decides, and an interruption is no work in itself.
 */
const concreteEvidence: readonly StepEvidence["kind"][] = ["command", "artifact", "source", "approval"];
const concreteRuntimeSteps: readonly TaskRuntimeStep["kind"][] = ["command", "verification", "approval"];
/**
 * The verbs count at the start of a title, the tool names only as whole words there, and the last
 * two names anywhere. Chinese characters aren't word characters to \b, so "生成PPT" has a boundary
 * before the "P".
 */
const titleOfWork =
  /^(?:正在|已)?(?:读取|执行|搜索|查看|修改|写入|下载|生成|准备|压缩)|^(?:skills_read|glob_search|grep_search)\b|企业微信|\bPPT\b/i;

const entryStatus = { active: "running", done: "completed", failed: "failed", pending: "pending" } as const;

/** The entries of the steps that show work; the sequence of each is its step's position, from 1. */
export function legacyToolTimelineEntries(
  turnMessageId: string,
  steps: readonly TurnProcessStep[],
): TaskTimelineEntry[] {
  // The position is counted over all steps, including those that give no row, so it may have gaps.
  // The merge relies on this to find the step of an entry again.
  return steps.flatMap((step, index) => (showsWork(step) ? [entryFor(step, turnMessageId, index + 1)] : []));
}

/** Adds what the entries lack to them, each at the place where its time falls. */
export function mergeLegacyToolTimelineEntries(
  entries: readonly TaskTimelineEntry[],
  turnMessageId: string,
  steps: readonly TurnProcessStep[],
  boundaries: readonly SteeringBoundary[] = [],
): TaskTimelineEntry[] {
  // This lookup works while a legacy entry still carries its step's position; placing it below
  // replaces that number. All entries are asked, also the notices that are hidden later, so a
  // hidden notice still keeps its step from coming back as a row.
  const missing = legacyToolTimelineEntries(turnMessageId, steps).filter(
    (legacy) => !entries.some((entry) => represents(entry, steps[legacy.sequence - 1]!)),
  );
  // The searches below take the first or last match in list order, so the entries have to arrive
  // in rising sequence.
  const timed = entries.map(({ sequence, createdAt }) => ({ sequence, time: Date.parse(createdAt) }));
  const placed = missing.map((legacy, index) => {
    // Without a time this is no number, which compares with nothing.
    const time = Date.parse(legacy.createdAt);
    // The last entry that is no later than the step; 0 when there is none or the step has no time.
    const previous = timed.findLast((entry) => entry.time <= time)?.sequence ?? 0;
    // The fallback to the first entry serves steps without a time: they get the gap just before
    // it. For a step later than all entries it changes nothing, since the previous sequence is
    // higher.
    const following = timed.find((entry) => entry.time > time) ?? timed[0];
    // Keeps a step below the steering message it followed, even when no entry was written after
    // that message.
    const steered = boundaries.findLast(({ submittedAt }) => Date.parse(submittedAt) <= time)?.afterSequence ?? 0;
    // The highest lower bound wins. With entries at 2 and 7 and a time between them, the base is
    // 6, so the step stands directly before the later entry.
    const base = Math.max(previous, steered, following ? following.sequence - 1 : 0);
    const limit = entries.find(({ sequence }) => sequence > base)?.sequence ?? base + 1;
    // The share is below 1, so a step never reaches the next entry. The index runs over all
    // missing steps, not those of one gap, which keeps their order wherever several meet: in a gap
    // from 4 to 5, the second of three gets 4 + 2/4 = 4.5.
    return { ...legacy, sequence: base + ((limit - base) * (index + 1)) / (missing.length + 1) };
  });
  const shown = entries.filter((entry) => !announcedDecidedApproval(entry));
  return [...shown, ...placed].sort((left, right) => left.sequence - right.sequence);
}

/** The approval's own entry tells the decision. */
function announcedDecidedApproval({ id, status }: TaskTimelineEntry): boolean {
  // A notice of an approval still pending stays visible.
  return id.startsWith("notice:") && (status === "approved" || status === "rejected");
}

function showsWork(step: TurnProcessStep): boolean {
  const { id, kind, title, actionKind, evidence } = step;
  // This comes before the checks of kind and evidence, so a title it refuses gives no row even for
  // an action.
  if (!isToolTimelineActivity({ kind: "tool_event", title, toolRef: { actionKind } })) return false;
  if (/^(?:operation:runtime:)?provider-stream-/.test(id)) return false;
  if (kind === "action" || kind === "command") return true;
  if (evidence.some((item) => concreteEvidence.includes(item.kind))) return true;
  if (actionKind && actionKind !== "task" && actionKind !== "provider") return true;
  // If there is a runtime step, its kind settles the matter and the title isn't read; the title is
  // the last resort.
  const runtimeStep = evidenceOf(step, "runtime")?.step;
  return runtimeStep ? concreteRuntimeSteps.includes(runtimeStep.kind) : titleOfWork.test(title);
}

function entryFor(step: TurnProcessStep, turnMessageId: string, sequence: number): TaskTimelineEntry {
  const approval = evidenceOf(step, "approval");
  const time = stepTime(step);
  // Only whole texts that are equal fall together in the set below, and the first keeps its place.
  const details = [step.detail, ...step.evidence.map(evidenceText)].filter(isNonBlank);
  return {
    id: `legacy:${step.id}`,
    turnMessageId,
    sequence,
    revision: 1,
    kind: approval ? "approval" : "tool_event",
    status: entryStatus[step.status],
    createdAt: time,
    updatedAt: time,
    visibility: "user",
    title: step.title,
    detail: [...new Set(details)].join("\n\n"),
    toolRef: toolReference(step),
    approvalRef: approval && { approvalId: approval.approvalId, approvalKind: "approval" },
    legacyProjection: true,
  };
}

function toolReference(step: TurnProcessStep): TimelineToolReference {
  const { title, groupId } = step;
  const command = evidenceOf(step, "command");
  const artifact = evidenceOf(step, "artifact");
  const source = evidenceOf(step, "source");
  const approval = evidenceOf(step, "approval");
  const readsSkill = /^skills_read\b/.test(title);
  // The order ranks the evidence: a step with both a command and an artifact counts as "shell".
  // The step's own action kind goes before this, and reading a skill before both.
  const evidentKind =
    (command && "shell") || (artifact && "artifact") || (source && "fetch") || (approval && "approval") || "task";
  // The action id is set for action steps alone, with its prefix cut off. The target is chained
  // with ||, so an empty command or path passes on to the next candidate.
  return {
    actionId: step.kind === "action" ? step.id.replace(/^operation:action:/, "") : undefined,
    actionKind: readsSkill ? "read" : (step.actionKind ?? evidentKind),
    groupId,
    label: readsSkill ? "读取技能" : undefined,
    target:
      command?.command ||
      artifact?.path ||
      source?.title ||
      source?.url ||
      (readsSkill ? step.detail.trim() : undefined),
    source: /企业微信|^WeCom\b/i.test(title) ? "wecom" : /\bPPT\b/i.test(title) ? "ppt" : undefined,
  };
}

/**
 * The start of the first command counts, then the time of the first runtime step. An empty string
 * means unknown; parsed in the merge, it gives NaN.
 */
function stepTime(step: TurnProcessStep): string {
  const startedAt = evidenceOf(step, "command")?.startedAt;
  if (startedAt) return startedAt;
  const runtimeStep = evidenceOf(step, "runtime")?.step;
  const time = runtimeStep ? recordTime(runtimeStep) : 0;
  return time > 0 ? new Date(time).toISOString() : "";
}

function evidenceText(item: StepEvidence): string {
  switch (item.kind) {
    case "command": {
      // Turned into text here, exit code 0 survives the filter below, which would drop the bare
      // number.
      const exit = item.exitCode === null ? "" : `exit ${item.exitCode}`;
      return [item.command, item.stdout, item.stderr, exit].filter(Boolean).join("\n");
    }
    case "runtime":
      return item.step.detail;
    case "artifact":
      return item.path;
    case "source":
      return item.url;
    case "approval":
      return item.detail;
    case "interruption":
      return item.interruption.reason;
  }
}

/** True when the entry tells of the step's operation already. */
function represents({ id, kind, title, toolRef, approvalRef }: TaskTimelineEntry, step: TurnProcessStep): boolean {
  // An answer may carry the same title as a step without telling of its work.
  if (kind === "assistant_segment") return false;
  if (same(approvalRef?.approvalId, evidenceOf(step, "approval")?.approvalId) || same(title, step.title)) return true;
  // While a turn runs, the page has its steps and actions, but not yet the records of its runs.
  if (same(toolRef?.operationId, step.commandExecutionId)) return true;
  // The "action:" in front makes the whole id count: without it, an action id "1" would match a
  // step ending in "action-11".
  if (toolRef?.actionId && step.id.endsWith(`action:${toolRef.actionId}`)) return true;
  return step.evidence.some((item) => {
    if (item.kind === "runtime") {
      // Every approval has its entry, whose title may have changed since its step was recorded.
      if (kind === "approval" && item.step.kind === "approval") return true;
      return id === `tool:${item.step.id}` || id === `notice:${item.step.id}`;
    }
    // Artifacts, sources, approvals and interruptions don't identify an operation here; approval
    // ids were compared above.
    if (item.kind !== "command") return false;
    return (
      id === `tool:${item.executionId}` ||
      same(toolRef?.operationId, item.executionId) ||
      same(toolRef?.target, item.command) ||
      same(toolRef?.operation, item.command)
    );
  });
}

/**
 * Two missing or empty values are not the same. Otherwise an entry without an operation id would
 * stand for every step without an execution id.
 */
function same(left: string | undefined, right: string | undefined): boolean {
  return Boolean(left) && left === right;
}

type Evidence<Kind extends StepEvidence["kind"]> = Extract<StepEvidence, { kind: Kind }>;

/**
 * Gives the first item of the kind; the type guard lets callers read that kind's own fields.
 */
function evidenceOf<Kind extends StepEvidence["kind"]>(step: TurnProcessStep, kind: Kind): Evidence<Kind> | undefined {
  return step.evidence.find((item): item is Evidence<Kind> => item.kind === kind);
}
