/*
 * Supplies the task centre with jobs, notices and a way to open a task's result. All three note
 * the account epoch before they wait and check it afterwards, so an answer that comes after a
 * change of account is dropped, as an empty list or as `false`.
 */
import type { TaskAttentionRecord } from "../../../shared/attention/records.ts";
import type { PanelServices } from "../panel.ts";
import { collectDesktopMediaTasks } from "./media-tasks/collect-tasks.ts";
import type { MediaTask, MediaTaskNotice } from "./media-tasks/media-task.ts";
import type { MediaTaskCenterPort } from "./media-tasks/task-centre.ts";
import type { StudioServices } from "./studio-page.ts";

/** What the task centre reads and opens. Nothing of an earlier account reaches it. */
export function taskCentrePort(page: PanelServices, studios: StudioServices): MediaTaskCenterPort {
  const { mediaAccount } = studios;

  // Resolves to true only once the studio is open; a missing session, a result that won't open or
  // a changed account gives false.
  async function openTask({ id, kind, input, billing, result }: MediaTask): Promise<boolean> {
    const epoch = mediaAccount.epoch();
    const { sessionId } = input;
    // Loaded only to learn whether the session is still there; its content is not used here.
    if (typeof sessionId !== "string" || !(await studios.loadSession(sessionId))) return false;
    if (!mediaAccount.isCurrent(epoch)) return false;
    if (kind === "video") {
      const video = await studios.load("video");
      const target = { kind: "prompt-video-result", sessionId, jobId: id } as const;
      // The epoch is checked again because loading the studio took time. The tab is opened only
      // after the result was.
      if (!mediaAccount.isCurrent(epoch) || !(await video.openResult(target))) return false;
      return (await studios.open("video")) !== undefined;
    }
    // Fetches a picture that was paid for and has not arrived.
    const recovered = billing && !result ? await mediaAccount.recoverImage(id) : null;
    // A recovered batch takes precedence; without one, the task's own input names the batch.
    const batchId = recovered?.promptCorvantaBatch?.batchId ?? input.batchId;
    if (typeof batchId !== "string" || !mediaAccount.isCurrent(epoch)) return false;
    const image = await studios.load("image");
    if (!(await image.openResult({ kind: "prompt-image-result", sessionId, batchId }))) return false;
    return (await studios.open("image")) !== undefined;
  }

  return {
    async jobs() {
      const epoch = mediaAccount.epoch();
      const receipts = await mediaAccount.tasks();
      if (!mediaAccount.isCurrent(epoch)) return [];
      const tasks = await collectDesktopMediaTasks(page.recentThreads(), studios.loadSession, { tasks: receipts });
      return mediaAccount.isCurrent(epoch) ? tasks : [];
    },

    async notifications() {
      const epoch = mediaAccount.epoch();
      const { records } = await page.api.getTaskAttentionSnapshot();
      const found = records.flatMap((record) => noticeOf(record) ?? []);
      // The set asks for each session once: notices on sessions a, b and a send two ids.
      const sessions = await mediaAccount.sessions([...new Set(found.flatMap(({ sessionIds }) => sessionIds))]);
      if (!mediaAccount.isCurrent(epoch)) return { notifications: [] };
      const owned = new Set(sessions.map(({ id }) => id));
      // One owned session is enough: a batch over s1 and s2 stays even if only s2 is the
      // account's.
      const isOwned = ({ sessionIds }: { sessionIds: string[] }) => sessionIds.some((id) => owned.has(id));
      return { notifications: found.filter(isOwned).map(({ notice }) => notice) };
    },

    markRead: (id) => page.api.markTaskAttentionViewed(id),
    openTask,
    readThumbnail: page.thumbnailAddress,
    whileShown: page.whileShown,
  };
}

/**
 * Gives nothing for other kinds of target, which `flatMap` above then leaves out.
 */
function noticeOf(record: TaskAttentionRecord): { notice: MediaTaskNotice; sessionIds: string[] } | undefined {
  const { id, title, target, updatedAtMs } = record;
  // For a record that was read, the time of its last update stands in as the time of reading.
  const notice = { id, title, readAt: record.unread ? null : updatedAtMs };
  if (target.kind === "prompt-video-result") {
    return { notice: { ...notice, jobId: target.jobId }, sessionIds: [target.sessionId] };
  }
  if (target.kind !== "prompt-image-result") return;
  // A batch that spans several threads has a null `sessionId` and lists them in `sessionIds`; a
  // single session is wrapped to the same shape.
  const sessionIds = target.sessionId === null ? target.sessionIds : [target.sessionId];
  return { notice: { ...notice, jobId: target.batchId }, sessionIds };
}
