// The thread of a video that the relay's credits pay for.

import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { RuntimeSummary } from "../../../../shared/session/progress/runtime-summary.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { createRuntimeSummary } from "../../../core/records/runtime-summary.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { findGalleryItem, galleryOf, storeMediaSession, withMessage } from "../gateway/gallery-session.ts";

export const VIDEO_QUEUED = "视频正在排队…";

/**
 * The item must carry its session id. A thread that exists is kept with its messages, while a new
 * one starts with an empty list, so that the queued message is its first.
 */
export function showQueuedRelayVideo(host: CorvantaBackendHost, item: GalleryItem, projectPath: string): Session {
  const id = item.sessionId!;
  const session = host.sessions.get(id) ?? {
    ...host.velmoraTaskSession(id, projectPath, item.prompt ?? "", "video"),
    messages: [],
  };
  const summary = createRuntimeSummary("executing", {
    currentPhase: "视频正在排队",
    nextStep: "任务会在可用执行槽中自动开始。",
  });
  return saveRelayGallery(host, session, item, VIDEO_QUEUED, summary);
}

export function failedVideoSummary(blockingReason: string): RuntimeSummary {
  return createRuntimeSummary("failed", {
    currentPhase: "视频生成失败",
    nextStep: "检查参考素材和视频次数后重试。",
    blockingReason,
  });
}

/**
 * Each state of a video goes through here with its own text and summary, and the text also becomes
 * the summary of the thread.
 */
export function saveRelayGallery(
  host: CorvantaBackendHost,
  session: Session,
  item: GalleryItem,
  text: string,
  runtimeSummary: RuntimeSummary,
): Session {
  // The message that already shows this video gives its id to the new one, so the video keeps a
  // single message from queued to finished. Without this, each change of state would add another.
  const earlier = session.messages.find((message) => findGalleryItem({ messages: [message] }, "video", item.id));
  const message = createMessage("assistant", "Prompt Corvanta Video", text, [galleryOf(item, "video")]);
  const messages = withMessage(session.messages, { ...message, id: earlier?.id ?? message.id });
  return storeMediaSession(host, { ...session, summary: text, messages }, runtimeSummary);
}
