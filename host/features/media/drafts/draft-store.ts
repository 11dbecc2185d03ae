// Keeps a studio's unsent draft in its thread. Who may do so is decided before, in the operations.
import { isAbsolute } from "node:path";
import { draftSessionId, targetIdOf } from "../../../../shared/media/revision/identity.ts";
import type { PromptCorvantaRevisionContext } from "../../../../shared/media/revision/records.ts";
import {
  revisionsOf,
  upsertPromptCorvantaRevisionTarget,
  withTarget,
} from "../../../../shared/media/targets/change-targets.ts";
import {
  normalizePromptCorvantaVideoDraftSource,
  storedTarget,
} from "../../../../shared/media/targets/read-targets.ts";
import type { DraftFailure, SaveDraftRequest, SavedDraft } from "../../../../shared/media/targets/records.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { isNonBlank, isText } from "../../../../shared/rules.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { nowIso } from "../../../core/clock.ts";
import { textStart } from "../../../core/cut-text.ts";
import { statsOf } from "../../../core/path-identity.ts";
import { withMediaOwner } from "../../../core/records/media-draft-owners.ts";
import { createRuntimeSummary } from "../../../core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../../../core/records/session-builders.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

const failure = (code: DraftFailure["code"], message: string): DraftFailure => ({ ok: false, code, message });

export const INVALID_CONTEXT = failure("context_invalid", "Prompt 草稿上下文无效，请重新打开创作页。");
export const THREAD_GONE = failure("session_unavailable", "原创作线程已不可用，请重新打开创作页。");
export const TARGET_GONE = failure("target_unavailable", "所选 Prompt 草稿已不可用，请重新打开创作页。");
export const FOREIGN_ACCOUNT = failure("session_unavailable", "当前账号无法保存此草稿，请切回原账号或新建草稿。");
const REFERENCE_INVALID = failure("reference_unavailable", "参考素材已删除或不可用，请重新选择。");
const NOT_WRITTEN = failure("storage_failed", "草稿暂时无法写入磁盘，请检查剩余空间后重试。");

/** The context has been checked. With an owner the draft belongs to that account from now on. */
export async function storeDraft(
  host: CorvantaBackendHost,
  request: SaveDraftRequest,
  owner?: string,
): Promise<SavedDraft> {
  const { context, videoDraftSource } = request;
  const thread = host.sessions.get(context.sessionId) ?? newDraftSession(host, context);
  if (!thread) return THREAD_GONE;
  const before = withCurrentTitle(thread, context);
  const files = attachmentsOf(request);
  if (!files) return REFERENCE_INVALID;

  const outdated = [...files.map(({ id }) => id), ...removedReferenceIds(before, context)];
  const kept = (before.attachmentMemory ?? []).filter(({ id }) => !outdated.includes(id));
  const withFiles = { ...before, attachmentMemory: [...kept, ...files] };
  let session = upsertPromptCorvantaRevisionTarget(withFiles, context, Date.now(), videoDraftSource);
  let target = storedTarget(revisionsOf(session), context.mediaType, targetIdOf(context));
  // An upsert that refuses says nothing, and leaves the earlier draft.
  const source = videoDraftSource && JSON.stringify(normalizePromptCorvantaVideoDraftSource(videoDraftSource));
  if (!target || (source !== undefined && source !== JSON.stringify(target.source))) return INVALID_CONTEXT;
  if (context.mediaType === "image" && target.context.contextVersion !== context.contextVersion) {
    // The image studio counts its versions itself, and takes no answer with another.
    const { proposal: _ofOtherVersion, ...rest } = target;
    target = { ...rest, context };
    session = withTarget(session, target);
  }

  if (owner) {
    const identity = [context.sessionId, context.mediaType, targetIdOf(context)] as const;
    host.velmoraMediaDraftOwners = withMediaOwner(host.velmoraMediaDraftOwners, identity, owner);
  }
  putSession(host, session);
  const saved = { ok: true, context: target.context } as const;
  return host.saved().then(
    () => saved,
    () => NOT_WRITTEN,
  );
}

export function putSession(host: CorvantaBackendHost, session: Session): void {
  host.sessions.set(session.id, session);
  host.openSessionRuntime(session);
  host.upsertRecentSession(session, nowIso());
}

/** Null for any thread but the target's own draft thread: one that the user has deleted doesn't come back. */
function newDraftSession(host: CorvantaBackendHost, context: PromptCorvantaRevisionContext): Session | null {
  const { sessionId: id, mediaType } = context;
  if (id !== draftSessionId(mediaType, targetIdOf(context))) return null;
  const { name: projectName, path: workspacePath } = host.activeProject;
  return {
    ...buildEmptyInitialSession({ id, projectName, workspacePath, runtimeSummary: createRuntimeSummary("draft") }),
    title: titleOf(context),
    summary: summaryOf(context),
  };
}

const summaryOf = ({ mediaType }: PromptCorvantaRevisionContext) => (mediaType === "image" ? "图片草稿" : "视频草稿");

const titleOf = (context: PromptCorvantaRevisionContext) =>
  `Prompt Corvanta · ${textStart(oneLine(context.prompt), 36) || summaryOf(context)}`;

/** A draft is first saved after a few words. A title that the user has given stays. */
function withCurrentTitle(session: Session, context: PromptCorvantaRevisionContext): Session {
  const earlier = storedTarget(revisionsOf(session), context.mediaType, targetIdOf(context))?.context;
  return earlier && session.title === titleOf(earlier) ? { ...session, title: titleOf(context) } : session;
}

/** Left in the thread's memory, they would still count as attached. Other threads share it between their targets. */
function removedReferenceIds(session: Session, context: PromptCorvantaRevisionContext): string[] {
  const targetId = targetIdOf(context);
  if (session.id !== draftSessionId(context.mediaType, targetId)) return [];
  const earlier = storedTarget(revisionsOf(session), context.mediaType, targetId)?.context.references ?? [];
  return earlier.map(({ id }) => id).filter((id) => !context.references.some((kept) => kept.id === id));
}

/** A file that has gone doesn't keep the prompt from being saved; a revision names it. The roles are in the context. */
function attachmentsOf({ context, referenceFiles = [] }: SaveDraftRequest): PromptAttachmentSnapshot[] | null {
  if (!Array.isArray(referenceFiles) || !referenceFiles.every((file) => isText(file?.path) && isAbsolute(file.path)))
    return null;
  return context.references.flatMap(({ id, kind, mimeType = null }) => {
    const file = referenceFiles.find(({ clientReferenceId }) => clientReferenceId === id);
    if (!file) return [];
    const { path } = file;
    const name = isNonBlank(file.name) ? file.name : displayNameForPath(path);
    return {
      id,
      name,
      path,
      kind: kind === "image" ? "image" : "file",
      source: "picker",
      mimeType,
      size: statsOf(path)?.size ?? null,
    };
  });
}
