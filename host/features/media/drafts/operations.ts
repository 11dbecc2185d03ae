/*
 * Decides who may save or dismiss a media draft, and leaves building and storing the session to
 * the draft store. A save has its context normalized first; then a draft without a billing mode
 * only needs a thread that no account holds, while a billed one must be bound to the current
 * account. Dismissing works only in the target's own draft thread.
 */
import { normalizePromptCorvantaRevisionContext } from "../../../../shared/media/revision/context.ts";
import { draftSessionId, targetIdOf } from "../../../../shared/media/revision/identity.ts";
import type { PromptCorvantaRevisionContext } from "../../../../shared/media/revision/records.ts";
import { dismissPromptCorvantaRevisionTarget } from "../../../../shared/media/targets/change-targets.ts";
import type {
  DismissDraftRequest,
  DismissedDraft,
  SaveDraftRequest,
  SavedDraft,
} from "../../../../shared/media/targets/records.ts";
import { isVelmoraMediaDraftOwners, withMediaOwner } from "../../../core/records/media-draft-owners.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { FOREIGN_ACCOUNT, INVALID_CONTEXT, putSession, storeDraft, TARGET_GONE, THREAD_GONE } from "./draft-store.ts";

/** A draft that the gateway would bill belongs to the account that saves it. */
export async function persistPromptCorvantaMediaDraft(
  host: CorvantaBackendHost,
  raw: SaveDraftRequest,
): Promise<SavedDraft> {
  const checked = normalizePromptCorvantaRevisionContext(raw?.context, { allowIncompleteVideoDraft: true });
  if (!checked.ok) return INVALID_CONTEXT;
  const { context } = checked;
  // From here on only the normalized context is used. The reference files are still as they were
  // sent; storeDraft checks them.
  const request = { ...raw, context };
  if (!("billingMode" in context.settings)) {
    return ownsThread(host, context, null) ? storeDraft(host, request) : FOREIGN_ACCOUNT;
  }

  // A key that can't be read is nobody's.
  const readOwner = () => host.currentVelmoraOwner().catch(() => null);
  const owner = await readOwner();
  // The owner is read twice, so an account that changes in between is refused. After the second
  // read nothing waits until storeDraft has put the session in place, so what mayOwn checked still
  // holds when the draft is stored.
  const mayBind = owner && (await readOwner()) === owner && mayOwn(host, context, owner);
  return mayBind ? storeDraft(host, request, owner) : FOREIGN_ACCOUNT;
}

function mayOwn(host: CorvantaBackendHost, context: PromptCorvantaRevisionContext, owner: string): boolean {
  if (host.disposed || host.velmoraMediaDraftOwnersBlocked || host.velmoraMediaReceiptsBlocked) return false;
  const target = [context.sessionId, context.mediaType, targetIdOf(context)] as const;
  // A target with no recorded owner gives an empty list, which passes the every() below: that is
  // how a first save claims it.
  const owners = host.velmoraMediaTargetOwners(...target);
  // An entry whose id the table doesn't take would make every later save fail.
  return (
    isVelmoraMediaDraftOwners(withMediaOwner({}, target, owner)) &&
    ownsThread(host, context, owner) &&
    owners.every((other) => other === owner)
  );
}

function ownsThread(
  host: CorvantaBackendHost,
  { sessionId }: PromptCorvantaRevisionContext,
  owner: string | null,
): boolean {
  const session = host.sessions.get(sessionId);
  // A thread that doesn't exist yet has no owner to offend; storeDraft decides whether it may be
  // created.
  return !session || host.velmoraMediaSessionOwned(session, owner);
}

export function dismissPromptCorvantaRevisionDraft(
  host: CorvantaBackendHost,
  { sessionId, mediaType, taskId, jobId }: DismissDraftRequest,
): DismissedDraft {
  // An image is named by its task alone and a video by its job alone. An image request with taskId
  // "cat" and jobId null gives "cat"; with a jobId as well it gives false and is refused.
  const targetId = mediaType === "image" ? jobId === null && taskId : mediaType === "video" && taskId === null && jobId;
  if (!targetId || sessionId !== draftSessionId(mediaType, targetId)) return THREAD_GONE;
  const session = host.sessions.get(sessionId);
  const dismissed = session && dismissPromptCorvantaRevisionTarget(session, mediaType, targetId);
  if (!dismissed) return TARGET_GONE;
  putSession(host, dismissed);
  // Unlike a save, this doesn't wait for the disk: ok means that the session in memory has
  // changed.
  host.schedulePersist();
  return { ok: true };
}
