// Joins the video workbench to the composer. Part of every start, so all else waits in the panel.
import { isVideoSkillId, VIDEO_SKILL_ID } from "../../../shared/video/skill-prompt.ts";
import { handToComposer } from "../../capabilities/catalog/hand-off.ts";
import { setComposerText } from "../../composer/editing/composer-text.ts";
import { joinComposer } from "../../composer/neighbours.ts";
import { state } from "../../shell/state.ts";
import { refreshBootstrap } from "../../shell/threads/bootstrap-refresh.ts";
import { applySessionView } from "../../shell/threads/session-view.ts";
import type { PageServices } from "../panel.ts";
import type { VideoWindow } from "./hand-off/road.ts";
import { resolveVideoReelmarkSubmissionRoute } from "./hand-off/submission-route.ts";

export { copyWithNotice } from "../../shell/system.ts";

export function startVideo(page: PageServices): void {
  /** The draft stays in the composer, so that closing the workbench loses nothing. */
  async function openForDraft(prompt: string): Promise<void> {
    // Comes before the id is read, because there may be no thread to view until then.
    await page.ensureThread();
    const sessionId = page.viewedSessionId();
    const [session, panel] = await Promise.all([
      sessionId && page.api.getSession(sessionId),
      page.load("plugin-video-corvanta"),
    ]);
    // Loading takes time, in which the user may have gone to another thread. The panel must not
    // open there with this draft.
    if (session && page.viewedSessionId() === sessionId)
      await panel.openForTask(session, prompt, state.composerAttachments);
  }

  joinComposer({
    // Gives back what is to be sent, or null once the workbench takes the prompt. It answers at
    // once, without waiting for the panel to open.
    routeVideoPrompt(composed, sessionId, draftPrompt) {
      const { displayPrompt, skillId = null } = composed;
      const pending = state.videoReelmarkPendingContinuation;
      const route = resolveVideoReelmarkSubmissionRoute({
        pending,
        sessionId,
        activeSkillId: skillId,
        displayPrompt,
        draftPrompt,
      });
      // Has to come before the skill check: a prepared continuation carries the video skill too,
      // and would open the workbench again instead of being sent. The display prompt stays, and
      // just the prompt for the model is replaced.
      if (route.bypassWorkbench) return { ...composed, prompt: route.providerShortcutPrompt };
      if (!skillId || !isVideoSkillId(skillId)) return composed;
      openForDraft(displayPrompt).catch((error: unknown) => page.reportError("Failed to open the panel", error));
      return null;
    },
  });
}

export const videoWindow: VideoWindow = {
  // The session is applied at once and the refresh of the list isn't waited for. If that fails,
  // the thread is shown all the same, so a warning is enough.
  showThread(session) {
    applySessionView(session);
    refreshBootstrap(true).catch((error: unknown) => console.warn("The thread list could not be refreshed.", error));
  },
  dropContinuation() {
    state.videoReelmarkPendingContinuation = null;
  },
  prepareComposer(text, attachments, pending) {
    // Replaces the attachments instead of adding to them, so the composer holds just the files of
    // the frozen selection.
    state.composerAttachments = attachments;
    setComposerText("");
    handToComposer(text, VIDEO_SKILL_ID);
    // Last, since choosing a skill drops it.
    state.videoReelmarkPendingContinuation = pending;
  },
};
