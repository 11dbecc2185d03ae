import { dirname, join } from "node:path";
import { UnifiedSessionLog } from "../core/session-log/diagnostic-log/unified-session-log.ts";

/** The logs that help to find out why a task misbehaved. */
export interface DiagnosticsState {
  readonly sessionLog: UnifiedSessionLog;
  /** Null once a request has been answered again. */
  lastModelFailure: { summary: string; lastCheckedAt: string } | null;
}

export interface DiagnosticsOptions {
  debugLogEnabled?: boolean;
  evaluationLogEnabled?: boolean;
  debugLogRoot?: string;
}

export function createDiagnosticsState(storageRoot: string, options: DiagnosticsOptions): DiagnosticsState {
  const { debugLogEnabled = false, evaluationLogEnabled = false, debugLogRoot } = options;
  return {
    lastModelFailure: null,
    sessionLog: new UnifiedSessionLog(debugLogRoot ?? dirname(shellLogPath(storageRoot)), {
      enabled: debugLogEnabled,
      // People hand the task log on, so it holds what happened and not what was said.
      projection: "light",
      mirrorRoot: debugLogRoot && join(debugLogRoot, "evaluation"),
      mirrorEnabled: evaluationLogEnabled,
      maxFileBytes: 10 * 1024 * 1024,
      maxRotatedFiles: 3,
    }),
  };
}

/** The log of the application around the host. */
export function shellLogPath(storageRoot: string): string {
  return join(dirname(storageRoot), "logs", "desktop-shell.log");
}
