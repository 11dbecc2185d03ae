/*
 * Connects the task centre to the account, the chat sessions and the window's notices. Tasks are
 * collected from the recent threads together with the account's own records, and notices are
 * narrowed to sessions that load for this account. Opening a task loads its session first and then
 * hands over to the image or video studio. Each of these notes the account's epoch before its
 * first wait and compares it afterwards, so an answer for an earlier account is dropped.
 */
import type { TargetOf } from "../../../../shared/attention/records.ts";
import { isText } from "../../../../shared/rules.ts";
import type { PanelServices } from "../../panel.ts";
import type { PromptCorvantaMediaAccountAccess } from "../account/media-account.ts";
import { collectDesktopMediaTasks } from "./collect-tasks.ts";
import type { MediaTask, MediaTaskNotice } from "./media-task.ts";
import { loadSessionsBounded, type SessionLoader } from "./sessions-to-read.ts";
import type { MediaTaskCenterPort } from "./task-centre.ts";

/**
 * The services behind the port. Both open functions resolve to whether the result could be shown,
 * which `openTask` passes on.
 */
export interface MediaTaskPlaces {
  page: Pick<PanelServices, "api" | "recentThreads" | "whileShown">;
  account: PromptCorvantaMediaAccountAccess;
  loadSession: SessionLoader;
  openImage(target: TargetOf<"prompt-image-result">): Promise<boolean>;
  openVideo(target: TargetOf<"prompt-video-result">): Promise<boolean>;
}

/** Where the task centre gets its tasks from, and where they lead. */
export function createMediaTaskPort({
  page,
  account,
  loadSession,
  openImage,
  openVideo,
}: MediaTaskPlaces): MediaTaskCenterPort {
  async function openTask({ id, kind, input, billing }: MediaTask): Promise<boolean> {
    const epoch = account.epoch();
    const { sessionId } = input;
    // The session must load before a studio can show anything from it. A task without a session
    // can't be opened.
    if (!isText(sessionId) || !(await loadSession(sessionId)) || !account.isCurrent(epoch)) return false;
    if (kind === "video") return openVideo({ kind: "prompt-video-result", sessionId, jobId: id });
    // Fetches a picture that was paid for and has not arrived.
    const recovered = billing?.source === "velmora" ? await account.recoverImage(id) : null;
    // The recovered batch comes first, because the task's own record may not name one yet.
    const batchId = recovered?.promptCorvantaBatch?.batchId ?? input.batchId;
    // Asked again because recovering the picture was another wait, in which the account may have
    // changed.
    if (!isText(batchId) || !batchId || !account.isCurrent(epoch)) return false;
    return openImage({ kind: "prompt-image-result", sessionId, batchId });
  }

  // Turns the window's records into notices and keeps the image and video ones whose session
  // belongs to the account.
  async function notifications(): Promise<{ notifications: MediaTaskNotice[] }> {
    const epoch = account.epoch();
    const { records } = await page.api.getTaskAttentionSnapshot();
    const notices = records.flatMap(({ id, title, unread, updatedAtMs, target }) => {
      // A record only says whether it is unread, so its last update serves as the time of reading.
      // Null means unread, and the rows test for exactly that.
      const notice = { id, title, readAt: unread ? null : updatedAtMs };
      if (target.kind === "prompt-video-result") {
        return [{ notice: { ...notice, jobId: target.jobId }, sessionIds: [target.sessionId] }];
      }
      if (target.kind !== "prompt-image-result") return [];
      // An image record without a single session lists several instead.
      const sessionIds = target.sessionId === null ? target.sessionIds : [target.sessionId];
      return [{ notice: { ...notice, jobId: target.batchId }, sessionIds }];
    });
    // Several notices can come from one session, which is loaded once.
    const ids = [...new Set(notices.flatMap(({ sessionIds }) => sessionIds))];
    const owned = new Set((await loadSessionsBounded(ids, loadSession)).map((session) => session?.id));
    if (!account.isCurrent(epoch)) return { notifications: [] };
    // One session of the account is enough for a notice to stay.
    const ofAccount = notices.filter(({ sessionIds }) => sessionIds.some((id) => owned.has(id)));
    return { notifications: ofAccount.map(({ notice }) => notice) };
  }

  return {
    async jobs() {
      const epoch = account.epoch();
      const evidence = { tasks: await account.tasks() };
      const tasks = await collectDesktopMediaTasks(page.recentThreads(), loadSession, evidence);
      // An empty list and not an error: the tasks just collected belong to the account before.
      return account.isCurrent(epoch) ? tasks : [];
    },
    notifications,
    markRead: (id) => page.api.markTaskAttentionViewed(id),
    openTask,
    whileShown: page.whileShown,
  };
}
