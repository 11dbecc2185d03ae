// Follows the one job on display until it settles or the studio shows something else.
import { defineTexts } from "../../../../texts/texts.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoHistoryEntry } from "../video-records.ts";
import { readHistory } from "./read-history.ts";
import { isPending, jobIdOf } from "./result-state.ts";

const t = defineTexts({
  lost: {
    "zh-CN": "任务暂时无法读取，请从任务中心重新打开。",
    "en-US": "The task can't be read at the moment. Open it again from the task center.",
  },
  retrying: {
    "zh-CN": "任务状态暂时无法刷新，正在重试…",
    "en-US": "The task's state can't be refreshed at the moment. Trying again…",
  },
});

const PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 60_000;

export function watchSelectedVideoJob(studio: VideoStudio, { sessionId, item }: PromptCorvantaVideoHistoryEntry): void {
  const { loadJob } = studio.options;
  if (!loadJob) return;
  studio.selectedJobCleanup?.();
  const jobId = jobIdOf(item);
  let timer: ReturnType<typeof setTimeout>;
  let lostPause = PAUSE_MS;
  let isStopped = false;

  function stop(): void {
    isStopped = true;
    clearTimeout(timer);
    removeEventListener("pagehide", stop);
    if (studio.selectedJobCleanup === stop) studio.selectedJobCleanup = null;
  }

  const isShown = () => !isStopped && studio.state.resultSource?.jobId === jobId;

  function schedule(pause = PAUSE_MS): void {
    timer = setTimeout(() => void look(), pause);
  }

  async function look(): Promise<void> {
    if (!isShown()) return stop();
    if (document.visibilityState === "hidden") return schedule();
    try {
      const entry = await loadJob!(jobId, sessionId);
      if (!isShown()) return;
      if (entry?.item.promptCorvanta?.jobId !== jobId) {
        // While the disk is full the host shows no paid media at all. Otherwise it is gone for good.
        show({ statusText: t("lost") });
        lostPause = Math.min(2 * lostPause, LONGEST_PAUSE_MS);
        return schedule(lostPause);
      }
      lostPause = PAUSE_MS;
      take(entry);
      if (!isPending(entry.item)) {
        stop();
        return void followUpVideoJob(studio, entry.sessionId);
      }
    } catch {
      if (!isShown()) return;
      show({ statusText: t("retrying") });
    }
    schedule();
  }

  function take(entry: PromptCorvantaVideoHistoryEntry): void {
    const pending = isPending(entry.item);
    const { history } = studio.state;
    show({
      result: entry.item,
      isGenerating: pending,
      currentJobId: pending ? jobId : null,
      statusText: "",
      history: { ...history, entries: history.entries.map((listed) => (listed.id === entry.id ? entry : listed)) },
    });
  }

  function show(changes: Partial<PromptCorvantaVideoState>): void {
    studio.state = { ...studio.state, ...changes };
    studio.render();
  }

  studio.selectedJobCleanup = stop;
  addEventListener("pagehide", stop);
  schedule();
}

/** Brings the balance and the history up to date with a job that has ended. */
export async function followUpVideoJob(studio: VideoStudio, sessionId: string): Promise<void> {
  const { videoBilling, onGenerationComplete } = studio.options;
  // The catalog would go on telling the balance as it was.
  videoBilling
    .renew()
    .catch(() => {})
    .then(() => studio.render());
  // The history reads a thread again only when the window knows that it has changed.
  await Promise.resolve(onGenerationComplete?.(sessionId)).catch(() => {});
  void readHistory(studio);
}
