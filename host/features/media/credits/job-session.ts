// The thread of one image that credits pay for.
import { basename } from "node:path";
import type { GalleryItem, MessageBlock } from "../../../../shared/session/message-block.ts";
import type { SessionMessage } from "../../../../shared/session/session.ts";
import { timedId } from "../../../core/clock.ts";
import { createRuntimeSummary } from "../../../core/records/runtime-summary.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { putGalleryMessage } from "../agent-images/gallery-run.ts";
import { gallerySummary, storeMediaSession } from "../gateway/gallery-session.ts";
import { withRecordedTask } from "../images/record-task.ts";
import type { CreditTask } from "./credit-tasks.ts";

/**
 * Opens the thread of a task, or continues an existing one, with the user's order and a gallery in
 * it. The caller does this before the task enters the queue.
 */
export function createJobSession(
  host: CorvantaBackendHost,
  task: CreditTask,
  position: string,
  projectPath: string,
): void {
  const { taskId, sessionId, prompt, settings, references, preservedConstraints, size, item } = task;
  // A continued thread keeps its messages, and a new one starts with none.
  const earlier = host.sessions.get(sessionId)?.messages ?? [];
  const session = {
    ...host.velmoraTaskSession(sessionId, projectPath, prompt, "image"),
    summary: `Generating Prompt Corvanta 4K image for ${taskId}.`,
    // The gallery of a task that is run again comes after its new prompt.
    messages: [...earlier.map((message) => withoutGalleryId(message, taskId)), orderMessage(task)],
  };
  const summary = createRuntimeSummary("executing", {
    currentPhase: `Generating Prompt Corvanta image ${position}`,
    nextStep: `Verify the final ${size.width}x${size.height} PNG metadata.`,
  });
  // The thread is stored first because the gallery message is put into it by its session id.
  storeMediaSession(
    host,
    withRecordedTask(session, { taskId, prompt, settings, references, preservedConstraints }),
    summary,
  );
  // The task's id serves as the gallery's id. upsertJobGalleryMessage passes item.id, which is the
  // same value, so the finished picture replaces this entry.
  putGalleryMessage(
    host,
    sessionId,
    taskId,
    `Generating ${taskId}...`,
    [{ ...item, status: "generating" }],
    "Prompt Corvanta 4K",
  );
}

/** Does nothing when the thread has been deleted. */
export function upsertJobGalleryMessage(host: CorvantaBackendHost, sessionId: string, item: GalleryItem): void {
  const runtimeSummary = gallerySummary(item, item.error);
  // A failed item's error becomes the thread's summary, and otherwise the current phase does.
  const summary = item.error || runtimeSummary.currentPhase;
  putGalleryMessage(host, sessionId, item.id, summary, [item]);
  // The thread is read again after the gallery was put, so the copy stored here includes the new
  // gallery message.
  const session = host.sessions.get(sessionId);
  if (session) storeMediaSession(host, { ...session, summary }, runtimeSummary);
}

/**
 * Gives a new id to the message that holds the gallery's id for this task and leaves the others as
 * they are. The old gallery then stays in the history when the task runs again.
 */
function withoutGalleryId(message: SessionMessage, taskId: string): SessionMessage {
  return message.id === `image-gallery-${taskId}` ? { ...message, id: timedId("message") } : message;
}

function orderMessage({ taskId, prompt, settings, references, inspiration }: CreditTask): SessionMessage {
  const pictures = references.map(({ path }) => ({ kind: "image", path, label: basename(path) }) as const);
  // A single reference is named, as in "cat.png", while two or more are only counted. The
  // inspiration line is left out when there is no title.
  const lines = [
    `比例：${settings.aspectRatio}`,
    `参考图：${pictures.length > 1 ? `${pictures.length} 张` : (pictures[0]?.label ?? "无")}`,
    `批次任务 ID：${taskId}`,
    ...(inspiration?.title ? [`灵感案例：${inspiration.title}`] : []),
  ];
  const text: MessageBlock = { kind: "markdown", text: ["### Prompt", prompt, ...lines].join("\n\n") };
  // The plain prompt is passed on its own, next to the blocks with the formatted order and its
  // reference pictures.
  return createMessage("user", "Prompt Corvanta", prompt, [text, ...pictures]);
}
