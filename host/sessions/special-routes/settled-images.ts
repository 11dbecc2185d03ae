/*
 * Turns a finished image gallery into the closing step of the route that ordered it. Each route's
 * adapter works out which gallery id or prefix is its own and hands that to
 * `adaptSettledImageLifecycle`, which checks state, turn and items. If the session is still
 * executing, the gallery decides between completed and failed; otherwise the session's summary
 * stands.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session } from "../../../shared/session/session.ts";
import { nowIso } from "../../core/clock.ts";
import {
  currentTurn,
  isSettled,
  latestGallery,
  outcomeWord,
  type SpecialRouteEvent,
  specialRouteLifecycleEvent,
} from "./lifecycle-event.ts";

interface ImageRouteIdentity {
  operationId: string;
  turnMessageId?: string | null;
  title: string;
  galleryId?: string;
  /** Takes the place of the id where the gallery's full id is not known beforehand. */
  galleryPrefix?: string;
}

/** The step of a finished image gallery; a session still at work is settled by the gallery's outcome. */
export function adaptSettledImageLifecycle(session: Session, identity: ImageRouteIdentity): SpecialRouteEvent | null {
  const { operationId, turnMessageId, title, galleryId, galleryPrefix } = identity;
  const { state } = session.runtimeSummary;
  if (state !== "executing" && state !== "completed" && state !== "failed") return null;
  // The turn is compared only when the route gives one; panel galleries do not.
  if (turnMessageId && turnMessageId !== currentTurn(session)) return null;
  const gallery = latestGallery(session, "image_gallery");
  if (!gallery?.items.every(isSettled)) return null;
  // A full id takes precedence over a prefix. With neither, as for a batch without an id, the
  // gallery counts as foreign.
  const isOwn = galleryId
    ? gallery.galleryId === galleryId
    : galleryPrefix && gallery.galleryId.startsWith(galleryPrefix);
  if (!isOwn) return null;

  const failedItem = gallery.items.find((item) => item.status === "failed");
  // One failed item fails the whole gallery. With items completed, failed, failed, the error of
  // the second is the reason; an empty error text gives way to the general sentence, so the
  // failure is never lost.
  const summary =
    state === "executing"
      ? settledSummary(session.runtimeSummary, title, failedItem && (failedItem.error || "Image generation failed."))
      : session.runtimeSummary;
  const outcome = outcomeWord(summary.state);
  return specialRouteLifecycleEvent(session, operationId, "settled", summary, `${title} ${outcome}`, turnMessageId);
}

export function adaptImageGenLifecycle(approval: ApprovalRequest, session: Session): SpecialRouteEvent | null {
  if (approval.kind !== "image_gen" || approval.sessionId !== session.id) return null;
  const { batchId, batchItems = [] } = approval.imageGen ?? {};
  // A list with a single item is no batch and is matched by prefix like an approval without items.
  const isBatch = batchItems.length > 1;
  return adaptSettledImageLifecycle(session, {
    operationId: `image-gen:${approval.id}`,
    turnMessageId: approval.turnMessageId,
    title: "Image Gen",
    ...(isBatch ? { galleryId: batchId } : { galleryPrefix: "image-single-" }),
  });
}

export function adaptFigmaImageLifecycle(session: Session): SpecialRouteEvent | null {
  return adaptPanelGallery(session, "figma-image", "Game UI image", ["image-single-", "figma-batch-"]);
}

export function adaptSpriteAnimateLifecycle(session: Session): SpecialRouteEvent | null {
  return adaptPanelGallery(session, "sprite-animate", "Revuro Revazer", ["sprite-batch-"]);
}

/** A panel's gallery is known by how its id begins, and is an operation of its own. */
function adaptPanelGallery(session: Session, route: string, title: string, prefixes: string[]) {
  // The id found here goes into the operation id, so a second gallery in the same session gets a
  // step of its own.
  const galleryId = latestGallery(session, "image_gallery")?.galleryId;
  if (!galleryId || !prefixes.some((prefix) => galleryId.startsWith(prefix))) return null;
  return adaptSettledImageLifecycle(session, { operationId: `${route}:${session.id}:${galleryId}`, title, galleryId });
}

/**
 * The failure text alone decides the outcome. Without one, `blockingReason` becomes null, which
 * clears a reason left from earlier work.
 */
function settledSummary(summary: RuntimeSummary, title: string, failure: string | undefined): RuntimeSummary {
  const outcome = failure ? "failed" : "completed";
  return {
    ...summary,
    state: outcome,
    currentPhase: `${title} ${outcome}`,
    nextStep: failure ? "Review the image result and retry if needed." : "Review the generated image.",
    blockingReason: failure ?? null,
    verificationStatus: failure ? "failed" : "passed",
    updatedAt: nowIso(),
  };
}
