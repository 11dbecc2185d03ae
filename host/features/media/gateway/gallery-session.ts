// The thread in which a generation is shown.

import type { MediaKind } from "../../../../shared/account/media-models.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { GalleryItem, MessageBlock } from "../../../../shared/session/message-block.ts";
import type { RuntimeSummary } from "../../../../shared/session/progress/runtime-summary.ts";
import type { Session, SessionMessage } from "../../../../shared/session/session.ts";
import { nowIso } from "../../../core/clock.ts";
import { textStart } from "../../../core/cut-text.ts";
import type { VelmoraMediaReceipt } from "../../../core/records/media-receipt-state.ts";
import { createRuntimeSummary, lifecycleFromRuntime } from "../../../core/records/runtime-summary.ts";
import { buildDraftSession } from "../../../core/records/session-builders.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { followJob } from "../../../sessions/settlement/turn-ends.ts";
import type { MediaFailure } from "./failure-texts.ts";

export const promptMessage = (prompt: string): SessionMessage => createMessage("user", "Prompt Corvanta", prompt);

/** The stored thread, or a new one that is not stored yet. */
export function velmoraTaskSession(
  host: CorvantaBackendHost,
  id: string,
  projectPath: string,
  prompt: string,
  kind: MediaKind,
): Session {
  const runtimeSummary = createRuntimeSummary("executing", {
    currentPhase: "正在排队",
    nextStep: "任务会在可用执行槽中开始。",
  });
  return (
    host.sessions.get(id) ?? {
      ...buildDraftSession({
        id,
        projectName: displayNameForPath(projectPath),
        workspacePath: projectPath,
        runtimeSummary,
        starterMessage: promptMessage(prompt),
      }),
      title: `Prompt Corvanta · ${textStart(prompt.trim().split(/\s*\n/, 1)[0]!, 36)}`,
      summary: `${kind === "image" ? "图片" : "视频"}正在排队`,
      lifecycleState: "active",
    }
  );
}

/** All members but the messages come from `session`, so after a wait pass the thread as it is stored then. */
export function saveVelmoraGallery(
  host: CorvantaBackendHost,
  session: Session,
  item: GalleryItem,
  kind: MediaKind,
  error?: string | null,
): Session {
  const stored = host.sessions.get(session.id)?.messages ?? [];
  const storedIds = new Set(stored.map(({ id }) => id));
  const messages = [...stored, ...session.messages.filter(({ id }) => !storedIds.has(id))];
  const runtimeSummary = gallerySummary(item, error);
  const summary = error || runtimeSummary.currentPhase;
  const gallery = {
    ...createMessage("assistant", "Prompt Corvanta", summary, [galleryOf(item, kind)]),
    id: `velmora-gallery-${item.id}`,
  };
  return storeMediaSession(host, { ...session, summary, messages: withMessage(messages, gallery) }, runtimeSummary);
}

export function gallerySummary({ status }: Pick<GalleryItem, "status">, error?: string | null): RuntimeSummary {
  const blockingReason = error || null;
  if (status === "completed") {
    return createRuntimeSummary("completed", {
      currentPhase: "生成已完成",
      nextStep: "预览或保存作品。",
      blockingReason,
    });
  }
  if (status === "failed") {
    const nextStep = "可查看原任务状态；请勿重复提交未知扣费任务。";
    return createRuntimeSummary("failed", { currentPhase: "生成未成功", nextStep, blockingReason });
  }
  return createRuntimeSummary("executing", { currentPhase: "正在生成", nextStep: "等待原任务完成。", blockingReason });
}

/** Puts the thread, its runtime and its row in the list into the given state. */
export function storeMediaSession(
  host: CorvantaBackendHost,
  session: Session,
  runtimeSummary: RuntimeSummary,
): Session {
  const next = { ...session, runtimeSummary, lifecycleState: lifecycleFromRuntime(runtimeSummary.state) };
  host.sessions.set(next.id, next);
  followJob(host, next);
  host.openSessionRuntime(next).setRuntimeSummary(runtimeSummary);
  host.upsertRecentSession(next, nowIso());
  host.markRecentSessionRunning(next.id, runtimeSummary.state === "executing");
  // No event tells the page, which takes over only what is newer than the last that it read.
  const revision = host.runtimeEventSequenceBySession.get(next.id) ?? 0;
  host.runtimeEventSequenceBySession.set(next.id, revision + 1);
  host.schedulePersist();
  return next;
}

export const galleryOf = (item: GalleryItem, kind: MediaKind): MessageBlock => ({
  kind: `${kind}_gallery`,
  galleryId: item.id,
  items: [item],
});

/** In place of the message with the same id, or else at the end. */
export function withMessage(messages: readonly SessionMessage[], message: SessionMessage): SessionMessage[] {
  const position = messages.findIndex(({ id }) => id === message.id);
  return position < 0 ? [...messages, message] : messages.with(position, message);
}

export function galleryItemsOf({ messages }: Pick<Session, "messages">, kind: MediaKind): GalleryItem[] {
  const items: GalleryItem[] = [];
  const wanted = kind === "image" ? "image_gallery" : "video_gallery";
  for (const { blocks } of messages) {
    // Stored blocks are not checked at the start, which asks this of every thread.
    for (const block of blocks ?? [])
      if (block?.kind === wanted && Array.isArray(block.items)) items.push(...block.items);
  }
  return items;
}

export function findGalleryItem(
  session: Pick<Session, "messages"> | undefined,
  kind: MediaKind,
  id: string,
): GalleryItem | undefined {
  return session && galleryItemsOf(session, kind).find((item) => item.id === id);
}

/** The messages with the item in place of every one with its id. */
export function withGalleryItem(session: Session, kind: MediaKind, item: GalleryItem): SessionMessage[] {
  const wanted = kind === "image" ? "image_gallery" : "video_gallery";
  const replace = (block: MessageBlock): MessageBlock =>
    block.kind === wanted ? { ...block, items: block.items.map((old) => (old.id === item.id ? item : old)) } : block;
  return session.messages.map((message) =>
    galleryItemsOf({ messages: [message] }, kind).some(({ id }) => id === item.id)
      ? { ...message, blocks: message.blocks?.map(replace) }
      : message,
  );
}

/** The item in another state, without the failure of an earlier one, and with what the receipt knows of the charge. */
export function itemIn(
  status: GalleryItem["status"],
  item: GalleryItem,
  receipt?: VelmoraMediaReceipt | null,
): GalleryItem {
  const { error: _error, ...rest } = item;
  const { errorCode: _code, ...info } = item.promptCorvanta ?? {};
  const supportId = receipt?.support.velmoraRequestId ?? receipt?.support.velmoraTaskId;
  const charge = receipt && { billing: receipt.billing, support: receipt.support, ...(supportId && { supportId }) };
  return { ...rest, status, promptCorvanta: { ...info, ...charge } };
}

export function failedItem(
  item: GalleryItem,
  { code, message }: MediaFailure,
  receipt?: VelmoraMediaReceipt | null,
): GalleryItem {
  return { ...withInfo(itemIn("failed", item, receipt), { errorCode: code }), error: message };
}

export const withInfo = (item: GalleryItem, info: Record<string, unknown>): GalleryItem => ({
  ...item,
  promptCorvanta: { ...item.promptCorvanta, ...info },
});
