// A long thread opens with its last turns; earlier ones are drawn when the user scrolls towards them.
import type { SessionMessage } from "../../../shared/session/session.ts";
import { el } from "../../shell/elements.ts";
import { renderPlace } from "../../shell/render.ts";

export const TURNS_AT_A_TIME = 10;

let sessionId: string | undefined;
/** How many turns at the thread's start aren't drawn. */
let undrawn = 0;

/** Returns the index of the first message to draw. */
export function firstDrawnMessage(viewedSessionId: string, messages: readonly SessionMessage[]): number {
  const prompts = [...messages.keys()].filter((index) => messages[index]!.role === "user");
  const earlier = Math.max(0, prompts.length - TURNS_AT_A_TIME);
  undrawn = viewedSessionId === sessionId ? Math.min(undrawn, earlier) : earlier;
  sessionId = viewedSessionId;
  return undrawn === 0 ? 0 : prompts[undrawn]!;
}

/** Also fills a window that is taller than the drawn turns. What the user is reading stays where it is. */
export function drawEarlierTurnsNearTop(): void {
  const body = el.conversationBody;
  const first = el.messageStream.firstElementChild;
  if (undrawn === 0 || !first || body.scrollTop > body.clientHeight) return;
  const { top } = first.getBoundingClientRect();
  undrawn = Math.max(0, undrawn - TURNS_AT_A_TIME);
  renderPlace("conversation");
  // The browser does this itself, except at the very top.
  const moved = first.getBoundingClientRect().top - top;
  if (Math.abs(moved) >= 1) body.scrollTop += moved;
}
