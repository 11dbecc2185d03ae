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
import { isVelmoraMediaDraftOwners } from "../../../core/records/media-draft-owners.ts";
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
  const request = { ...raw, context };
  if (!("billingMode" in context.settings)) {
    return ownsThread(host, context, null) ? storeDraft(host, request) : FOREIGN_ACCOUNT;
  }

  // A key that can't be read is nobody's.
  const readOwner = () => host.currentVelmoraOwner().catch(() => null);
  const identity = JSON.stringify([context.sessionId, context.mediaType, targetIdOf(context)]);
  const owner = await readOwner();
  const mayBind = owner && (await readOwner()) === owner && mayOwn(host, context, identity, owner);
  return mayBind ? storeDraft(host, request, { identity, owner }) : FOREIGN_ACCOUNT;
}

function mayOwn(
  host: CorvantaBackendHost,
  context: PromptCorvantaRevisionContext,
  identity: string,
  owner: string,
): boolean {
  if (host.disposed || host.velmoraMediaDraftOwnersBlocked || host.velmoraMediaReceiptsBlocked) return false;
  const owners = host.velmoraMediaTargetOwners(context.sessionId, context.mediaType, targetIdOf(context));
  // One entry too many, or one whose id the table doesn't take, would make every later save fail.
  const isStorable =
    identity in host.velmoraMediaDraftOwners ||
    isVelmoraMediaDraftOwners({ ...host.velmoraMediaDraftOwners, [identity]: owner });
  return isStorable && ownsThread(host, context, owner) && owners.every((other) => other === owner);
}

function ownsThread(
  host: CorvantaBackendHost,
  { sessionId }: PromptCorvantaRevisionContext,
  owner: string | null,
): boolean {
  const session = host.sessions.get(sessionId);
  return !session || host.velmoraMediaSessionOwned(session, owner);
}

export function dismissPromptCorvantaRevisionDraft(
  host: CorvantaBackendHost,
  { sessionId, mediaType, taskId, jobId }: DismissDraftRequest,
): DismissedDraft {
  const targetId = mediaType === "image" ? jobId === null && taskId : mediaType === "video" && taskId === null && jobId;
  if (!targetId || sessionId !== draftSessionId(mediaType, targetId)) return THREAD_GONE;
  const session = host.sessions.get(sessionId);
  const dismissed = session && dismissPromptCorvantaRevisionTarget(session, mediaType, targetId);
  if (!dismissed) return TARGET_GONE;
  putSession(host, dismissed);
  host.schedulePersist();
  return { ok: true };
}
