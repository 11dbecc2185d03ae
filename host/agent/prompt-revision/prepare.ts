import { existsSync } from "node:fs";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { RevisionError, RevisionResult, RevisionSubject } from "../../../shared/session/prompt-revision.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session } from "../../../shared/session/session.ts";
import { RevisionTargetSelector } from "../../../shared/session/session-requests.ts";
import type { PromptSubmission } from "../../sessions/admission/agent-turn.ts";
import { extractPromptCorvantaSkillInstruction } from "./instruction.ts";

export interface RevisionContext extends Omit<RevisionSubject, "taskId" | "jobId"> {
  taskId?: string | null;
  jobId?: string | null;
  references: readonly { id: string }[];
}

export interface RevisionRequest extends RevisionSubject {
  instruction: string;
  scope: { kind: "full_prompt" };
  quickAction: null;
  referenceRole: null;
}

type SessionRevisions = NonNullable<Session["promptCorvantaRevisionContext"]>;

/** What the skill needs of the studio that made the pictures and videos. */
export interface RevisionStudio {
  /** Null for a context that is not valid. */
  normalizePromptCorvantaRevisionSessionContext(stored: unknown): SessionRevisions | null;
  getPromptCorvantaRevisionTarget(
    revisions: SessionRevisions,
    mediaType: RevisionSubject["mediaType"],
    targetId: string,
  ): { ok: true; target: { context: RevisionContext } } | { ok: false; code: string };
  proposePromptCorvantaRevision(
    context: RevisionContext,
    request: RevisionRequest,
    execution?: RevisionExecution,
  ): Promise<RevisionResult>;
}

/** How an expert's turn wants the proposal made. */
export interface RevisionExecution {
  instructionFacts: readonly string[];
  frozenRoute: FrozenProviderRoute | null;
  frozenVisionRoute: FrozenProviderRoute | null;
  attachments: readonly PromptAttachmentSnapshot[];
  abortSignal?: AbortSignal;
}

export interface PreparedRevision {
  ok: true;
  context: RevisionContext;
  request: RevisionRequest;
  selector: RevisionTargetSelector;
}

export const sessionGone = "原会话已删除或不可用，请返回原会话或重新打开结果后重试。";
const referenceGone = "所选结果的参考素材已删除或不可用，请重新添加参考素材后重试。";

/** Finds the result that is to be revised, or says what stands in the way. */
export function preparePromptCorvantaSkillRevision(
  studio: RevisionStudio | undefined,
  session: Session | undefined,
  { sessionId, prompt, promptCorvantaRevisionTarget: named }: PromptSubmission,
): PreparedRevision | { ok: false; response: RevisionError } {
  const refuse = (message: string, context?: RevisionContext, code?: string) =>
    ({ ok: false, response: createPromptCorvantaSkillError(sessionId, message, context, code) }) as const;

  if (session?.id !== sessionId) return refuse(sessionGone);
  const instruction = extractPromptCorvantaSkillInstruction(prompt);
  if (!instruction) return refuse("请输入具体的调整要求后重试。");
  const revisions = studio?.normalizePromptCorvantaRevisionSessionContext(session.promptCorvantaRevisionContext);
  if (!studio || !revisions) return refuse("当前会话没有可调整的 Prompt 上下文，请重新打开图片或视频结果后重试。");

  const isNamed = named !== undefined && named !== null;
  const [selector, ...others] = isNamed ? [normalizeSelector(named)] : allResults(revisions);
  if (selector === null) return refuse("所选结果标识无效，请重新选择图片或视频结果后重试。");
  if (!selector) return refuse("当前会话没有可调整的结果，请重新打开图片或视频结果后重试。");
  if (others.length > 0) return refuse("当前会话有多个可调整结果，请先明确选择一个图片或视频结果。");

  const found = studio.getPromptCorvantaRevisionTarget(revisions, selector.mediaType, targetIdOf(selector));
  if (!found.ok) {
    if (found.code === "proposal_stale")
      return refuse("这份调整对应较早的 Prompt，请刷新当前结果后重试。", undefined, "stale_context");
    return refuse(
      found.code === "reference_unavailable"
        ? referenceGone
        : "所选结果不存在或已删除，请重新打开图片或视频结果后重试。",
    );
  }
  const { context } = found.target;
  if (hasUnavailableReference(session, context)) return refuse(referenceGone, context);
  if (context.sessionId !== sessionId) return refuse(sessionGone);

  const scope = { kind: "full_prompt" } as const;
  const request = { ...subjectOf(context), instruction, scope, quickAction: null, referenceRole: null };
  return { ok: true, context, request, selector };
}

export function createPromptCorvantaSkillError(
  sessionId: string,
  message: string,
  context?: RevisionContext,
  code = "invalid_request",
): RevisionError {
  const subject = subjectOf(context ?? { contextVersion: 0, mediaType: "image", sessionId, references: [] });
  return { kind: "recoverable_error", ...subject, code, message };
}

export const targetIdOf = (selector: RevisionTargetSelector): string =>
  selector.mediaType === "image" ? selector.taskId : selector.jobId;

function normalizeSelector(value: unknown): RevisionTargetSelector | null {
  return RevisionTargetSelector.safeParse(value).data ?? null;
}

function allResults({ imageTasks, videoJobs }: SessionRevisions): RevisionTargetSelector[] {
  return [
    ...Object.keys(imageTasks).map((taskId) => ({ mediaType: "image", taskId, jobId: null }) as const),
    ...Object.keys(videoJobs).map((jobId) => ({ mediaType: "video", taskId: null, jobId }) as const),
  ];
}

function hasUnavailableReference({ attachmentMemory = [] }: Session, { references }: RevisionContext): boolean {
  return references.some(
    ({ id }) => !existsSync(attachmentMemory.find((attachment) => attachment.id === id)?.path ?? ""),
  );
}

function subjectOf({
  contextVersion,
  mediaType,
  sessionId,
  taskId = null,
  jobId = null,
}: RevisionContext): RevisionSubject {
  const isImage = mediaType === "image";
  return { contextVersion, mediaType, sessionId, taskId: isImage ? taskId : null, jobId: isImage ? null : jobId };
}
