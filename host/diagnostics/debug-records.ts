import { isRecord } from "../../shared/rules.ts";
import { nowIso } from "../core/clock.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { logDramaMediaRecord } from "./drama-media-log.ts";

type Payload = Record<string, unknown>;

/** The session under which the knowledge base reports; no thread has its id. */
const knowledgeBaseSession = "doz-ariz-diagnostics";

/** Whether this run keeps any diagnostic record. */
export function isDiagnosticLogOn({ sessionLog }: CorvantaBackendHost): boolean {
  return sessionLog.enabled || sessionLog.mirrorEnabled;
}

/** Never fails; whoever reports what it does needn't ask whether a log is on. */
export function logDebugEvent(host: CorvantaBackendHost, kind: string, sessionId: string, payload: Payload): void {
  if (logDramaMediaRecord(host, kind, sessionId, payload) || !isDiagnosticLogOn(host)) return;
  host.sessionLog.appendDebug({ ts: nowIso(), kind, sessionId, payload }, host.sessions.get(sessionId)?.title);
}

/** Takes a record of the page, which may also name a subject of its own in place of a session. */
export function logRendererDebug(
  host: CorvantaBackendHost,
  { sessionId, payload }: { sessionId: string; payload: unknown },
): void {
  logDebugEvent(host, "renderer", sessionId, isRecord(payload) ? payload : { value: payload });
}

/** Kept only in the task log: an evaluation reads what a turn did, not how the knowledge base worked. */
export function logLlmWikiDebug(host: CorvantaBackendHost, operation: string, payload: Payload): void {
  if (!host.sessionLog.enabled) return;
  const { phase } = payload;
  logDebugEvent(host, "runtime_step", knowledgeBaseSession, {
    kind: "diagnostic",
    title: `DOZ Ariz ${operation} diagnostics`,
    detail: operation,
    status: phase === "failed" ? "failed" : phase === "start" ? "active" : "done",
    ...payload,
  });
}

/** Records what happened in the thread of an image-to-UI task. */
export function logImageToUiEvent(host: CorvantaBackendHost, sessionId: string, payload: Payload): void {
  logDebugEvent(host, "runtime_step", sessionId, { kind: "diagnostic", title: "Image to UI", ...payload });
}

export function logImageToUiDiagnostic(host: CorvantaBackendHost, jobId: string, payload: Payload): void {
  logImageToUiEvent(host, `ui-corvanta-${jobId}`, payload);
}
