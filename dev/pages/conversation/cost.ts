// The conversation with a made-up thread. `dev/bench/conversation.ts` opens it.
import {
  finishedTurns,
  openConversation,
  prompt,
  readEntry,
  reportTurn,
  showThread,
} from "../../../page/conversation/conversation.fixture.ts";
import { renderMessages } from "../../../page/conversation/frame/conversation-render.ts";
import { patchElapsedClock, patchTaskTimelineAssistantText } from "../../../page/conversation/turn/patches.ts";
import { answer } from "../../../page/runtime/timeline/timeline-records.fixture.ts";
import { state } from "../../../page/shell/state.ts";
import { TASK_TIMELINE_MAX_ENTRIES } from "../../../shared/session/progress/task-timeline.ts";

declare global {
  /** Milliseconds from having a thread's record until its first frame is drawn. */
  var openThread: (turns: number, text: string) => Promise<number>;
  /** Streams an answer into the last turn of a thread, a few characters in each frame. */
  var streamAnswer: (text: string, frames: number) => Promise<void>;
}

const LIVE_TURN = "live";
const FRAMES_A_SECOND = 60;

openConversation();
document.body.classList.remove("velmora-login-active");
await document.fonts.ready;

/** Resolves after the frame's style, layout and paint. */
const drawnFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

globalThis.openThread = async (turns, text) => {
  showThread({ id: "another" });
  await drawnFrame();
  const { messages, taskTimeline = [] } = finishedTurns(turns - 1, text);
  const entries = [...taskTimeline, readEntry(1, { turnMessageId: LIVE_TURN })].slice(-TASK_TIMELINE_MAX_ENTRIES);
  reportTurn(null, LIVE_TURN);
  const start = performance.now();
  showThread({ messages: [...messages, prompt(LIVE_TURN)], taskTimeline: entries });
  await drawnFrame();
  return performance.now() - start;
};

globalThis.streamAnswer = async (text, frames) => {
  const earlier = state.taskTimeline;
  for (let frame = 0; frame < frames; frame++) {
    const segment = answer(2, text.slice(0, 4 * (frame + 1)), { turnMessageId: LIVE_TURN, status: "streaming" });
    state.taskTimeline = [...earlier, segment];
    if (!patchTaskTimelineAssistantText(segment.id, segment.text!, segment.status)) renderMessages();
    // Once a second the clock ticks, and some other event has the whole conversation drawn.
    if (frame % FRAMES_A_SECOND === 0) {
      patchElapsedClock(LIVE_TURN);
      renderMessages();
    }
    await new Promise(requestAnimationFrame);
  }
};
