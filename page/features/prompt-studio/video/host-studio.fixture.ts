/*
 * Gives tests video studios whose drafts, orders and threads go to a host started for the test,
 * while plain objects stand in for the page's elements. The calls share one variable for the host,
 * so after a restart the same options lead to the next one. Opened studios are remembered, to be
 * reset before a restart and when the test ends.
 */
import { onTestFinished, vi } from "vitest";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { startMediaHost } from "../../../../host/features/media/gateway/media-host.fixture.ts";
import { resetPromptCorvantaVideoAccount } from "./controls/account-reset.ts";
import {
  collectPromptCorvantaVideoHistory,
  collectPromptCorvantaVideoHistoryForSession,
} from "./results/collect-history.ts";
import { createTestVideoStudio } from "./studio.fixture.ts";
import type { VideoStudio, VideoStudioOptions } from "./studio.ts";

/** Studios on a real host with a gateway of its own. `restart` quits both, and returns an empty studio on the next host. */
export async function startVideoStudio() {
  // The document says that it is visible, and global listeners are accepted but never called.
  vi.stubGlobal("document", { visibilityState: "visible" });
  for (const name of ["addEventListener", "removeEventListener"]) vi.stubGlobal(name, () => {});
  onTestFinished(() => void vi.unstubAllGlobals());

  const media = await startMediaHost();
  // Replaced in `restart`. The functions below must read it when they are called; a copy would
  // keep them on the host that has quit.
  let { host } = media;
  const loadSession = async (id: string) => (await host.readPromptCorvantaMediaSessions([id]))[0] ?? null;
  const api: Partial<CorvantaApi> = {
    persistPromptCorvantaRevisionDraft: (draft) => host.persistPromptCorvantaMediaDraft(draft),
    dismissPromptCorvantaRevisionDraft: async (draft) => host.dismissPromptCorvantaRevisionDraft(draft),
    enqueuePromptCorvantaVideoGeneration: (order, onProgress) =>
      host.enqueuePromptCorvantaVideoGeneration(order, onProgress),
  };
  const options: Partial<VideoStudioOptions> = {
    loadSession,
    loadAccountTasks: () => host.getPromptCorvantaMediaTasks(),
    loadRevisionDraftSessions: () => host.readPromptCorvantaMediaSessions(host.recentSessions.map(({ id }) => id)),
    loadHistory: () => collectPromptCorvantaVideoHistory(host.recentSessions, loadSession),
    async loadJob(jobId, sessionId) {
      const session = await loadSession(sessionId);
      const entries = session ? collectPromptCorvantaVideoHistoryForSession(session) : [];
      return entries.find(({ item }) => item.promptCorvanta?.jobId === jobId) ?? null;
    },
  };

  const opened: VideoStudio[] = [];
  const close = () => {
    // Emptying the list as it is read keeps the close at the test's end from resetting a studio
    // twice.
    for (const studio of opened.splice(0)) resetPromptCorvantaVideoAccount(studio);
  };
  // Vitest runs these hooks in reverse order, so the studios are reset while the stubbed globals
  // are still there.
  onTestFinished(close);

  function open(changes: Partial<VideoStudioOptions> = {}) {
    // The api is merged by itself, so a test can replace one call and the others still reach the
    // host.
    const studio = createTestVideoStudio({}, { ...options, ...changes, api: { ...api, ...changes.api } });
    const { elements } = studio;
    const place = { classList: { toggle() {} }, focus() {} };
    Object.assign(elements, { promptColumn: place, minimizePrompt: {}, prompt: place, status: {}, gallery: {} });
    studio.renderDraftControls = () => {};
    opened.push(studio);
    return studio;
  }

  return {
    ...media,
    api,
    open,
    async restart() {
      // Resets the old studios first, while their host is still the current one.
      close();
      host = await media.restart();
      return open();
    },
  };
}

export function type(studio: VideoStudio, prompt: string): void {
  studio.state = { ...studio.state, prompt };
}
