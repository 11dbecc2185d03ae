import { isNonBlank } from "../../../shared/rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import { buildProjectSummary } from "../../core/records/project-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { RuntimeOwner, SessionExecutionRuntime } from "../runtime/session-runtime.ts";

/** The session's runtime, which from now on works in the session's present folder. */
export function openSessionRuntime(host: CorvantaBackendHost, session: Session): SessionExecutionRuntime {
  host.sessionLog.ensureSession(session.id, session.title);
  const owner = runtimeOwner(session.workspacePath);
  const runtime = host.sessionRuntimeRegistry.open({ sessionId: session.id, ...owner });
  runtime.setOwnerContext(owner);
  return runtime;
}

/** For submissions, recovery and deletion: never makes an owner of work for a session that isn't there. */
export function ensureSessionRuntime(
  host: CorvantaBackendHost,
  sessionId: string,
  fallbackWorkspacePath = "",
): SessionExecutionRuntime {
  assertOpenable(host, sessionId);
  if (!host.sessions.has(sessionId)) throw new Error(`No Session found for "${sessionId}"`);
  return ensureRuntime(host, sessionId, fallbackWorkspacePath);
}

/** For model calls that are made before their thread has a record; such a runtime is never stored. */
export function ensureTransientHelperRuntime(
  host: CorvantaBackendHost,
  sessionId: string,
  fallbackWorkspacePath = "",
): SessionExecutionRuntime {
  assertOpenable(host, sessionId);
  return ensureRuntime(host, sessionId, fallbackWorkspacePath);
}

function assertOpenable(host: CorvantaBackendHost, sessionId: string): void {
  if (!isNonBlank(sessionId)) throw new Error("sessionId must be a non-empty string");
  if (host.cancelledSessions.has(sessionId)) throw new Error(`Session "${sessionId}" is no longer available.`);
}

function ensureRuntime(
  host: CorvantaBackendHost,
  sessionId: string,
  fallbackWorkspacePath: string,
): SessionExecutionRuntime {
  const workspacePath = host.sessions.get(sessionId)?.workspacePath || fallbackWorkspacePath;
  return host.sessionRuntimeRegistry.open({ sessionId, ...runtimeOwner(workspacePath) });
}

function runtimeOwner(workspacePath: string): RuntimeOwner {
  return { workspacePath, projectPath: workspacePath, project: buildProjectSummary(workspacePath) };
}
