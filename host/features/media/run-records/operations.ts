/*
 * Offers the run records of a thread's media targets to the knowledge base. A request to remember
 * a direction passes a series of checks, each with its own error, and then the target's record
 * with the direction at its end is staged for approval; the write itself isn't done here. The
 * other two functions build records from the session alone and have no effect on it.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { DIRECTION_LABELS, type Direction } from "../../../../shared/media/directions.ts";
import { normalizePromptCorvantaRevisionContext } from "../../../../shared/media/revision/context.ts";
import { normalizePromptCorvantaRevisionSessionContext } from "../../../../shared/media/targets/read-targets.ts";
import { nonEmptyText } from "../../../../shared/schemas.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import type { KnowledgeBaseWritePlan } from "../../../agent/plans/plan-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import type { AgentRunRecord } from "../../knowledge/intents/agent-run-note.ts";
import { sessionRecord, targetRecords } from "./session-record.ts";
import { RUN_ARTICLE_PREFIX, recordForTarget, usableTarget } from "./target-record.ts";

const confirmed = {
  intent: z.literal("remember_this_direction"),
  confirmed: z.literal(true),
  direction: z.enum(Object.keys(DIRECTION_LABELS) as Direction[]),
  sessionId: nonEmptyText,
};
/**
 * The id of the other media type must be null and extra members are refused, so a parsed request
 * can serve directly as the selector of its target.
 */
const RememberDirectionRequest = z.discriminatedUnion("mediaType", [
  z.strictObject({ ...confirmed, mediaType: z.literal("image"), taskId: nonEmptyText, jobId: z.null() }),
  z.strictObject({ ...confirmed, mediaType: z.literal("video"), taskId: z.null(), jobId: nonEmptyText }),
]);

/** Asks the user whether the target's record, with the direction of its adjustment, goes into the knowledge base. */
export async function rememberPromptCorvantaDirection(
  host: CorvantaBackendHost,
  raw: unknown,
): Promise<SessionResponse> {
  // Parsing doesn't throw: data is undefined for a request that doesn't fit, and the next line
  // turns that into a message for the user.
  const request = RememberDirectionRequest.safeParse(raw).data;
  if (!request) throw new Error("保存创作记录请求尚未确认或格式无效。");
  if (!host.pluginRegistry.plugins.some(({ id, status }) => id === "plugin-doz-ariz" && status === "enabled")) {
    throw new Error("DOZ Ariz 未启用，无法保存创作记录。");
  }
  const session = host.sessions.get(request.sessionId);
  if (!session || !normalizePromptCorvantaRevisionSessionContext(session.promptCorvantaRevisionContext).ok) {
    throw new Error("Prompt 草稿已不可用，无法发起记忆审批。");
  }
  // Looked up before the strict check, so that a missing draft and an incomplete one get different
  // messages.
  const target = usableTarget(session, request);
  if (!target) throw new Error("所选 Prompt 草稿已不可用，无法发起记忆审批。");
  // The strict check refuses a video draft that is still incomplete.
  const record = normalizePromptCorvantaRevisionContext(target.context).ok && recordForTarget(session, request);
  if (!record) throw new Error("本次创作记录无法进入知识库审批。");
  // The page would open the waiting approval as if it were this one.
  if (pendingApprovalOf(host, session.id)) throw new Error("请先处理当前会话中等待确认的操作。");

  const { articleId, title, tags } = record;
  const direction = [
    "## 本次调整方向",
    "仅记录本次创作，不代表长期偏好或项目结论。",
    `- ${DIRECTION_LABELS[request.direction]}`,
  ];
  // Replaces the whole article, so a later approval for the same article id drops the direction
  // saved before. The empty last entry ends the content with a line break.
  const write = { title, mode: "replace", content: [record.content, ...direction, ""].join("\n"), tags } as const;
  const id = `prompt-corvanta-memory-${randomUUID()}`;
  const toolCall = { id, name: "kb_propose_write", input: { article_id: articleId, ...write } };
  // The call's input and the plan spread the same write, so title, mode, content and tags can't
  // differ between them.
  const plan = { type: "kb_propose_write", toolCall, articleId, heading: null, ...write } as const;
  return host.stageKnowledgeBaseWriteApproval(session, plan, null);
}

/** A model that writes one of the thread's run records gets the recorded facts in place of its own account of them. */
export function normalizeAgentRunWrite(
  _host: CorvantaBackendHost,
  session: Session,
  { articleId }: KnowledgeBaseWritePlan,
): Partial<KnowledgeBaseWritePlan> | null {
  if (!articleId.startsWith(RUN_ARTICLE_PREFIX)) return null;
  // Record ids carry no extension, so "…-draft-cat.md" has to lose its ending before it can match.
  const named = targetRecords(session).find((record) => record.articleId === articleId.replace(/\.md$/, ""));
  // An id under the prefix that fits no target gets the record of the whole thread.
  const record = named ?? sessionRecord(session);
  // The spread brings the record's own articleId along, so such a write also moves to the thread's
  // article. Without a target in the thread the result is null.
  return record && { ...record, mode: "replace", heading: null };
}

/** Null for a thread without image tasks and video jobs. */
export function buildPromptCorvantaAgentRunRecord(_host: CorvantaBackendHost, session: Session): AgentRunRecord | null {
  return sessionRecord(session);
}
