/*
 * Mounts the review editor in the page, changes its content by keyboard or by events, and compares
 * the Markdown that onChange received last. What matters is both how an edited block is written
 * and that its neighbours keep their source text.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { mountMarkdownReviewEditor } from "./review-editor.ts";

afterEach(() => document.body.replaceChildren());

function mount(markdown: string) {
  const editor = document.body.appendChild(document.createElement("div"));
  const onChange = vi.fn<(markdown: string) => void>();
  mountMarkdownReviewEditor(editor, markdown, onChange);
  // Before the first change `written` gives undefined, so a test that edits nothing has to send an
  // input event itself.
  return { editor, written: () => onChange.mock.lastCall?.[0] };
}

function placeCaretAfter(node: Node): void {
  // Collapsing a selection of the children leaves the caret inside the node, behind its last
  // content, so typed text joins that block.
  getSelection()!.selectAllChildren(node);
  getSelection()!.collapseToEnd();
}

test("a document comes back as it was", () => {
  const markdown = `# Title

Two lines with **bold**, *soft*, \`code\`
and a [link](https://example.com/) and [a.md](/tmp/a.md).

1. one
   - inner
2. two
   1. deep
   2. deeper
3. three

7. seven

> quoted
> twice

| a | b \\| c |
| --- | --- |
| 1 | 2 |

\`\`\`\`md
\`\`\`js
let a;
\`\`\`
\`\`\`\``;
  const { editor, written } = mount(markdown);
  // Nothing was edited before this event, so the source has to come back to the letter, with its
  // gaps and its longer fence.
  editor.dispatchEvent(new InputEvent("input"));
  expect(written()).toBe(markdown);
});

test("typed lines stay apart and keep their place", async () => {
  const { editor, written } = mount("");
  editor.focus();
  await userEvent.keyboard("first{Enter}second");
  expect(written()).toBe("first\n\nsecond");
});

test("a new item counts on, new code lines stay in the code", async () => {
  const { editor, written } = mount("1. a\n   1. b\n   2. c\n2. d\n\n```\nx\n```");
  // Items are found in document order across levels, so index 1 is the inner "b". The new one
  // takes 2 and "c" moves on to 3, while the outer "d" stays 2.
  placeCaretAfter(editor.querySelectorAll("li")[1]!);
  await userEvent.keyboard("{Enter}new");
  placeCaretAfter(editor.querySelector("code")!);
  await userEvent.keyboard("{Enter}y");
  expect(written()).toBe("1. a\n   1. b\n   2. new\n   3. c\n2. d\n\n```\nx\ny\n```");
  expect([...editor.querySelectorAll("li")].map((item) => item.value)).toEqual([1, 1, 2, 3, 2]);
});

test("an edited line keeps its pictures, and the words of its links to files", async () => {
  const line = "See [the plan](/tmp/a.md), ![a map](/tmp/a.png) and ![b](https://example.com/b.png) now";
  const { editor, written } = mount(line);
  placeCaretAfter(editor.querySelector("p")!);
  // The paragraph no longer looks as it did when mounted, so its links and pictures have to be
  // written from the elements.
  await userEvent.keyboard("!");
  expect(written()).toBe(`${line}!`);
});

test("an edited list keeps the numbers that it leaves out", async () => {
  const { editor, written } = mount("1. a\n2. b\n7. c\n8. d");
  // The 7 doesn't follow from 2, so it stays with its item. The 8 did follow, so "d" counts on to
  // 9 behind the new item.
  placeCaretAfter(editor.querySelectorAll("li")[2]!);
  await userEvent.keyboard("{Enter}new");
  expect(written()).toBe("1. a\n2. b\n7. c\n8. new\n9. d");
});

// A countdown keeps its last number: with four items and an end of 1, the first becomes 1 + 4 - 1
// = 4. The numbers 2, 1, 1, 2, 3 don't fall by one each time, so they count up from the first.
test.each([
  ["a new item in a countdown raises those above it", "3. a\n2. b\n1. c", 1, "{Enter}new", "4. a\n3. b\n2. new\n1. c"],
  ["one at its end does so, too", "3. a\n2. b\n1. c", 2, "{Enter}new", "4. a\n3. b\n2. c\n1. new"],
  ["numbers in disorder count up", "2. a\n1. b\n1. x\n2. y\n3. z", 1, "!", "2. a\n3. b!\n4. x\n5. y\n6. z"],
])("%s", async (_, markdown, item, keys, expected) => {
  const { editor, written } = mount(markdown);
  placeCaretAfter(editor.querySelectorAll("li")[item]!);
  await userEvent.keyboard(keys);
  expect(written()).toBe(expected);
});

test.each([
  ["in its item", "<ul><li>a<ul><li>b</li></ul></li></ul>"],
  ["beside its item", "<ul><li>a</li><ul><li>b</li></ul></ul>"],
])("a list that was set in stands %s and is written below it", (_, lists) => {
  const { editor, written } = mount("");
  editor.innerHTML = lists;
  // Setting `innerHTML` fires no input event, so the editor has to be told.
  editor.dispatchEvent(new InputEvent("input"));
  expect(written()).toBe("- a\n  - b");
});

test("only plain text is pasted", () => {
  const { editor, written } = mount("a");
  placeCaretAfter(editor.querySelector("p")!);
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", " b");
  clipboardData.setData("text/html", "<b>b</b>");
  // A paste event made by a script inserts nothing by itself, so the text can only come from the
  // editor's own handler.
  editor
    .querySelector("p")!
    .dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  expect(written()).toBe("a b");
});

test("links in the document lead nowhere", () => {
  const { editor } = mount("[a](https://example.com)");
  // `dispatchEvent` returns false when a handler has prevented the default action, here following
  // the link.
  expect(editor.querySelector("a")!.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true }))).toBe(
    false,
  );
});

test("a keystroke leaves every other block as it was written", async () => {
  // Writing these blocks anew would change them: the `*` marker would become `-`, the `:--` would
  // become `---`, and the wide gap and the surplus cell would be lost.
  const rest =
    '\n\n\nSee pkg/__init__.py and [t](https://a.example/p "T"):\n| a |\n|:--|\n| 1 | 2 |\n\n* Run:\n  ```sh\n  npm i\n  ```';
  const { editor, written } = mount(`Intro${rest}`);
  editor.focus();
  placeCaretAfter(editor.firstChild!);
  await userEvent.keyboard("!");
  expect(written()).toBe(`Intro!${rest}`);
});
