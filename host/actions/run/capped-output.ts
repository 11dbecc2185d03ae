import type { ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { trimCommandOutput } from "../../agent/tools/trim-command-output.ts";
import { trimOutput } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { sessionEventRoot } from "../../sessions/state/session-events.ts";
import { retainCommandOutput } from "../executor/retained-output.ts";

/** For the host's own programs, whose full output nobody needs. */
export function withTrimmedOutput(record: ExecutionRecord): ExecutionRecord {
  return { ...record, stdout: trimCommandOutput(record.stdout), stderr: trimOutput(record.stderr, 4_000) };
}

/** For terminal commands: previews in the record, and the full output in files beside the session. */
export async function withRetainedOutput(
  host: CorvantaBackendHost,
  sessionId: string,
  record: ExecutionRecord,
): Promise<{ record: ExecutionRecord; artifacts: ExecutionArtifact[] }> {
  // The command of a deleted thread ends when all that was written about the thread has gone.
  if (host.cancelledSessions.has(sessionId) && !host.sessions.has(sessionId))
    return { record: withTrimmedOutput(record), artifacts: [] };
  const { artifacts, ...previews } = await retainCommandOutput(
    sessionEventRoot(host),
    sessionId,
    record.stdout,
    record.stderr,
  );
  return { record: { ...record, ...previews }, artifacts };
}
