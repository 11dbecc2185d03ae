import type { LlmWikiPromoteSourcesRequest } from "../../../../shared/knowledge/sources.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { buildWriteApproval, forgetProposals, stageKnowledgeApproval } from "../approvals/write-approval.ts";
import { textsOf } from "../sources/operations.ts";
import { readSourceManifest } from "../sources/source-manifest.ts";
import { promotableSources, proposePromotion } from "./propose-promotion.ts";
import { tagSources } from "./tag-sources.ts";

/** Asks in the viewed thread, also under full access: the panel waits for that approval. */
export async function promoteLlmWikiSources(
  host: CorvantaBackendHost,
  request: LlmWikiPromoteSourcesRequest,
): Promise<SessionResponse> {
  const { id: sessionId } = host.sessions.get(host.activeSessionId ?? "") ?? host.createSessionDraft();
  const before = obstacleIn(host, sessionId);
  if (before) throw new Error(before);

  const sourceIds = textsOf(request.sourceIds);
  const { sources } = await readSourceManifest(host.knowledgeBaseVaultDir);
  const taggings = await tagSources(host, promotableSources(sources, sourceIds));
  const write = await proposePromotion(host, { sourceIds, taggings, builtAt: nowIso() });
  if (!write) return currentResponse(host, sessionId);

  // Tagging takes a while, in which the user can use the thread.
  const after = obstacleIn(host, sessionId);
  if (!after) return stageKnowledgeApproval(host, buildWriteApproval(sessionId, write, null));
  forgetProposals(host, write);
  throw new Error(after);
}

/** A thread holds one approval, so ours would be taken for another, or be replaced by that of a running turn. */
function obstacleIn(host: CorvantaBackendHost, sessionId: string): string | null {
  if (pendingApprovalOf(host, sessionId)) return "请先处理当前会话中等待确认的操作。";
  const isAtWork = host.operationIdBySession.has(sessionId) || host.userPausedSessions.has(sessionId);
  return isAtWork ? "当前会话还有未完成的任务，请等它完成，或换一个会话再入库。" : null;
}
