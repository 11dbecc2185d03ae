import type {
  LlmWikiPromoteSourcesRequest,
  LlmWikiPromoteSourcesResponse,
} from "../../../../shared/knowledge/sources.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { buildWriteApproval, forgetProposals, stageKnowledgeApproval } from "../approvals/write-approval.ts";
import { textsOf } from "../sources/operations.ts";
import { readSourceManifest } from "../sources/source-manifest.ts";
import { promotableSources, proposePromotion } from "./propose-promotion.ts";
import { tagSources } from "./tag-sources.ts";

type Obstacle = NonNullable<LlmWikiPromoteSourcesResponse["obstacle"]>;

/** Asks also under full access: the panel waits for that approval. */
export async function promoteLlmWikiSources(
  host: CorvantaBackendHost,
  request: LlmWikiPromoteSourcesRequest,
): Promise<LlmWikiPromoteSourcesResponse> {
  const named = host.sessions.get(request.sessionId ?? "") ?? host.sessions.get(host.activeSessionId ?? "");
  const { id: sessionId } = named ?? host.createSessionDraft();
  const refuse = (obstacle: Obstacle) => ({ ...currentResponse(host, sessionId), obstacle });
  const before = obstacleIn(host, sessionId);
  if (before) return refuse(before);

  const sourceIds = textsOf(request.sourceIds);
  const { sources } = await readSourceManifest(host.knowledgeBaseVaultDir);
  const { write, isStopped } = await host.sourceWork.run("tagging", async (control) => {
    const taggings = await tagSources(host, promotableSources(sources, sourceIds), control);
    if (control.signal.aborted) return { write: null, isStopped: true };
    const write = await proposePromotion(host, { sourceIds, taggings, builtAt: nowIso() });
    return { write, isStopped: control.signal.aborted };
  });
  if (!write) return isStopped ? refuse("stopped") : currentResponse(host, sessionId);

  // Tagging takes a while, in which the user can use the thread.
  const after = isStopped ? "stopped" : obstacleIn(host, sessionId);
  if (!after) return stageKnowledgeApproval(host, buildWriteApproval(sessionId, write, null));
  forgetProposals(host, write);
  return refuse(after);
}

/** A thread holds one approval, so ours would be taken for another, or be replaced by that of a running turn. */
function obstacleIn(host: CorvantaBackendHost, sessionId: string): Obstacle | null {
  if (pendingApprovalOf(host, sessionId)) return "approval_pending";
  const isAtWork = host.operationIdBySession.has(sessionId) || host.userPausedSessions.has(sessionId);
  return isAtWork ? "thread_busy" : null;
}
