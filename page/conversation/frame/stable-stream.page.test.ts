/*
 * Exercises the message stream in a real document: frames are built, committed to a root, and the
 * elements then on screen are compared with those of earlier commits. The stream and its root are
 * renewed before each test, so cached articles never pass from one test to the next, while within
 * a test each commit builds on the one before. What counts is mostly identity, since an element
 * that was replaced by an equal one has lost its selection.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { element } from "../element.ts";
import { createStableMessageStream, type MessageFrame, type StableMessageStream } from "./stable-stream.ts";

let root: HTMLElement;
let stream: StableMessageStream;

beforeEach(() => {
  root = element("div");
  // The root has to be in the document, as a selection can't cover detached nodes.
  document.body.replaceChildren(root);
  stream = createStableMessageStream(root);
});

/**
 * Draws one whole frame and returns every element under the root in document order. A lone article
 * is therefore at index 0, and inside a turn the section comes first and its article is at 1.
 */
function commit(build: (frame: MessageFrame) => Node[], sessionId = "session"): Element[] {
  const frame = stream.begin(sessionId);
  frame.target.append(...build(frame));
  frame.commit();
  return [...root.querySelectorAll("*")];
}

const article = (id: string, text: string) => () => element("article", { "data-message-id": id }, text);
const turn = (id: string, ...children: Node[]) => element("section", { "data-conversation-turn": id }, ...children);
const row = (id: string) => element("div", { "data-task-timeline-entry": id }, id);

test("an article is built once for each signature, and stays when it comes out the same", () => {
  const create = vi.fn(article("a", "Hello"));
  const [first] = commit((frame) => [frame.message("a", "1", create)]);
  commit((frame) => [frame.message("a", "1", create)]);
  expect(create).toHaveBeenCalledOnce();
  // The new signature makes `create` run again, but its result equals the cached node, so the
  // cached one stays. Another session empties the cache, and the same content then gets a new
  // element.
  expect(commit((frame) => [frame.message("a", "2", create)])[0]).toBe(first);
  expect(commit((frame) => [frame.message("a", "2", create)], "other")[0]).not.toBe(first);
});

test("a placeholder hands its classes and its fold to the article, and takes them back", () => {
  const folded = (frame: MessageFrame) =>
    Object.assign(frame.message("a", "1", article("a", "")), { hidden: true, className: "x" });
  const [, shown] = commit((frame) => [turn("t", folded(frame))]);
  expect(shown?.matches("article.x[hidden]")).toBe(true);
  // The placeholder is a shallow clone of the article, so it starts out with the `hidden` of the
  // last commit; the fold has to be taken back explicitly.
  commit((frame) => [turn("t", Object.assign(folded(frame), { hidden: false }))]);
  expect(shown?.matches("[hidden]")).toBe(false);
});

test("a row that leaves doesn't move the ones that stay", () => {
  const [, , second] = commit(() => [turn("t", row("1"), row("2"))]);
  // Selects the text of row 2, which survives the next commit only if that element is never taken
  // out of the document, not even to be put back at once.
  getSelection()?.selectAllChildren(second!);
  commit(() => [turn("t", row("2"), row("3"))]);
  expect([root.textContent, String(getSelection())]).toEqual(["23", "2"]);
});

test("actions keep their children until their signature changes", () => {
  const actions = (signature: string, text: string) => () => [
    element("div", { "data-turn-actions": "t", "data-action-signature": signature }, text),
  ];
  commit(actions("1", "first"));
  commit(actions("1", "second"));
  expect(root.textContent).toBe("first");
  commit(actions("2", "second"));
  expect(root.textContent).toBe("second");
});

test("a turn that was left alone still has its articles when it is built again", () => {
  const create = vi.fn(article("t", "Prompt"));
  const draw = (unchanged: boolean) => (frame: MessageFrame) => [
    frame.turn("t", unchanged, () => turn("t", frame.message("t", "1", create))),
  ];
  // The first pass builds although it says unchanged, as no such turn is on screen yet. The second
  // skips the build and carries the turn's article over into the new cache. The third builds again
  // and finds the article there, so `create` has run once in all.
  for (const unchanged of [true, true, false]) commit(draw(unchanged));
  expect([create.mock.calls.length, root.textContent]).toEqual([1, "Prompt"]);
});
