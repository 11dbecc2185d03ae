/*
 * Renders Markdown as it grows and checks the live DOM after each step: its markup, the identity
 * of its nodes, the selection and the pieces that are still fading in. Most checks work on a
 * shared `container` that is attached to the page, because a detached element gets no fades. Where
 * markup alone matters, detached elements are compared with a rendering that has no history. Some
 * tests also pass a second element to `reconcileContent`, which is how a redrawn conversation
 * takes over a live one.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { renderMarkdownInto } from "../markdown/render-markdown.ts";
import { renderConversationMarkdownInto } from "./conversation-markdown.ts";
import { reconcileContent } from "./reconcile-content.ts";
import { highlightConversationSkills } from "./skill-chips.ts";

const root = document.documentElement;
let container: HTMLElement;

beforeEach(() => {
  container = document.body.appendChild(document.createElement("div"));
});
afterEach(() => {
  document.body.replaceChildren();
  // The attribute sits on the root element, so emptying the body doesn't remove it, and later
  // tests would run without fades.
  root.removeAttribute("data-reduce-motion");
});

/**
 * The texts of the pieces still fading in, in document order. An empty list means that no wrapper
 * is left, which is what tests wait for before they rely on plain text nodes.
 */
const reveals = () => [...container.querySelectorAll("[data-stream-reveal]")].map((wrapper) => wrapper.textContent);
/**
 * Leaves out the number in tooltip ids, so that it can't make two renderings of the same link
 * differ.
 */
const html = (element: Element) => element.innerHTML.replace(/md-local-file-tooltip-\d+/g, "");
/**
 * A new element has no remembered blocks, so its text is read and built from the beginning. That
 * makes it the measure for an element that was updated in steps.
 */
function fresh(markdown: string, streaming: boolean): string {
  const element = document.createElement("div");
  renderConversationMarkdownInto(element, markdown, skills, streaming);
  return html(element);
}

const skills = [{ id: "skill-1", name: "PDF tools", commandHint: "$pdf" }];
/**
 * Full of places where later text changes what earlier text means: a row becomes a table head only
 * through the line of dashes below it, a star may stay unpaired, and the fence holds a blank line
 * and something like a table row. Blocks also follow each other without blank lines, so a new line
 * can still alter the block before it.
 */
const answer = `# Title *a

Text with **bold**, \`code\` and [a file](/tmp/a.md).
| not | a table |
| a | b |
| --- | --- |
| 1 | *2* |

| a row

| another

| a third

- one
  - two *.ts
1. first
2. second /pdf
| x |
|---|
para | graph
--- | ---
\`\`\`ts
const a = 'b';

| c |
\`\`\`
> quote
last`;

test.each([1, 5])("text typed in pieces of %d shows at each step what a new rendering shows", (size) => {
  root.setAttribute("data-reduce-motion", "");
  // Shifts the cuts: with size 5 the first round stops at 1, 6, 11 and the next at 2, 7, 12, so
  // that over the rounds each prefix is reached by a step of five characters.
  for (let first = 1; first <= size; first++) {
    const typed = document.createElement("div");
    for (let end = first; end < answer.length; end += size) {
      renderConversationMarkdownInto(typed, answer.slice(0, end), skills, true);
      expect(html(typed), answer.slice(0, end)).toBe(fresh(answer.slice(0, end), true));
    }
    // Streaming ends here, so lines that were shown otherwise than written have to be read again,
    // from the first such line on.
    renderConversationMarkdownInto(typed, answer, skills);
    expect(html(typed)).toBe(fresh(answer, false));
  }
});

test("what is written stays in place, with the selection in it", async () => {
  renderConversationMarkdownInto(container, "one two\n\nthree", [], true);
  // While pieces fade, a paragraph is split into wrappers. Only afterwards is `firstChild` the
  // whole text node that the offsets below count in.
  await eventually(() => expect(reveals()).toEqual([]));
  const [first, second] = container.children;
  getSelection()!.setBaseAndExtent(first!.firstChild!, 4, second!.firstChild!, 5);
  renderConversationMarkdownInto(container, "one two\n\nthree four", [], true);
  // The text no longer begins with the former one, so it is read from the start. The first
  // paragraph is still kept because its lines are equal, and the second is changed only after
  // "three", where the selection ends.
  renderConversationMarkdownInto(container, "one two\n\nthree **four**\n\nfive", [], false);
  expect(container.children[0]).toBe(first);
  expect(container.children[1]).toBe(second);
  expect(getSelection()!.toString()).toBe("two\n\nthree");
});

test("new characters fade in, go on through another rendering and leave plain text behind", async () => {
  renderConversationMarkdownInto(container, "one", [], true);
  await eventually(() => expect(reveals()).toEqual([]));
  renderConversationMarkdownInto(container, "one 👩‍🚀 x", [], true);
  const wrapper = container.querySelector("[data-stream-reveal]");
  // Only what follows "one" is wrapped, one wrapper for each grapheme: the astronaut is several
  // code points but a single piece.
  expect(reveals()).toEqual([" ", "👩‍🚀", " ", "x"]);

  // This element is detached and so has no fades of its own. The live wrappers have to survive the
  // merge.
  const incoming = document.createElement("div");
  renderConversationMarkdownInto(incoming, "one 👩‍🚀 xy", [], true);
  reconcileContent(container, incoming);
  expect(container.querySelector("[data-stream-reveal]")).toBe(wrapper);
  renderConversationMarkdownInto(container, "one 👩‍🚀 xyz", [], false);
  // "y" is missing because it came with the merge, which animates nothing here. "z" fades although
  // this call ends the streaming, since the container still had its streaming class when the call
  // began.
  expect(reveals()).toEqual([" ", "👩‍🚀", " ", "x", "z"]);
  await eventually(() => expect(reveals()).toEqual([]));
  expect(container.querySelector("p")!.childNodes).toHaveLength(1);
});

test("a text that comes at once shows without an animation for each of its characters", () => {
  // 5,000 characters in a single step, in a container that is otherwise fit for animation.
  renderConversationMarkdownInto(container, "word ".repeat(1_000), [], true);
  expect(reveals()).toEqual([]);
});

test("a conversation that a panel covers grows without animations", () => {
  renderConversationMarkdownInto(container, "one", [], true);
  container.inert = true;
  renderConversationMarkdownInto(container, "one two", [], true);
  // "two" just shows, while the fades that began before the container became inert are left to
  // run.
  expect([container.textContent, reveals()]).toEqual(["one two", ["o", "n", "e"]]);
});

test.each([
  ["one three", "one big three", ["big "]],
  ["one big three", "one three", []],
])("a revision of %s points out what is new", (before, after, changed) => {
  renderConversationMarkdownInto(container, `same\n\n${before}`);
  // Being revised, the text is compared as a whole and not by remembered blocks. Added words are
  // marked, removed ones leave nothing to mark.
  renderConversationMarkdownInto(container, `same\n\n${after}`, [], false, true);
  expect(reveals()).toEqual(changed);
  expect(container.textContent).toBe(`same${after}`);
});

test("skills that are named or called become chips, but not inside words, code or links", () => {
  // The aliases are "pdf tools", "/pdf" and "$pdf", matched in any case. "a/pdf" fails because a
  // word character comes before the slash, "$pdf-x" because a hyphen follows; the last two match
  // but stand in code and in a link.
  const text = "Use pdf TOOLS, $PDF or /pdf; not a/pdf, $pdf-x, `$pdf` or [$pdf](https://a.b).";
  renderMarkdownInto(container, text);
  highlightConversationSkills(container, skills, true);
  const chips = () => [...container.querySelectorAll<HTMLElement>(".message-skill-token")];
  expect(chips().map((chip) => [chip.dataset.skillId, chip.textContent])).toEqual(
    Array(3).fill(["skill-1", "PDF tools"]),
  );

  // An answer tells the user what to type.
  renderConversationMarkdownInto(container, text, skills);
  // Without the prompt flag "/pdf" turns into a code element, which therefore comes before the one
  // written in the Markdown.
  expect(chips()).toHaveLength(2);
  expect(Array.from(container.querySelectorAll("code"), (code) => code.textContent)).toEqual(["/pdf", "$pdf"]);
});

test("a container shows the whole text again when its content or the skills have changed meanwhile", () => {
  const text = "first\n\nuse $pdf";
  renderConversationMarkdownInto(container, text, [], true);
  // The text is the same but the skills differ, so nothing that was remembered may be kept.
  renderConversationMarkdownInto(container, text, skills, true);
  expect(container.textContent).toBe("firstuse PDF tools");

  const incoming = document.createElement("div");
  renderConversationMarkdownInto(incoming, "other\n\nuse $pdf", skills, true);
  // The merge hands over the record of "other" along with the content, so the next call sees that
  // its own text isn't what is shown.
  reconcileContent(container, incoming);
  renderConversationMarkdownInto(container, text, skills, true);
  expect(container.textContent).toBe("firstuse PDF tools");

  // The record still holds this very text. Only the last element, now gone, tells that the
  // container has to be filled again.
  container.replaceChildren();
  renderConversationMarkdownInto(container, text, skills, true);
  expect(container.textContent).toBe("firstuse PDF tools");
});

// Both bars are a `div` and would otherwise be merged. Their buttons differ on purpose, since an
// equal bar would be left in place.
test("an action bar is replaced and never merged", () => {
  container.innerHTML = '<div class="message-actions"><button>a</button></div>';
  const incoming = document.createElement("div");
  incoming.innerHTML = '<div class="message-actions"><button>b</button></div>';
  const bar = incoming.firstChild;
  reconcileContent(container, incoming);
  expect(container.firstChild).toBe(bar);
});

test("a long code block stays whole when the conversation is drawn anew in the middle of it", () => {
  const source = Array.from({ length: 200 }, (_, line) => `const value${line} = "text ${line}";\n`).join("");
  const show = (element: Element, length: number) =>
    renderConversationMarkdownInto(element, `\`\`\`ts\n${source.slice(0, length)}`, [], true);
  // Starts above the 2,000 characters from which a block grows by its last lines only.
  for (let length = 2_500; length < 5_000; length += 100) show(container, length);
  const redrawn = document.createElement("div");
  show(redrawn, 5_000);
  // The merge brings in nodes that were built whole, so the count of finished nodes has to be
  // forgotten; going by the old one, the next step would remove or keep the wrong lines.
  reconcileContent(container, redrawn);
  for (let length = 5_000; length < 6_000; length += 100) {
    show(container, length);
    expect(container.querySelector("code")!.textContent).toBe(source.slice(0, length));
  }
});

test("a long code block keeps its finished lines while it grows, and ends as if it had come whole", () => {
  const [container, whole] = [document.createElement("div"), document.createElement("div")];
  const source = "const a = 1;\n".repeat(300);
  const show = (length: number) =>
    renderConversationMarkdownInto(container, `\`\`\`js\n${source.slice(0, length)}`, [], true);
  // It takes two steps: the first builds the block whole and only notes it, the second replaces
  // its content with counted nodes. The first child stays the same from then on.
  for (const length of [2_500, 2_600]) show(length);
  const firstLines = container.querySelector("code")!.firstChild;
  // Lines are 13 characters long and steps 7, so the cuts wander through the line: 2,607 ends
  // after "const a", 2,614 after the "c" of the next line.
  for (let length = 2_607; length < source.length; length += 7) {
    show(length);
    expect(container.querySelector("code")!.textContent).toBe(source.slice(0, length));
  }
  expect(container.querySelector("code")!.firstChild).toBe(firstLines);
  // The closed fence has the block built whole, which must leave no trace of the elements that
  // held the finished lines.
  for (const element of [container, whole]) renderConversationMarkdownInto(element, `\`\`\`js\n${source}\`\`\``);
  expect(container.innerHTML).toBe(whole.innerHTML);
});
