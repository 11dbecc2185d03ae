import { existsSync } from "node:fs";
import { basename, dirname } from "node:path";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { WEBSITE_CLONER_LABEL } from "./approval-texts.ts";

/**
 * A clone that was stopped after its project was written goes on at the build, instead of being captured and paid for
 * a second time. Null if the turn has written none.
 */
export async function resumeWrittenClone(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string,
): Promise<SessionResponse | null> {
  const { executionHistory, workspacePath } = requireSession(host, sessionId);
  const snapshot = executionHistory
    .filter((record) => record.turnMessageId === turnMessageId && record.status === "completed")
    .flatMap(({ artifacts }) => artifacts)
    .find(({ path }) => basename(path) === "TARGET_SNAPSHOT.json" && existsSync(path));
  if (!snapshot) return null;
  const { goOnToBuild } = await import("./generation/node-project.ts");
  return goOnToBuild(host, { sessionId, turnMessageId, workspacePath }, WEBSITE_CLONER_LABEL, dirname(snapshot.path));
}
