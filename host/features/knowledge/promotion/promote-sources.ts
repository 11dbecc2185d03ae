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
  const { write, isStopped, failure } = await host.sourceWork.run("tagging", async (control) => {
    const { taggings, failure } = await tagSources(host, promotableSources(sources, sourceIds), control);
    if (control.signal.aborted) return { write: null, isStopped: true };
    const write = await proposePromotion(host, { sourceIds, taggings, taggingFailure: failure, builtAt: nowIso() });
    return { write, isStopped: control.signal.aborted, failure };
  });
  if (!write && isStopped) return refuse("stopped");
  // Only articles that were to get their tags are left out for want of them.
  if (!write) return failure ? refuse("not_tagged") : currentResponse(host, sessionId);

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
