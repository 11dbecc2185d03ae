// A turn folds its work away, or brings it back, above the answer that is being read, which stays where it is.

const lastTurn = (stream: Element) => [...stream.querySelectorAll(":scope > [data-conversation-turn]")].at(-1);
const lastAnswer = (turn: Element) => [...turn.querySelectorAll(".turn-feed > .message.assistant")].at(-1);
const placeOf = (answer: Element) => answer.getBoundingClientRect().top;

/**
 * The browser keeps the place wherever the view can scroll. At the top of a short thread it can't: the thread then begins
 * lower than usual, until it has another turn.
 */
export function keepReadingPlace(stream: HTMLElement, next: Element, commit: () => void): void {
  const [turn, incoming] = [lastTurn(stream), lastTurn(next)];
  const isSameTurn = turn?.getAttribute("data-conversation-turn") === incoming?.getAttribute("data-conversation-turn");
  const answer = turn && isSameTurn && foldsAnew(turn, incoming) ? lastAnswer(turn) : undefined;
  const before = answer && placeOf(answer);
  commit();
  if (!isSameTurn) stream.style.marginTop = "";
  const present = answer?.isConnected ? answer : turn && lastAnswer(turn);
  if (before === undefined || !present) return;
  const room = Number.parseFloat(stream.style.marginTop || "0") + before - placeOf(present);
  stream.style.marginTop = room > 0 ? `${room}px` : "";
  if (room < 0) stream.parentElement!.scrollTop -= room;
}

/** False for a turn that isn't drawn anew. */
function foldsAnew(turn: Element, incoming: Element | undefined): boolean {
  const [shown, next] = [turn, incoming].map((one) => one?.querySelector<HTMLElement>("[data-turn-work-status]"));
  const isFolded = (clock: Element) => clock.querySelector("[data-turn-process-toggle]")?.ariaExpanded === "false";
  return !!shown && !!next && (shown.hidden !== next.hidden || isFolded(shown) !== isFolded(next));
}
