// The page with a thread on screen whose records a test decides.
import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { TaskTimelineEntry } from "../../shared/session/progress/task-timeline.ts";
import type { Session, SessionMessage, TurnEnd } from "../../shared/session/session.ts";
import { sessionId, turnMessageId } from "../runtime/session-records.fixture.ts";
import { answer, toolEntry } from "../runtime/timeline/timeline-records.fixture.ts";
import { message } from "../runtime/turn/turn-records.fixture.ts";
import { el } from "../shell/elements.ts";
import { bootstrapData, lifecycle, openPage, storedSession } from "../shell/fake-bridge.fixture.ts";
import { renderPlace } from "../shell/render.ts";
import { state } from "../shell/state.ts";
import { sessionRuntimeProjectionStore } from "../shell/stores.ts";
import { applySessionView } from "../shell/threads/session-view.ts";
import { handleFeedInteraction } from "./frame/feed-clicks.ts";
import { startConversation } from "./glue.ts";

/**
 * Holds the teardown of the page opened last, so that the next opening can undo it; undefined
 * until the first.
 */
let stop: (() => void) | undefined;
/**
 * Never reset, so each reported turn carries a higher revision than the one before, also across
 * tests.
 */
let revision = 0;

export function openConversation(members: Partial<CorvantaApi> = {}): void {
  // The earlier page is torn down before a new one is built; otherwise its click listener would
  // stay on the document and handle each click twice.
  stop?.();
  openPage(members);
  // The projection store outlives a page, so the session's last reported turn would otherwise
  // carry over into the next test.
  sessionRuntimeProjectionStore.delete(sessionId);
  state.bootstrap = bootstrapData();
  const leave = startConversation();
  // Clicks are handled at the document, which lets tests press elements that a later draw creates.
  const onClick = ({ target }: Event) => handleFeedInteraction(target as Element);
  document.addEventListener("click", onClick);
  // Set only once the conversation has started and the listener is attached, since it needs both
  // to undo them.
  stop = () => {
    leave();
    document.removeEventListener("click", onClick);
  };
  // Forgets the folds and the paced texts of the test before.
  showThread({ id: "another", messages: [prompt()] });
}

/**
 * Draws at once, so a test can read the DOM on the next line, apart from what the page itself
 * delays.
 */
export const draw = (): void => renderPlace("conversation");

/**
 * The changes are laid over a stored session under the test's usual id, unless they carry an id of
 * their own. The session is applied before the draw, which reads it from the state.
 */
export function showThread(changes: Partial<Session>): void {
  applySessionView(storedSession(sessionId, changes));
  draw();
}

/** Tells the page how a turn stands, by default the first: how it ended, or null while it is in work. */
export function reportTurn(end: TurnEnd | null, id = turnMessageId): void {
  // This changes the store without drawing; a test that wants to see the effect calls draw or
  // showThread afterwards.
  sessionRuntimeProjectionStore.applySessionProjection(lifecycle(sessionId, ++revision, { latestTurn: { id, end } }));
}

/**
 * The default id makes this the prompt of the turn that reportTurn speaks of by default. Another
 * id begins another turn.
 */
export const prompt = (id = turnMessageId, content = "Read the notes"): SessionMessage =>
  message(id, 0, { role: "user", title: "You", content });

/**
 * The sequence also names the file, so entry 2 reads notes-2.md and a row can be recognised by its
 * text.
 */
export const readEntry = (sequence: number, changes: Partial<TaskTimelineEntry> = {}): TaskTimelineEntry =>
  toolEntry({
    sequence,
    toolRef: { actionKind: "read", target: `notes-${sequence}.md` },
    detail: "Three lines",
    ...changes,
  });

/** Turns that each read a file and answer. */
export function finishedTurns(
  count: number,
  text = "The notes are short.",
): Pick<Session, "messages" | "taskTimeline"> {
  // Turns are numbered from one: a count of 2 gives turn-1 and turn-2, and their ids appear in the
  // answers. A larger count keeps the earlier turns identical, so a test can add turns to a thread
  // on screen.
  const ids = Array.from({ length: count }, (_, index) => `turn-${index + 1}`);
  return {
    messages: ids.flatMap((id) => [prompt(id), message(`${id}-answer`, 5, { content: `${text} (${id})` })]),
    taskTimeline: ids.flatMap((id) => [
      readEntry(1, { id: `tool:${id}`, turnMessageId: id }),
      answer(2, `${text} (${id})`, { id: `assistant:${id}`, turnMessageId: id, messageId: `${id}-answer` }),
    ]),
  };
}

/**
 * Returns the first match in the whole document. The type hides that it may be null, so a missing
 * element shows up as an error at the first use of the result.
 */
export const find = <Found extends HTMLElement>(selector: string): Found => document.querySelector<Found>(selector)!;

/** The visible texts of what a selector finds in the conversation. */
export function textsOf(selector: string): string[] {
  // An element counts as hidden when it or an ancestor has the attribute or the class. Hiding by
  // other styles isn't noticed, and the texts come in document order.
  const shown = [...el.messageStream.querySelectorAll<HTMLElement>(selector)].filter(
    (found) => !found.closest("[hidden], .hidden"),
  );
  return shown.map(({ textContent }) => textContent);
}
