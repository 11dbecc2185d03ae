/*
 * Checks the live source panel in a real page, since scroll positions, heights and hit tests need
 * layout and the style sheets. Each test feeds recorded argument pieces into a store, builds a
 * fresh tail from it and mounts that before a composer. A mount either patches the tail that
 * already stands there or replaces it, and the tests tell the two apart by element identity. The
 * page and the store are made anew before each test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import "../../../styles/tokens.css";
import "../../../styles/base.css";
import "../live-tail.css";
import { createLiveTailElement } from "../live-tail-element.ts";
import { deriveLiveTailProgress } from "../progress/live-progress.ts";
import { argumentStream } from "./argument-stream.fixture.ts";
import {
  mountConversationLiveSourceHost,
  patchLiveSourceEvidence,
  prepareLiveSourceView,
} from "./live-source-panel.ts";
import { deriveProcessVizView } from "./process-view.ts";
import { ProcessVizStore } from "./tool-argument-store.ts";

let composer: HTMLElement;
let store: ProcessVizStore;

beforeEach(() => {
  document.body.innerHTML = '<main><div class="composer"></div></main>';
  composer = document.querySelector(".composer") as HTMLElement;
  store = new ProcessVizStore();
});
afterEach(() => document.body.replaceChildren());

/**
 * Reads the store at the moment of the call, so pieces must be ingested before a tail is built.
 */
const buildTail = (turn = "turn", percent = 10) =>
  createLiveTailElement(
    turn,
    "en-US",
    { ...deriveLiveTailProgress({}), percent, isMeasured: true },
    deriveProcessVizView(store, "stream", "generic"),
  );
const mount = (tail = buildTail()) => mountConversationLiveSourceHost(composer, tail);
const find = (selector: string) => composer.parentElement?.querySelector(selector) as HTMLElement;
const area = () => find(".thread-live-source-code");
const button = (title: string) => find(`button[title="${title}"]`) as HTMLButtonElement;
const distanceFromEnd = () => area().scrollHeight - area().clientHeight - area().scrollTop;
/**
 * Scroll events are dispatched as part of a frame, so the listener that shows or hides the jump
 * button has run only after such a wait.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
/**
 * Finds the line by a point just inside the top left corner, which tells what the user sees
 * whatever the scroll offset is.
 */
const topLine = () => {
  const { left, top } = area().getBoundingClientRect();
  return document.elementFromPoint(left + 20, top + 10)?.textContent;
};

/** The arguments of a call that writes a file of numbered lines, in pieces. */
function recordedStream(lineCount: number) {
  const content = Array.from({ length: lineCount }, (_, index) => `const line${index} = "${index}";`).join("\n");
  return argumentStream("write_file", { path: "src/lines.ts", content }, { pieceLength: 70 });
}

test("a file that is being written stays at its end, or where the user reads", async () => {
  const stream = recordedStream(300);
  // The 109 pieces give 54.5 here; slice cuts that to 54 in both places, so the halves neither
  // overlap nor leave a gap.
  const half = stream.length / 2;
  for (const delta of stream.slice(0, half)) {
    store.ingest(delta);
    mount();
    // A pixel of tolerance is needed because scrollTop may be fractional while the two heights are
    // rounded.
    expect(distanceFromEnd()).toBeLessThanOrEqual(1);
  }
  const tail = find("[data-turn-live-tail]");
  await nextFrame();

  // This is well beyond the 24 pixels within which the panel follows the end. The line now at the
  // top must be line100 or later, or it would have left the panel when the last 200 of 300 lines
  // remain.
  area().scrollTop -= 200;
  await nextFrame();
  const read = topLine();
  // The panel shows the newest 200 lines, so that older ones leave it above.
  for (const delta of stream.slice(half)) {
    store.ingest(delta);
    mount();
    await nextFrame();
  }
  // The same element is still mounted, so the updates were patched in and the reading position
  // could survive.
  expect(find("[data-turn-live-tail]")).toBe(tail);
  expect(area().querySelectorAll(".thread-source-line")).toHaveLength(200);
  expect(area().textContent?.endsWith('const line299 = "299";')).toBe(true);
  expect(topLine()).toBe(read);

  expect(button("Jump to latest").hidden).toBe(false);
  button("Jump to latest").click();
  expect(distanceFromEnd()).toBeLessThanOrEqual(1);
  expect(button("Jump to latest").hidden).toBe(true);
});

test("a panel keeps what the user made of it, and its progress goes on", async () => {
  const stream = recordedStream(80);
  // Of 28 pieces the first 8 go in now; the rest arrive while the panel is collapsed.
  for (const delta of stream.slice(0, -20)) store.ingest(delta);
  mount();
  const height = area().clientHeight;
  button("Expand source").click();
  expect(area().clientHeight).toBeGreaterThan(height);
  button("Compact source").click();
  expect(distanceFromEnd()).toBeLessThanOrEqual(1);

  const collapse = button("Collapse source");
  collapse.click();
  for (const delta of stream.slice(-20)) store.ingest(delta);
  // The same turn makes this a patch, so the collapsed state stays while percentage and size move
  // on.
  mount(buildTail("turn", 42));
  expect(area().hidden).toBe(true);
  expect(button("Expand source").disabled).toBe(true);
  expect(collapse.ariaExpanded).toBe("false");
  expect(find(".thread-live-percent").textContent).toBe("42%");
  // The arguments for 80 lines come to 1934 characters, shown rounded.
  expect(find(".thread-live-source-head strong").textContent).toBe("2 KB");

  button("Show source").click();
  expect(button("Expand source").disabled).toBe(false);
  expect(distanceFromEnd()).toBeLessThanOrEqual(1);
});

test("another turn, a hidden tail and one without a turn take the mounted tail's place", () => {
  for (const delta of recordedStream(5)) store.ingest(delta);
  const hidden = () => Object.assign(buildTail(), { hidden: true });
  const host = mount();
  // Each step breaks one condition for patching: a different turn, no turn, no turn twice in a
  // row, a turn after none, a hidden newcomer, and a hidden tail already mounted.
  for (const tail of [buildTail("other"), buildTail(""), buildTail(""), buildTail(), hidden(), buildTail()]) {
    expect(mount(tail)).toBe(host);
    expect([...(host?.children ?? [])]).toEqual([tail]);
    expect(tail.querySelectorAll(".thread-source-control")).toHaveLength(3);
  }
  expect(host?.nextElementSibling).toBe(composer);
  // A composer without a parent offers no place for the host.
  expect(mountConversationLiveSourceHost(document.createElement("div"), buildTail())).toBeUndefined();
});

test("controls are added once, and a panel without them takes plain text", () => {
  for (const delta of recordedStream(5)) store.ingest(delta);
  const prepared = buildTail();
  prepareLiveSourceView(prepared);
  prepareLiveSourceView(prepared);
  expect(prepared.querySelectorAll("[data-source-expand]")).toHaveLength(1);

  const plain = buildTail();
  const code = plain.querySelector(".thread-live-source-code code");
  // This tail was never prepared, so its code holds no line elements and the patch must write bare
  // text.
  (code as Element).textContent = "old";
  expect(patchLiveSourceEvidence(plain, prepared)).toBe(true);
  expect([code?.childElementCount, code?.textContent]).toEqual([0, prepared.querySelector("code")?.textContent]);

  const withoutSource = createLiveTailElement("turn", "en-US", deriveLiveTailProgress({}), null);
  expect(patchLiveSourceEvidence(plain, withoutSource)).toBe(false);
  expect(patchLiveSourceEvidence(withoutSource, plain)).toBe(false);
});
