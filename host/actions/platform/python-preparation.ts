// The download of the managed Python on its first use, as a session waits for it and shows it.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { type CommandBinding, PREPARATION_FAILED, type PreparationProgress } from "./managed-python.ts";

const CHECK_NETWORK = "请检查网络后重试。";

/**
 * The downloading title ends in a colon because the percentage is appended to it.
 */
const phases = {
  queued: { title: "正在准备 Python 运行环境", detail: "首次使用需要下载一次，准备完成后将自动继续", status: "active" },
  downloading: { title: "正在下载 Python 运行环境：", detail: "完成后将自动继续当前任务", status: "active" },
  extracting: { title: "正在安装 Python 运行环境", detail: "下载已完成，正在完成本地准备", status: "active" },
  ready: { title: "Python 运行环境已准备完成", detail: "正在继续执行当前任务", status: "done" },
  failed: { title: PREPARATION_FAILED, detail: CHECK_NETWORK, status: "failed" },
} as const;

export function recordManagedPythonRuntimeProgress(
  host: CorvantaBackendHost,
  sessionId: string,
  { phase, percentage = 0 }: PreparationProgress,
): void {
  const { title, detail, status } = phases[phase];
  // Rounded first, then clamped: 140.2 gives "100%", and a download that reports no number shows
  // "0%". Other phases show no share.
  const share = phase === "downloading" ? `${Math.min(100, Math.max(0, Math.round(percentage)))}%` : "";
  show(host, sessionId, { title: title + share, nextStep: detail, detail, status });
}

/** Deleting the session ends the wait; the download itself goes on for whoever needs it next. */
export async function bindManagedPythonSuggestionForExecution(
  host: CorvantaBackendHost,
  suggestion: CommandSuggestion,
  environment: NodeJS.ProcessEnv,
  sessionId: string,
): Promise<CommandBinding> {
  // A promise that only the cancel hook settles. It resolves with an error instead of rejecting,
  // so callers handle an interruption like any other failed binding.
  const interrupted = Promise.withResolvers<CommandBinding>();
  const cancel = () =>
    interrupted.resolve({ suggestion, environment, error: "Execution interrupted by user request." });
  // Registered before the download is asked for, so there is no moment of waiting in which a
  // deletion would go unheard.
  host.managedPythonWaitCancelBySession.set(sessionId, cancel);
  try {
    const prepared = host.managedPythonRuntime.bindSuggestionForExecution(suggestion, environment, (progress) =>
      recordManagedPythonRuntimeProgress(host, sessionId, progress),
    );
    // A failed download resolves with an error too, so the race needs no catch for it. Losing the
    // race doesn't stop the other promise.
    const binding = await Promise.race([prepared, interrupted.promise]);
    // Interruptions and missing files have other texts and leave the step alone.
    if (binding.error?.startsWith(PREPARATION_FAILED)) {
      show(host, sessionId, { ...phases.failed, nextStep: CHECK_NETWORK, detail: binding.error });
    }
    return binding;
  } finally {
    const hooks = host.managedPythonWaitCancelBySession;
    // A later wait in the same session may have put its own hook here; removing that one would
    // leave it without a way to be cancelled.
    if (hooks.get(sessionId) === cancel) hooks.delete(sessionId);
  }
}

function show(
  host: CorvantaBackendHost,
  sessionId: string,
  step: { title: string; nextStep: string; detail: string; status: "active" | "done" | "failed" },
): void {
  // The download outlives a cancelled wait, and its later reports would set the session back to
  // "executing".
  if (host.cancelledSessions.has(sessionId)) return;
  const { title, nextStep, detail, status } = step;
  const failed = status === "failed";
  // The download reports from its own context, which may be that of another session.
  executionContext.run(sessionId, () => {
    host.activeRuntimeSessionId = sessionId;
    host.setRuntimeSummary(failed ? "failed" : "executing", {
      currentPhase: title,
      nextStep,
      blockingReason: failed ? detail : null,
      verificationStatus: failed ? "failed" : "pending",
    });
    // One id per session, so that each report changes the same step instead of adding a line for
    // every percentage.
    host.pushRuntimeStepWithId(`managed-python-${sessionId}`, "runtime", title, detail, status);
  });
}
