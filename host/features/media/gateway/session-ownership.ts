// Whose the paid media in a thread are: a studio shows an account only its own.

import { velmoraBillingContract } from "../../../../shared/account/media-billing.ts";
import { type MediaKind, velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { VelmoraMediaReceipt } from "../../../core/records/media-receipt-state.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { fingerprintOfOwnerId } from "./execution-context.ts";
import { galleryItemsOf } from "./gallery-session.ts";

interface MediaTarget {
  mediaType: MediaKind;
  id: string;
  settings: Record<string, unknown>;
}

/** The relay offers this model under the same name. */
const SHARED_MODEL = "gemini-nano-banana-2.1";

/** Every change replaces the list of receipts, so an index of one never gets stale. */
const indexes = new WeakMap<object, Map<string, VelmoraMediaReceipt[]>>();

/**
 * The index is built on the first lookup after a change and shared by all threads until the list
 * is replaced. The weak map lets an old index go together with its list.
 */
export function receiptsOfSession(host: CorvantaBackendHost, sessionId: string): VelmoraMediaReceipt[] {
  const { receipts } = host.velmoraMediaReceipts;
  if (!indexes.has(receipts))
    indexes.set(
      receipts,
      Map.groupBy(receipts, (receipt) => receipt.sessionId),
    );
  return indexes.get(receipts)!.get(sessionId) ?? [];
}

/** The fingerprint of every record that ties the target to an account, repeats included. */
export function velmoraMediaTargetOwners(
  host: CorvantaBackendHost,
  sessionId: string,
  mediaType: MediaKind,
  targetId: string,
): string[] {
  const receipts = receiptsOfSession(host, sessionId).filter(
    ({ kind, logicalTaskId }) => kind === mediaType && logicalTaskId === targetId,
  );
  // The key is the JSON text of the three parts, such as `["s1","image","t1"]`.
  // `velmoraMediaSessionOwned` relies on this form and order when it searches by thread.
  const draftOwner = host.velmoraMediaDraftOwners[JSON.stringify([sessionId, mediaType, targetId])];
  const queued =
    mediaType === "image"
      ? [...host.velmoraAcceptedImages.values()]
          .filter(({ context }) => context.sessionId === sessionId && context.logicalTaskId === targetId)
          .map(({ context }) => context.ownerFingerprint)
      : host.promptCorvantaVideoGenerationQueue
          .snapshot()
          .jobs.filter((job) => job.sessionId === sessionId && job.id === targetId)
          .map(({ ownerId }) => fingerprintOfOwnerId(ownerId));
  // Drops the missing draft owner and any queue owner that yields no fingerprint, so an empty
  // result means that no record names an account.
  return [...receipts.map(({ ownerFingerprint }) => ownerFingerprint), draftOwner, ...queued].filter(isText);
}

/**
 * True only if each draft and each paid target of the thread belongs to `owner`. A thread with
 * neither passes for everyone, also when `owner` is null.
 */
export function velmoraMediaSessionOwned(host: CorvantaBackendHost, session: Session, owner: string | null): boolean {
  const { velmoraMediaDraftOwners: drafts, velmoraMediaDraftOwnersBlocked, velmoraMediaReceiptsBlocked } = host;
  // The closing quote and comma end the id: thread `s1` gives `["s1",`, which matches its own keys
  // but not those of `s10`.
  const keyStart = `[${JSON.stringify(session.id)},`;
  const draftKeys = Object.keys(drafts).filter((key) => key.startsWith(keyStart));
  // Drafts are judged by themselves, so one of another account hides the thread even if no target
  // refers to it. While draft owners are blocked, any draft does.
  if (draftKeys.some((key) => velmoraMediaDraftOwnersBlocked || drafts[key] !== owner)) return false;
  return targetsOf(session).every(({ mediaType, id, settings }) => {
    const model = isText(settings.model) ? velmoraMediaModel(settings.model) : undefined;
    const isGateway = settings.providerId === "velmora";
    // Tests for the key and not the value, so damaged billing settings still count as paid and go
    // through the stricter checks.
    const isBilled = "billingMode" in settings || "billingVersion" in settings;
    // Targets without any sign of the gateway are free to show. A gateway model's name is such a
    // sign, except for the shared one, which proves nothing alone.
    if (!isBilled && !isGateway && (!model || model.id === SHARED_MODEL)) return true;
    // Ownership can't be proven from blocked records, so a paid target then hides its thread.
    if (velmoraMediaDraftOwnersBlocked || velmoraMediaReceiptsBlocked) return false;
    const isWellFormed =
      velmoraBillingContract(settings) === "velmora" &&
      model?.kind === mediaType &&
      (mediaType === "image" || isGateway);
    const owners = velmoraMediaTargetOwners(host, session.id, mediaType, id);
    // The length is checked because `every` is true for an empty list. Owners A, A pass for A; A,
    // B pass for nobody; and a null `owner` matches no fingerprint.
    return isWellFormed && owners.length > 0 && owners.every((fingerprint) => fingerprint === owner);
  });
}

/** Reads the stored targets as they are: one that is not valid must still hide its thread. */
function targetsOf(session: Session): MediaTarget[] {
  const { imageTasks, videoJobs } = session.promptCorvantaRevisionContext ?? {};
  return (["image", "video"] as const).flatMap((mediaType) => {
    const stored: unknown[] = Object.values((mediaType === "image" ? imageTasks : videoJobs) ?? {});
    const contexts = stored
      .filter(isRecord)
      .map(({ context }) => context)
      .filter(isRecord);
    // A missing id becomes the text `undefined` and is not skipped, so the target still has to
    // find an owner. Only entries without a settings record are left out.
    return [
      ...contexts.map(({ taskId, jobId, settings }) => ({
        id: String(mediaType === "image" ? taskId : jobId),
        settings,
      })),
      ...galleryItemsOf(session, mediaType).map(({ id, promptCorvanta }) => ({ id, settings: promptCorvanta })),
    ].flatMap(({ id, settings }) => (isRecord(settings) ? [{ mediaType, id, settings }] : []));
  });
}

/**
 * Threads that are unknown or not owned are left out without a word, so the result can be shorter
 * than `sessionIds`. Those that remain keep the order asked for.
 */
export async function readPromptCorvantaMediaSessions(
  host: CorvantaBackendHost,
  sessionIds: string[],
): Promise<Session[]> {
  if (!Array.isArray(sessionIds)) return [];
  // Without a readable account only the threads without paid media are shown.
  const readOwner = () => host.currentVelmoraOwner().catch(() => null);
  const first = await readOwner();
  // Two reads that differ mean that the account is just changing. Neither is used then, and the
  // null owner hides the threads with paid media.
  const owner = (await readOwner()) === first ? first : null;
  // Ownership is checked before the runtime is attached, and the caller gets a clone that it can
  // change without touching the host's session.
  const copies = await mapInSlices(sessionIds, (id) => {
    const session = host.sessions.get(id);
    return session && velmoraMediaSessionOwned(host, session, owner)
      ? [structuredClone(host.attachRuntime(session))]
      : [];
  });
  return copies.flat();
}
