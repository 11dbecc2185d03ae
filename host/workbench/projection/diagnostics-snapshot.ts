/*
 * Gathers the paths, the model's health and the log locations of a host as they are at the moment
 * of the call. The shell log is always listed as recording, while the backend log follows the
 * session log's own switch.
 */
import type { DiagnosticsSnapshot } from "../../../shared/session/bootstrap-data.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { shellLogPath } from "../../diagnostics/diagnostics-state.ts";
import { modelHealth } from "../../diagnostics/model-health.ts";

/** Where the workbench's state and logs lie, and which of the logs this run writes. */
export function getDiagnosticsSnapshot(host: CorvantaBackendHost): DiagnosticsSnapshot {
  const { sessionLog } = host;
  const logPath = shellLogPath(host.storageRoot);
  // Without a folder the evaluation log is left out of the list; with a folder but no mirroring it
  // is listed as not recording.
  const evaluationRoot = sessionLog.getEvaluationLogRoot();
  return {
    workspacePath: host.activeProject.path,
    logPath,
    statePath: host.storageFile,
    activeSessionId: host.activeSessionId,
    lastCommandSummary: host.executionHistory[0]?.summary ?? null,
    provider: modelHealth(host),
    logLocations: [
      { id: "shell", path: logPath, recording: true },
      { id: "backend", path: sessionLog.getLogRoot(), recording: sessionLog.enabled },
      ...(evaluationRoot
        ? [{ id: "evaluation" as const, path: evaluationRoot, recording: sessionLog.mirrorEnabled }]
        : []),
    ],
  };
}
