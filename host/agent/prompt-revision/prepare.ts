/*
 * Turns the text of a revision command into a request for one stored result, or into a refusal
 * that the caller can hand back as it stands. The work is a chain of guards: session, instruction,
 * stored context, selector, target, and last the reference files on disk. The first guard that
 * fails ends the chain with an error, so each later step can rely on the earlier ones. Nothing is
 * changed in the session.
 */
import { existsSync } from "node:fs";
import { claimedIdentity, identityOf } from "../../../shared/media/revision/identity.ts";
import type {
  PromptCorvantaRevisionContext,
  RevisionError,
  RevisionErrorCode,
} from "../../../shared/media/revision/records.ts";
import { type CheckedRequest, fullPromptRequest } from "../../../shared/media/revision/request.ts";
import { revisionError } from "../../../shared/media/revision/response.ts";
import {
  getPromptCorvantaRevisionTarget,
  normalizePromptCorvantaRevisionSessionContext,
  targetIdOfSelector,
  targetSelectors,
} from "../../../shared/media/targets/read-targets.ts";
import { RevisionTargetSelector } from "../../../shared/session/queue/submission.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { PromptSubmission } from "../../sessions/admission/agent-turn.ts";
import { extractPromptCorvantaSkillInstruction } from "./instruction.ts";

export type PreparedRevision = CheckedRequest & { ok: true };

export const sessionGone = "原会话已删除或不可用，请返回原会话或重新打开结果后重试。";
const referenceGone = "所选结果的参考素材已删除或不可用，请重新添加参考素材后重试。";

/** Finds the result that is to be revised, or says what stands in the way. */
export function preparePromptCorvantaSkillRevision(
  session: Session | undefined,
  { sessionId, prompt, promptCorvantaRevisionTarget: named }: PromptSubmission,
): PreparedRevision | { ok: false; response: RevisionError } {
  const refuse = (message: string, context?: PromptCorvantaRevisionContext, code?: RevisionErrorCode) =>
    ({ ok: false, response: createPromptCorvantaSkillError(sessionId, message, context, code) }) as const;

  // A session that is undefined fails this comparison too, so from here on the session is known to
  // exist.
  if (session?.id !== sessionId) return refuse(sessionGone);
  const instruction = extractPromptCorvantaSkillInstruction(prompt);
  if (!instruction) return refuse("请输入具体的调整要求后重试。");
  const stored = normalizePromptCorvantaRevisionSessionContext(session.promptCorvantaRevisionContext);
  if (!stored.ok) return refuse("当前会话没有可调整的 Prompt 上下文，请重新打开图片或视频结果后重试。");

  const isNamed = named !== undefined && named !== null;
  // A target named by the submission wins, and the stored context is then not searched for others.
  // An invalid name gives null and an empty context gives undefined, which the next two checks
  // tell apart. Two stored results leave one in others, and the user has to choose.
  const [selector, ...others] = isNamed ? [normalizeSelector(named)] : targetSelectors(stored.context);
  if (selector === null) return refuse("所选结果标识无效，请重新选择图片或视频结果后重试。");
  if (!selector) return refuse("当前会话没有可调整的结果，请重新打开图片或视频结果后重试。");
  if (others.length > 0) return refuse("当前会话有多个可调整结果，请先明确选择一个图片或视频结果。");

  const found = getPromptCorvantaRevisionTarget(stored.context, selector.mediaType, targetIdOfSelector(selector));
  if (!found.ok) {
    // Only this case gets the code "stale_context"; the other refusals here keep the default
    // "invalid_request".
    if (found.code === "proposal_stale")
      return refuse("这份调整对应较早的 Prompt，请刷新当前结果后重试。", undefined, "stale_context");
    return refuse(
      found.code === "reference_unavailable"
        ? referenceGone
        : "所选结果不存在或已删除，请重新打开图片或视频结果后重试。",
    );
  }
  const { context } = found.target;
  // The context goes along, so the error carries the identity of the result found and not just the
  // session id.
  if (hasUnavailableReference(session, context)) return refuse(referenceGone, context);
  if (context.sessionId !== sessionId) return refuse(sessionGone);
  return { ok: true, context, request: fullPromptRequest(context, instruction) };
}

export function createPromptCorvantaSkillError(
  sessionId: string,
  message: string,
  context?: PromptCorvantaRevisionContext,
  code: RevisionErrorCode = "invalid_request",
): RevisionError {
  return revisionError(context ? identityOf(context) : claimedIdentity({ sessionId }), code, message);
}

function normalizeSelector(value: unknown): RevisionTargetSelector | null {
  return RevisionTargetSelector.safeParse(value).data ?? null;
}

function hasUnavailableReference(
  { attachmentMemory = [] }: Session,
  { references }: PromptCorvantaRevisionContext,
): boolean {
  // One reference without its file is enough to refuse, while a result without references passes.
  return references.some(
    ({ id }) => !existsSync(attachmentMemory.find((attachment) => attachment.id === id)?.path ?? ""),
  );
}
