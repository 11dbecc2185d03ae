// Replays the arguments of a tool call that writes a long file, to be looked at in both themes.
import { html, render } from "lit-html";
import { segmentedChoice } from "../../../page/controls/choice.ts";
import { createThreadLiveTail } from "../../../page/runtime/live/live-tail.ts";
import { liveTailRecords } from "../../../page/runtime/live/live-tail-records.ts";
import { mountConversationLiveSourceHost } from "../../../page/runtime/live/source/live-source-panel.ts";
import { SessionProcessVisualizationStore } from "../../../page/runtime/live/source/tool-argument-store.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";

/**
 * Top-level await holds back everything below until the text is there, so `written` can be built
 * once as a constant.
 */
const file = await (
  await fetch(new URL("../../../page/runtime/projection/projection-store.ts", import.meta.url))
).text();
/**
 * The pieces are cut from this JSON text and not from the file itself, so one may end in the
 * middle of an escape such as `\n`.
 */
const written = JSON.stringify({ path: "src/runtime/projection-store.ts", content: file });
const [sessionId, turnMessageId, streamId] = ["session", "turn", "stream"];
const longestPiece = 200;
const refreshEvery = 5;

const root = document.documentElement;
const composer = document.querySelector(".composer") as HTMLElement;
const argumentStreams = new SessionProcessVisualizationStore();
const state = {
  ...liveTailRecords(),
  session: { id: sessionId },
  runtimeSummary: null,
  runtimeSteps: [],
  taskChainBySession: {},
  streamingAnswers: {},
  toolActionResults: [],
};
let language: Language = "zh-CN";
let received = 0;
let arriving: ReturnType<typeof setInterval> | undefined;

/**
 * The builder is given `state` once and keeps working from that object. `language` and `received`
 * are reassigned later, so they go in as functions that read the present value.
 */
const buildThreadLiveTail = createThreadLiveTail({
  state,
  argumentStreams,
  language: () => language,
  // True until the last character has been received, then false for the final refresh.
  operationBelongsToTurn: () => received < written.length,
  unresolvedApprovalForTurn: () => false,
});

// Both functions are hoisted, but they use the variables above, so these calls must come after
// those declarations.
draw();
write();

/**
 * Starts the replay from nothing. It also serves the button and the language choice, so it first
 * stops a timer that may still run; otherwise two would feed the same stream.
 */
function write(): void {
  clearInterval(arriving);
  argumentStreams.clearSession(sessionId);
  // Copies new records into the same object, since the builder would not see a replacement.
  Object.assign(state, liveTailRecords());
  received = 0;
  let pieces = 0;
  arriving = setInterval(() => {
    // A piece has at most 200 characters. `slice` cuts the last one short, and counting its real
    // length keeps `received` from passing the end.
    const argsDelta = written.slice(received, received + Math.ceil(Math.random() * longestPiece));
    received += argsDelta.length;
    argumentStreams.ingest(sessionId, {
      streamId,
      turnMessageId,
      toolCallIndex: 0,
      toolName: "write_file",
      argsDelta,
      totalArgsLength: received,
    });
    const isDone = received >= written.length;
    if (isDone) {
      clearInterval(arriving);
      // Set before the refresh below, so that the last build already finds the completion time.
      state.liveTailCompletedAtByTurn[turnMessageId] = Date.now();
    }
    // Refreshes on pieces 5, 10, 15 and so on, about four times a second, and on the last piece
    // whatever its number.
    if (isDone || ++pieces % refreshEvery === 0) refresh();
  }, 50);
}

function refresh(): void {
  const tail = buildThreadLiveTail(turnMessageId);
  // Without a tail, the composer keeps what it showed before.
  if (tail) mountConversationLiveSourceHost(composer, tail);
}

/**
 * Each choice calls this again so that the controls show the new value; lit-html updates the
 * header in place.
 */
function draw(): void {
  render(
    html`
      ${segmentedChoice({
        label: "theme",
        value: root.dataset.theme ?? "dark",
        options: [
          { value: "light", label: "浅色" },
          { value: "dark", label: "深色" },
        ],
        choose: (chosen) => {
          root.dataset.theme = chosen;
          draw();
        },
      })}
      ${segmentedChoice<Language>({
        label: "language",
        value: language,
        options: [
          { value: "zh-CN", label: "中文" },
          { value: "en-US", label: "English" },
        ],
        choose: (chosen) => {
          language = chosen;
          draw();
          write();
        },
      })}
      <button class="button" @click=${write}>重新写入</button>
    `,
    document.querySelector("header") as HTMLElement,
  );
}
