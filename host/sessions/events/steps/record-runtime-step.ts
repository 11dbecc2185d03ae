/*
 * Turns a report of work into a runtime step and carries it to the timeline, the debug log, the
 * runtime, the session's record and the page. The session isn't passed in but read from the
 * execution context, and the turn and tool group come from its runtime. The exported push
 * functions only shape a report for recordRuntimeStep. The stores are updated before the event is
 * pushed, so the event carries the step list and summary as they stand afterwards.
 */
import { MAX_TOOL_ACTION_RESULTS, type ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { RuntimeEventName, RuntimeEventType } from "../../../../shared/session/progress/runtime-event.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../../shared/session/progress/runtime-summary.ts";
import type { AgentRole } from "../../../../shared/session/progress/step-rules.ts";
import type { TimelineToolReference } from "../../../../shared/session/progress/task-timeline.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { lifecycleFromRuntime } from "../../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { SessionExecutionRuntime } from "../../runtime/session-runtime.ts";
import { runtimeSummaryForSession } from "../session-summary.ts";
import { createRuntimeStep, withRuntimeStep } from "./runtime-step.ts";
import { runtimeStepKindForToolAction, runtimeStepStatusForToolAction } from "./tool-action-step.ts";

/**
 * Only kind, title, detail and status are required; the rest narrows down what the step stands
 * for.
 */
export interface RuntimeStepReport extends Pick<TaskRuntimeStep, "kind" | "title" | "detail" | "status"> {
  /**
   * Left out, it counts as "runtime_step".
   */
  type?: Extract<RuntimeEventType, "runtime_step" | "tool_action">;
  /** A step that is reported again under its id takes its own place. */
  id?: string;
  agentRole?: AgentRole;
  eventName?: RuntimeEventName;
  actionResult?: ToolActionResult;
  /** The tool call that the step reports, where it has no action result. */
  toolRef?: TimelineToolReference;
  /** What such a call has put out; its row opens to it. */
  output?: string;
  /** For a step that announced an approval, once the user has decided. */
  decision?: "approved" | "rejected";
}

/** Records what the session of the running call does, and tells the page. Outside a session's context nothing happens. */
export function recordRuntimeStep(host: CorvantaBackendHost, report: RuntimeStepReport): void {
  // The context follows asynchronous calls, so code deep inside a turn can report without knowing
  // its session. Code started outside executionContext.run finds undefined here and its report is
  // dropped.
  const sessionId = executionContext.getStore();
  const runtime = sessionId === undefined ? undefined : host.sessionRuntimeRegistry.get(sessionId);
  if (sessionId === undefined || !runtime) return;

  // Both values may be missing; the conditional spreads below then leave the group out of the
  // step.
  const { turnMessageId, toolGroupId } = runtime.getTurnContext();
  const {
    type = "runtime_step",
    kind,
    title,
    detail,
    status,
    agentRole,
    eventName,
    toolRef,
    output,
    decision,
  } = report;
  // A copy, so the caller's result stays as it was. Its own groupId wins over that of the turn,
  // and a null group becomes undefined.
  const actionResult = report.actionResult && {
    ...report.actionResult,
    groupId: report.actionResult.groupId ?? toolGroupId ?? undefined,
  };
  const commandExecutionId = actionResult?.commandExecutionId;
  // The order matters: createRuntimeStep supplies an id, and the one from the report must come
  // later to replace it. Without a reported id each call makes a step of its own.
  const step: TaskRuntimeStep = {
    ...createRuntimeStep(kind, title, detail, status, turnMessageId, agentRole),
    ...(report.id && { id: report.id }),
    ...(toolGroupId && { groupId: toolGroupId }),
    ...(commandExecutionId && { commandExecutionIds: [commandExecutionId] }),
  };
  // The timeline works from the finished step and the completed action result. Its answer is used
  // twice below: changed decides whether a save is due, and entry goes to the page.
  const timeline = host.timelineForRuntimeStep(sessionId, step, eventName, actionResult, toolRef, decision, output);
  host.logDebugEvent("runtime_step", sessionId, { kind, title, detail, status, agentRole: agentRole ?? null });

  // The same new list goes to the runtime, to the ambient steps of the active session and into the
  // event, so all three agree.
  const runtimeSteps = withRuntimeStep(runtime.getRuntimeSteps(), step);
  runtime.setRuntimeSteps(runtimeSteps);
  if (sessionId === host.activeSessionId) host.ambientRuntimeSteps = runtimeSteps;
  const session = host.sessions.get(sessionId);
  // A runtime can be there without a record in host.sessions; the step is then still sent, only
  // not recorded in a session.
  if (session) recordInSession(session, runtime, step, actionResult);
  if (timeline.changed) host.schedulePersist();

  // Reads the summary after the stores were updated. A user's pause takes precedence in it, and
  // the runtime's own summary fills in where the host doesn't hold the session.
  host.pushRuntimeEvent({
    type,
    sessionId,
    operationId: host.operationIdBySession.get(sessionId),
    submissionId: host.submissionIdBySession.get(sessionId) ?? null,
    turnMessageId,
    runtimeSummary: runtimeSummaryForSession(host, sessionId) ?? runtime.getRuntimeSummary(),
    step,
    runtimeSteps,
    eventName,
    actionResult,
    timelineEntry: timeline.entry,
  });
}

export function pushRuntimeStep(
  host: CorvantaBackendHost,
  kind: TaskRuntimeStep["kind"],
  title: string,
  detail: string,
  status: TaskRuntimeStep["status"],
  agentRole?: AgentRole,
): void {
  recordRuntimeStep(host, { kind, title, detail, status, agentRole });
}

/**
 * For steps that are reported more than once, such as active and later done: calls with the same
 * id update one step.
 */
export function pushRuntimeStepWithId(
  host: CorvantaBackendHost,
  id: string,
  kind: TaskRuntimeStep["kind"],
  title: string,
  detail: string,
  status: TaskRuntimeStep["status"],
  agentRole?: AgentRole,
): void {
  recordRuntimeStep(host, { id, kind, title, detail, status, agentRole });
}

/**
 * Kind and status are derived from the result, so they can't contradict it: a "read" that is
 * "running" becomes an active command step, and the same action "succeeded" becomes a done one.
 */
export function pushToolActionStep(
  host: CorvantaBackendHost,
  eventName: RuntimeEventName,
  actionResult: ToolActionResult,
  title: string,
  detail: string,
  agentRole?: AgentRole,
): void {
  recordRuntimeStep(host, {
    type: "tool_action",
    kind: runtimeStepKindForToolAction(actionResult.actionKind),
    title,
    detail,
    status: runtimeStepStatusForToolAction(actionResult.status),
    agentRole,
    eventName,
    actionResult,
  });
}

/** The record keeps a step list of its own: it also holds steps from before the runtime was opened. */
function recordInSession(
  session: Session,
  runtime: SessionExecutionRuntime,
  step: TaskRuntimeStep,
  actionResult: ToolActionResult | undefined,
): void {
  // Taken from the runtime alone, so a user's pause, which the event's summary may show, isn't
  // written into the record here.
  const runtimeSummary: RuntimeSummary = runtime.getRuntimeSummary();
  session.runtimeSteps = withRuntimeStep(session.runtimeSteps ?? [], step);
  session.runtimeSummary = runtimeSummary;
  session.lifecycleState = lifecycleFromRuntime(runtimeSummary.state);
  if (actionResult) {
    // Removes the earlier result of the same action, so going from "running" to "succeeded" leaves
    // one entry. The newest stands first, and the cut therefore drops the oldest beyond the limit.
    const others = (session.toolActionResults ?? []).filter(({ actionId }) => actionId !== actionResult.actionId);
    session.toolActionResults = [actionResult, ...others].slice(0, MAX_TOOL_ACTION_RESULTS);
  }
}
