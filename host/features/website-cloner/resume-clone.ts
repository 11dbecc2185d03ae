import { existsSync } from "node:fs";
import { basename, dirname } from "node:path";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { WEBSITE_CLONER_LABEL } from "./approval-texts.ts";

export interface StoppedClone {
  approval: ApprovalRequest;
  /** Those that the model has delivered. */
  files: GeneratedFile[];
}

/**
 * A clone that was stopped goes on with the files that are still missing, or at the build once its project is written,
 * instead of being captured and paid for a second time. Null if the turn has none.
 */
export async function resumeWrittenClone(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string,
): Promise<SessionResponse | null> {
  const session = requireSession(host, sessionId);
  const stopped = host.stoppedClones.get(sessionId);
  if (stopped?.approval.turnMessageId === turnMessageId)
    return host.continueNodeProjectApproval(session, stopped.approval);
  const { executionHistory, workspacePath } = session;
  const snapshot = executionHistory
    .filter((record) => record.turnMessageId === turnMessageId && record.status === "completed")
    .flatMap(({ artifacts }) => artifacts)
    .find(({ path }) => basename(path) === "TARGET_SNAPSHOT.json" && existsSync(path));
  if (!snapshot) return null;
  const { goOnToBuild } = await import("./generation/node-project.ts");
  return goOnToBuild(host, { sessionId, turnMessageId, workspacePath }, WEBSITE_CLONER_LABEL, dirname(snapshot.path));
}
