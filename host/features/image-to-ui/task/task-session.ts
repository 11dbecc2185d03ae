// Every generation is also a thread of its own, in which its user can follow it and find its result.

import type { ImageToUiLiveStatus } from "../../../../shared/image-to-ui/jobs.ts";
import { imageToUiThreadId } from "../../../../shared/image-to-ui/thread-id.ts";
import type { MessageBlock } from "../../../../shared/session/message-block.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../../shared/session/progress/runtime-summary.ts";
import { MAX_RUNTIME_STEPS } from "../../../../shared/session/progress/step-rules.ts";
import type { Session, SessionMessage } from "../../../../shared/session/session.ts";
import { nowIso } from "../../../core/clock.ts";
import { createRuntimeSummary, lifecycleFromRuntime } from "../../../core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../../../core/records/session-builders.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import { sessionLogPath } from "../../../core/session-log/session-log-names.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createRuntimeStep } from "../../../sessions/events/steps/runtime-step.ts";
import { followJob } from "../../../sessions/settlement/turn-ends.ts";
import { isLive } from "../jobs/job-store.ts";
import { detailOf, taskTexts } from "./task-texts.ts";

export interface ImageToUiTaskRequest {
  jobId: string;
  prompt: string;
  stack: string;
  inputMode: string;
  inputCount: number;
}

/** Returns the id of the thread. The thread counts as running until the job's first final status. */
export function startImageToUiTask(
  host: CorvantaBackendHost,
  { jobId, prompt, stack, inputMode, inputCount }: ImageToUiTaskRequest,
  cancel: () => void,
): string {
  // The id follows from the job's id, so a later status finds its thread without a separate table.
  const id = imageToUiThreadId(jobId);
  const t = taskTexts(host.preferences.language);
  // Runs of white space become one blank, and the text is cut to 36 characters after trimming: "
  // Login\n\npage " gives "UI · Login page". A blank prompt gets the default name. The order below
  // keeps the full prompt.
  const title = `UI · ${prompt.replace(/\s+/g, " ").trim().slice(0, 36) || t("unnamed")}`;
  const runtimeSummary = createRuntimeSummary("executing", {
    currentPhase: t("running"),
    nextStep: t("next"),
    blockingReason: null,
    verificationStatus: "pending",
  });
  const order = t("order", { prompt, stack, inputMode, inputCount });
  const { path: workspacePath } = host.activeProject;
  const session: Session = {
    ...buildEmptyInitialSession({ id, projectName: title, workspacePath, runtimeSummary }),
    title,
    summary: t("summary"),
    messages: [
      createMessage("user", "Tessarin", order),
      createMessage("assistant", "Tessarin", t("preparing"), [
        runtimeBlock(runtimeSummary),
        ...taskLogBlocks(host, id, title),
      ]),
    ],
    lifecycleState: "active",
  };
  host.sessions.set(id, session);
  followJob(host, session);
  host.openSessionRuntime(session).setRuntimeSummary(runtimeSummary);
  // Kept under the thread's id, so that stopping the thread can stop the job. The entry makes the
  // host busy until a final status removes it.
  host.imageToUiTaskCancels.set(id, cancel);
  host.upsertRecentSession(session, nowIso());
  host.markRecentSessionRunning(id, true);
  // The entry describes the kind of job and the number of inputs, but leaves out the prompt.
  host.logImageToUiEvent(id, { phase: "started", jobId, stack, inputMode, inputCount, imageGenerationInvoked: false });
  host.schedulePersist();
  // Told last, when the thread, its cancel function and its row in the list are in place for
  // whoever reacts to the event.
  host.emitImageToUiTaskEvent(id, runtimeSummary, t("started"), t("awaiting"), "active");
  return id;
}

/** Does nothing if the thread is gone, or has ended and the status comes late. */
export function updateImageToUiTask(
  host: CorvantaBackendHost,
  status: ImageToUiLiveStatus,
  artifactPath?: string,
): void {
  const id = imageToUiThreadId(status.jobId);
  const session = host.sessions.get(id);
  const hasEnded = !isLive(status);
  // Just live statuses are turned away by an ended thread. A second final status passes and
  // replaces the first, so a failure can still become a partial success.
  if (!session || (!hasEnded && ["completed", "failed"].includes(session.runtimeSummary.state))) return;

  const { language } = host.preferences;
  const t = taskTexts(language);
  const phase = t(status.phase);
  // One sentence serves as summary, next step, text of the report and, after a failure, as the
  // blocking reason.
  const detail = detailOf(status, language);
  // The thread knows three states, so an end other than `succeeded` counts as `failed`. A
  // cancelled job is still told apart by the words in `phase` and `detail`.
  const outcome = outcomes[status.phase === "succeeded" ? "completed" : hasEnded ? "failed" : "executing"];
  const runtimeSummary = createRuntimeSummary(outcome.state, {
    currentPhase: phase,
    nextStep: detail,
    blockingReason: outcome.state === "failed" ? detail : null,
    verificationStatus: outcome.verificationStatus,
  });
  // The step goes to the front of the list, which is then cut to `MAX_RUNTIME_STEPS`, so the
  // newest come first and the oldest drop out.
  const step = createRuntimeStep("runtime", phase, detail, outcome.stepStatus);
  // A path that comes with a live or failed status gives no link, though the log below still notes
  // that there was one.
  const isDelivered = outcome.state === "completed" && artifactPath;
  // Built in full at each status, because they replace the blocks of the previous report instead
  // of being added to them.
  const blocks = [
    runtimeBlock(runtimeSummary),
    ...(isDelivered ? [fileBlock(artifactPath, t("page"))] : []),
    ...taskLogBlocks(host, id, session.title),
  ];
  // The stored session is not changed but replaced, so the new object has to be put into the map
  // and handed to everything that follows the thread.
  const updated: Session = {
    ...session,
    summary: detail,
    lifecycleState: lifecycleFromRuntime(outcome.state),
    runtimeSummary,
    runtimeSteps: [step, ...(session.runtimeSteps ?? [])].slice(0, MAX_RUNTIME_STEPS),
    messages: withReport(session.messages, detail, blocks),
  };
  host.sessions.set(id, updated);
  followJob(host, updated);
  const runtime = host.openSessionRuntime(updated);
  runtime.setRuntimeSummary(runtimeSummary);
  runtime.setRuntimeSteps(updated.runtimeSteps ?? []);
  // From here on the job no longer keeps the host busy. After a second final status there is
  // nothing left to delete, which does no harm.
  if (hasEnded) host.imageToUiTaskCancels.delete(id);
  host.upsertRecentSession(updated, nowIso());

  const { progress, errorCode, requestedVariants, completedVariants } = status;
  // A progress that is missing, `NaN` or infinite is logged as `null`, and so are variant counts
  // that weren't given.
  host.logImageToUiEvent(id, {
    phase: status.phase,
    progress: Number.isFinite(progress) ? progress : null,
    errorCode,
    requestedVariants: requestedVariants ?? null,
    completedVariants: completedVariants ?? null,
    artifact: Boolean(artifactPath),
  });
  host.schedulePersist();
  host.emitImageToUiTaskEvent(id, runtimeSummary, phase, detail, outcome.stepStatus);
}

/**
 * Joins the three ways in which one result is told: the state of the thread, its verification and
 * the mark on the step.
 */
interface Outcome {
  state: "executing" | "completed" | "failed";
  verificationStatus: RuntimeSummary["verificationStatus"];
  stepStatus: TaskRuntimeStep["status"];
}

/**
 * Keyed by the thread's state, so a new state without a row here fails to compile.
 */
const outcomes: Record<Outcome["state"], Outcome> = {
  executing: { state: "executing", verificationStatus: "pending", stepStatus: "active" },
  completed: { state: "completed", verificationStatus: "passed", stepStatus: "done" },
  failed: { state: "failed", verificationStatus: "failed", stepStatus: "failed" },
};

/** One message tells how the job is, and changes with it. */
function withReport(messages: readonly SessionMessage[], content: string, blocks: MessageBlock[]): SessionMessage[] {
  // The first status rewrites the message that the start created, keeping its other fields. If the
  // last message is the user's, or there is none, a new report is appended so that nothing the
  // user wrote is lost.
  const last = messages.at(-1);
  if (last?.role !== "assistant") return [...messages, createMessage("assistant", "Tessarin", content, blocks)];
  return [...messages.slice(0, -1), { ...last, content, blocks }];
}

/**
 * Derived from the summary, so the block and the thread's own state agree as long as both are
 * renewed together.
 */
const runtimeBlock = ({ currentPhase, nextStep, state, blockingReason }: RuntimeSummary): MessageBlock => ({
  kind: "runtime",
  phase: currentPhase,
  next: nextStep,
  status: state,
  blockingReason,
});

const fileBlock = (path: string, label: string): MessageBlock => ({
  kind: "file",
  path,
  label,
  added: null,
  removed: null,
});

/** Without a recording there is no file to open. */
function taskLogBlocks(
  { sessionLog, preferences }: CorvantaBackendHost,
  sessionId: string,
  title: string,
): MessageBlock[] {
  // Uses the language set at the moment. Since the blocks are rebuilt at each status, a changed
  // setting shows in the label from the next one on.
  const label = taskTexts(preferences.language)("log");
  return sessionLog.enabled ? [fileBlock(sessionLogPath(sessionLog.getLogRoot(), sessionId, title), label)] : [];
}
