// Pictures that are being generated stand in the transcript before the host stores their message.
import type { ImageGalleryDelta, RuntimeEvent } from "../../../../shared/session/progress/runtime-event.ts";
import type { SessionMessage } from "../../../../shared/session/session.ts";
import { messageTimeLabel } from "../../../../shared/text/time-labels.ts";
import { imageGalleryDeltaIsTerminal, shouldSettleImageGalleryTurn } from "../../../runtime/settlement.ts";
import { chainAllowsRuntimeSettlement } from "../../../runtime/task-chain.ts";
import { renderPlace } from "../../render.ts";
import { chainLogView, logSettlementDecision } from "../../start/diagnostics.ts";
import { state } from "../../state.ts";
import { pendingSubmissions } from "../../stores.ts";
import { markThreadLiveTailCompleted } from "../live-tail.ts";
import { clearOperation } from "../operation.ts";
import { scheduleStreamingRender } from "../render-schedule.ts";

/**
 * Each delta rebuilds the message list, so the gallery shows the items of the latest one.
 */
export function applyImageGalleryDelta({ sessionId, imageGallery: gallery, step }: RuntimeEvent): void {
  const { session, pendingUserMessage } = state;
  if (!gallery || session?.id !== sessionId) return;
  const turnId = gallery.turnMessageId ?? step.turnMessageId;
  // The gallery can arrive before the stored transcript has the prompt it answers. That prompt is
  // then appended from the pending ones, unless the transcript already holds its id, so that
  // withGallery finds where the turn opens.
  const prompt = [...pendingSubmissions.values(sessionId), pendingUserMessage].find((one) => one?.id === turnId);
  const isStored = session.messages.some(({ id }) => id === turnId);
  const messages = prompt && !isStored ? [...session.messages, prompt] : session.messages;
  state.session = { ...session, messages: withGallery(messages, gallery, turnId) };
  scheduleStreamingRender(true);
}

/** A gallery keeps its place as long as that lies inside its turn; otherwise it ends the turn. */
export function withGallery(
  transcript: readonly SessionMessage[],
  { galleryId, content, items }: ImageGalleryDelta,
  turnId: string | null | undefined,
): SessionMessage[] {
  const id = `image-gallery-${galleryId}`;
  const earlierPlace = transcript.findIndex((message) => message.id === id);
  const messages = transcript.filter((message) => message.id !== id);
  const opening = messages.findIndex((message) => message.role === "user" && message.id === turnId);
  const nextOpening = messages.findIndex(({ role }, index) => role === "user" && index > opening);
  // With an unknown turn opening is -1, and nextOpening would be the first user message of the
  // transcript; the end of the list is used instead.
  const turnEnd = opening < 0 || nextOpening < 0 ? messages.length : nextOpening;
  // earlierPlace fits the filtered list too, since only the gallery itself was taken out. In
  // turn-1, a, turn-2, gallery it is 3 while the turn ends at 2, so the gallery moves to 2; in
  // turn-1, gallery, a, turn-2 it is 1 and stays. A new gallery has -1, lands at the turn's end
  // and gets a fresh time label.
  return messages.toSpliced(earlierPlace > opening && earlierPlace <= turnEnd ? earlierPlace : turnEnd, 0, {
    id,
    role: "assistant",
    title: "Corvanta",
    content,
    timestampLabel: transcript[earlierPlace]?.timestampLabel ?? messageTimeLabel(),
    blocks: [
      { kind: "markdown", text: content },
      { kind: "image_gallery", galleryId, items },
    ],
  });
}

export function settleImageGalleryTurn({ sessionId, imageGallery: gallery, step }: RuntimeEvent): void {
  if (!gallery || !imageGalleryDeltaIsTerminal(gallery)) return;
  const turnMessageId = gallery.turnMessageId ?? step.turnMessageId ?? null;
  const chain = state.taskChainBySession[sessionId];
  const settled = shouldSettleImageGalleryTurn({ gallery, chainAllowsSettlement: chainAllowsRuntimeSettlement(chain) });
  if (settled) {
    markThreadLiveTailCompleted(turnMessageId);
    // The live tail is completed for whichever turn the gallery names, but the operation ends only
    // if it belongs to that same turn.
    if (turnMessageId === state.operationTurnMessageId) clearOperation();
    renderPlace("sidebar");
  }
  // Items in another status are counted in itemCount alone, so the two counts needn't add up to
  // it. The decision is logged even when nothing settled.
  const count = (status: string) => gallery.items.filter((item) => item.status === status).length;
  logSettlementDecision("image-gallery-terminal", {
    settled,
    turnMessageId,
    eventSessionId: sessionId,
    galleryId: gallery.galleryId,
    itemCount: gallery.items.length,
    completedCount: count("completed"),
    failedCount: count("failed"),
    chain: chainLogView(chain),
  });
}
