// The slash commands that the host answers, and pausing and resuming the viewed thread.
import { conversationScrollFollower } from "../../../conversation/frame/scrolling.ts";
import { setActiveView } from "../../chrome/views.ts";
import { showToast } from "../../notices.ts";
import { render } from "../../render.ts";
import { currentSessionUserPaused, isViewedSession } from "../../selectors.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore } from "../../stores.ts";
import { isWelcomeSession } from "../../threads/new-thread.ts";
import { syncViewingSessionOperation } from "../../threads/turn-state.ts";
import { syncSessionQueue } from "../queue/queue-sync.ts";
import { t } from "./texts.ts";
import { attemptFor, landResponse } from "./viewed-request.ts";

/** A running turn can be paused, and a compaction can wait behind it. Tells the user when it refuses another command. */
export function admitControlCommand(command: string): boolean {
  const isAdmitted = !state.submitting || command === "/compact" || command === "/pause";
  if (!isAdmitted) showToast(t("busy", { command }));
  return isAdmitted;
}

export async function submitControlCommand(command: string): Promise<void> {
  const { session } = state;
  if (!session || !admitControlCommand(command)) return;
  if (isWelcomeSession(session)) {
    showToast(t("needsThread"));
    render();
    return;
  }
  const sessionId = session.id;
  // The others are answered at once: shown as work, they would only make the last turn blink.
  if (command === "/compact" || command === "/verify") state.submitting = true;
  setActiveView("workbench");
  render();
  await attemptFor(sessionId, t("notRun", { command }), async () => {
    if (command === "/compact") await compact(sessionId);
    else await landResponse(await corvantaApi.submitPrompt({ sessionId, prompt: command }));
  });
  if (!isViewedSession(sessionId)) return;
  syncViewingSessionOperation();
  render();
  conversationScrollFollower.follow(true);
}

async function compact(sessionId: string): Promise<void> {
  const acceptance = await corvantaApi.compactContext({ sessionId, mutationId: crypto.randomUUID(), reason: "manual" });
  sessionRuntimeProjectionStore.applyAcceptance(acceptance);
  syncSessionQueue(acceptance.queue);
}

export async function handleSessionExecutionControl(action: "pause" | "resume"): Promise<void> {
  const { session } = state;
  if (!session || isWelcomeSession(session) || state.cancelingSessionId === session.id) return;
  const sessionId = session.id;
  state.cancelingSessionId = sessionId;
  state.executionControlAction = action;
  render();
  const request = action === "pause" ? corvantaApi.pauseSession : corvantaApi.resumeSession;
  await attemptFor(sessionId, t(action === "pause" ? "notPaused" : "notResumed"), async () => {
    await landResponse(await request(sessionId));
    if (action === "pause" && isViewedSession(sessionId) && isMakingMedia() && !currentSessionUserPaused()) {
      showToast(t("mediaGoesOn"));
    }
  });
  if (state.cancelingSessionId === sessionId) {
    state.cancelingSessionId = null;
    state.executionControlAction = null;
  }
  syncViewingSessionOperation();
  render();
}

/** An order of the studios, which is paid for and can't be held. */
const isMakingMedia = (): boolean =>
  state.session?.messages
    .at(-1)
    ?.blocks?.some(
      (block) =>
        (block.kind === "image_gallery" || block.kind === "video_gallery") &&
        block.items.some(({ status }) => status === "queued" || status === "generating"),
    ) === true;
