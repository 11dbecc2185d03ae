/*
 * Drives the composer in a real browser with keys, dictation, input method and drops, and checks
 * the draft as plain text instead of by its markup. Each test opens a fresh session with the
 * composer focused, edits, and compares text, caret or what reached `enqueuePrompt`. The long
 * texts are there because the composer splits them into blocks and line parts, whose joints must
 * not show in the text or under the caret.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { openComposer } from "../composer.fixture.ts";
import { chooseComposerSkill } from "../glue.ts";
import { getComposerCaret, getComposerText, setComposerCaret, setComposerText } from "./composer-text.ts";

/**
 * A send stays pending forever, so the tests look at what was passed to it and nothing happens
 * after an answer.
 */
const enqueuePrompt = vi.fn(() => new Promise<never>(() => {}));
const found = {
  path: "/projects/project/我的 笔记.md",
  label: "我的 笔记.md",
  detail: "project",
  kind: "file",
} as const;

beforeEach(() => {
  // Empties the recorded calls but keeps the pending implementation, so "not called" speaks of the
  // current test alone.
  enqueuePrompt.mockClear();
  openComposer({ enqueuePrompt, searchMentions: async () => [found] });
});

test("lines are made, walked back over and deleted without leaving anything behind", async () => {
  // Shift+Enter and Ctrl+Enter both write a newline; plain Enter would submit.
  await userEvent.keyboard("one{Shift>}{Enter}{/Shift}{Control>}{Enter}{/Control}");
  expect(getComposerText()).toBe("one\n\n");
  // Deleting the sole character of the last line must not take the line with it.
  await userEvent.keyboard("x{Backspace}");
  expect(getComposerText()).toBe("one\n\n");
  // ArrowUp goes from "three" to the empty middle line, which "two" then fills.
  await userEvent.keyboard("three{ArrowUp}two");
  expect(getComposerText()).toBe("one\ntwo\nthree");
  await userEvent.keyboard("{Control>}a{/Control}{Backspace}");
  expect(getComposerText()).toBe("");
  expect(el.composer.classList).toContain("is-empty");
  expect(enqueuePrompt).not.toHaveBeenCalled();
});

test("deleting the only character leaves an empty draft, also after a click into the field", async () => {
  await userEvent.click(el.composer);
  await userEvent.keyboard("a{Backspace}");
  expect(getComposerText()).toBe("");
  expect(el.composer.classList).toContain("is-empty");
});

test("typing goes on at the caret after a dialog with a text field has closed", async () => {
  await userEvent.keyboard("ac{ArrowLeft}");
  const dialog = document.body.appendChild(document.createElement("dialog"));
  dialog.append(document.createElement("input"));
  // The dialog's input takes the focus, and the blur stores the caret between "a" and "c", at 1.
  // When the focus returns, that caret has to be restored for "b" to land there.
  dialog.showModal();
  await userEvent.keyboard("search");
  dialog.close();
  dialog.remove();
  await userEvent.keyboard("b");
  expect(getComposerText()).toBe("abc");
});

test("offsets hold across breaks that foreign content brought", () => {
  el.composer.replaceChildren("ab", document.createElement("br"), "cd");
  // The break counts as one character: "ab" spans 0 to 2, the break 2 to 3 and "cd" 3 to 5.
  setComposerCaret(3, 5);
  expect([getComposerText(), getSelection()?.toString(), getComposerCaret()]).toEqual([
    "ab\ncd",
    "cd",
    { start: 3, end: 5 },
  ]);
  el.composer.innerHTML = "<div>ab</div><div>cd</div>";
  // One character into the second block is 3 + 1 = 4, as "ab" and its newline come before it.
  getSelection()?.collapse(el.composer.lastElementChild!.firstChild, 1);
  expect([getComposerText(), getComposerCaret().start]).toEqual(["ab\ncd\n", 4]);
  // Line ends and the no-break space are normalized first, which leaves five characters, and the
  // caret 99 is cut down to 5.
  setComposerText("a\r\nb\u00a0c", 99);
  expect([getComposerText(), getComposerCaret().start]).toEqual(["a\nb c", 5]);
});

test("a pasted log is edited like any text, also where its blocks meet", async () => {
  const lines = Array.from({ length: 3_000 }, (_, line) => `line ${line} of the log`);
  setComposerText(lines.join("\n"));
  expect(getComposerText().split("\n")).toEqual(lines);
  const blocks = [...el.composer.childNodes].slice(0, -1);
  expect(blocks.length).toBeGreaterThan(3);
  // The number of lines in the first block is also the index of the line that opens the second.
  const secondBlock = blocks[0]!.textContent!.split("\n").length;

  setComposerCaret(`${lines.slice(0, secondBlock).join("\n")}\n`.length);
  // "a", a newline and "b" go in before the second block's first line. Back up behind "a", "c" is
  // typed and Delete joins the lines to "acb…"; "d" then ends the last line of the first block.
  await userEvent.keyboard("a{Shift>}{Enter}{/Shift}b{ArrowUp}{End}c{Delete}{ArrowUp}{End}d");
  lines.splice(secondBlock - 1, 2, `${lines[secondBlock - 1]}d`, `acb${lines[secondBlock]}`);
  expect(getComposerText().split("\n")).toEqual(lines);
  await userEvent.keyboard("{Shift>}{Enter}{/Shift}{Shift>}{Enter}{/Shift}e{Backspace}");
  lines.splice(secondBlock, 0, "", "");
  expect(getComposerText().split("\n")).toEqual(lines);
  // From the start of the line below the two empty ones, three Backspaces remove three newlines,
  // so four lines become one with "f" at the seam.
  await userEvent.keyboard("{ArrowDown}{Home}{Backspace}{Backspace}{Backspace}f");
  lines.splice(secondBlock - 1, 4, `${lines[secondBlock - 1]}f${lines[secondBlock + 2]}`);
  expect(getComposerText().split("\n")).toEqual(lines);

  setComposerText(lines.join("\n"));
  const lastOfBlock = el.composer.firstChild!.textContent!.split("\n").length - 1;
  setComposerCaret(lines.slice(0, lastOfBlock + 1).join("\n").length);
  // Emptying the line that closes a block must leave the line itself, and the next key must write
  // on it.
  await userEvent.keyboard("{Shift>}{Home}{/Shift}{Backspace}");
  lines[lastOfBlock] = "";
  expect(getComposerText().split("\n")).toEqual(lines);
  await userEvent.keyboard("g");
  lines[lastOfBlock] = "g";
  expect(getComposerText().split("\n")).toEqual(lines);

  await userEvent.keyboard("{Control>}a{/Control}{Backspace}");
  expect(getComposerText()).toBe("");
  expect(el.composer.classList).toContain("is-empty");
});

test("a long line is edited and copied as one, also where its parts meet", async () => {
  // 29 characters repeated 2,000 times make 58,000, so at no more than 5,000 a part the line needs
  // at least twelve.
  const line = '{"名称":"价格 price","id":12345},'.repeat(2_000);
  const text = `first\n${line}\nlast`;
  setComposerText(text);
  const parts = [...el.composer.querySelectorAll(".line-part")].map((part) => part.textContent!.length);
  expect(getComposerText()).toBe(text);
  expect(Math.max(...parts)).toBeLessThanOrEqual(5_000);

  const joint = "first\n".length + parts[0]!;
  setComposerCaret(joint);
  // "ab" is typed at the joint and "c" set between the two. The first Delete takes "b", the second
  // the character that stood behind the joint.
  await userEvent.keyboard("ab{ArrowLeft}c{Delete}{Delete}");
  expect(getComposerText()).toBe(`${text.slice(0, joint)}ac${text.slice(joint + 1)}`);
  // Parts of one line must not add line breaks to a copied selection, so three lines stay three.
  getSelection()!.selectAllChildren(el.composer);
  expect(getSelection()!.toString().split("\n")).toHaveLength(3);
});

const longLine = '{"名称":"价格 price 😀","id":12345},'.repeat(2_000);

/** Every way in which the browser itself writes into a field. */
test.each<[string, (text: string) => unknown]>([
  ["dictated", (text) => cdp().send("Input.insertText", { text })],
  ["from an input method", compose],
  ["dropped", drop],
])("a long line that is %s is split like a pasted one, and sent unchanged", async (_, insert) => {
  const text = `${longLine}\nand ${longLine}`;
  setComposerText("see: ");
  // Dictated and dropped text is taken over in `handleBeforeInput`; composed lines can't be
  // prevented and are rewritten at `compositionend`.
  await insert(text);
  await eventually(() => expect(el.composer.querySelectorAll(".line-part").length).toBeGreaterThan(20));
  expect(getComposerCaret().end).toBe("see: ".length + text.length);
  await userEvent.keyboard("!{Enter}");
  expect(enqueuePrompt).toHaveBeenCalledWith(expect.objectContaining({ prompt: `see: ${text}!` }));
});

async function compose(text: string): Promise<void> {
  // Opens a composition with provisional text, which the insertion after it replaces and commits.
  await cdp().send("Input.imeSetComposition", { text: "ming", selectionStart: 4, selectionEnd: 4 });
  await cdp().send("Input.insertText", { text });
}

/** The browser writes what is dropped, and then tells it as any input. */
async function drop(text: string): Promise<void> {
  const { right, top } = el.composer.getBoundingClientRect();
  // The composer is measured inside the test's frame, while the drag is sent in coordinates of the
  // page around it, so the frame's offset is added.
  const frame = frameElement!.getBoundingClientRect();
  const place = { x: frame.left + right - 20, y: frame.top + top + 10 };
  const data = { items: [{ mimeType: "text/plain", data: text }], dragOperationsMask: 1 };
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await cdp().send("Input.dispatchDragEvent", { type, ...place, data });
  }
}

test.each([
  ["dictated", (text: string) => cdp().send("Input.insertText", { text })],
  ["from an input method", compose],
])("lines that are %s stay lines, also inside a text", async (_, insert) => {
  setComposerText("one\ntwo");
  // Selects the "n" of "one", which the insertion replaces. "c" then shows that the caret stands
  // behind the inserted "b", before the "e".
  setComposerCaret(1, 2);
  await insert("a\n\nb");
  await userEvent.keyboard("c");
  expect(getComposerText()).toBe("oa\n\nbce\ntwo");
});

test("a long line stays split while it is typed into", async () => {
  setComposerText(longLine);
  setComposerCaret(10);
  const longest = () =>
    Math.max(...[...el.composer.querySelectorAll(".line-part")].map((part) => part.textContent!.length));
  // 1,800 characters, so ten rounds add 18,000 at one place. A part that merely grew would soon
  // pass the limit, which is checked after each round.
  const pasted = "价格a".repeat(600);
  for (let count = 0; count < 10; count++) {
    await cdp().send("Input.insertText", { text: pasted });
    expect(longest()).toBeLessThan(6_000);
  }
  expect(getComposerText()).toBe(longLine.slice(0, 10) + pasted.repeat(10) + longLine.slice(10));
});

test("a word is composed through renders, and the Enter that commits it sends nothing", async () => {
  await cdp().send("Input.imeSetComposition", { text: "nihao", selectionStart: 5, selectionEnd: 5 });
  render();
  // A synthetic key has `isComposing` false, so it is the composer's own composing state that has
  // to hold this Enter back.
  el.composer.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  await cdp().send("Input.insertText", { text: "你好" });
  expect(getComposerText()).toBe("你好");
  expect(enqueuePrompt).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  expect(enqueuePrompt).toHaveBeenCalledWith(expect.objectContaining({ prompt: "你好" }));
});

test("undo and redo go through what was typed and what the composer wrote", async () => {
  await userEvent.keyboard("see @");
  // The entry must be showing first: the mention panel gets keys before the composer, so
  // Shift+Enter picks the entry instead of starting a line.
  await eventually(() => expect(el.composerMentionPanel.textContent).toContain(found.label));
  await userEvent.keyboard("{Shift>}{Enter}{/Shift}");
  expect(getComposerText()).toBe(`see @"${found.path}" `);
  await userEvent.keyboard("{Control>}z{/Control}");
  expect(getComposerText()).toBe("see @");
  await userEvent.keyboard("{Control>}{Shift>}z{/Shift}{/Control}");
  expect(getComposerText()).toBe(`see @"${found.path}" `);
});

test("the mention panel follows the caret, and after Escape Enter sends", async () => {
  await userEvent.keyboard("a @我");
  expect(el.composerMentionPanel.hidden).toBe(false);
  // Moves the caret before the "@" without an edit, so the panel has to react to the caret alone.
  await userEvent.keyboard("{Home}");
  await eventually(() => expect(el.composerMentionPanel.hidden).toBe(true));
  await userEvent.keyboard("{End}");
  await eventually(() => expect(el.composerMentionPanel.hidden).toBe(false));
  await userEvent.keyboard("{Escape}{Enter}");
  expect(enqueuePrompt).toHaveBeenCalledWith(expect.objectContaining({ prompt: "a @我" }));
});

test("a skill chosen after a slash becomes a chip that typing goes on behind", async () => {
  // Enter picks the skill here; the typed command leaves the draft, and the chip is not part of
  // its text.
  await userEvent.keyboard("/planner{Enter}plan it");
  expect([state.activeComposerSkillId, getComposerText()]).toEqual(["planner", "plan it"]);
  expect(el.composer.firstElementChild?.textContent).toBe("Skill planner ");
  await userEvent.keyboard("{Enter}");
  expect(enqueuePrompt).toHaveBeenCalledWith(
    expect.objectContaining({ skillId: "planner", displayPrompt: "/planner plan it" }),
  );
  expect(el.composer.querySelector("[data-skill-chip]")).toBeNull();
});

test.each(["{Backspace}", "{Delete}"])("%s at the start takes the skill and leaves the text", async (key) => {
  setComposerText("text");
  chooseComposerSkill("planner");
  // Offset 0 lies right behind the chip. Even Delete clears the skill there, and the "t" after the
  // caret stays.
  setComposerCaret(0);
  await userEvent.keyboard(key);
  expect([state.activeComposerSkillId, getComposerText(), getComposerCaret().start]).toEqual([null, "text", 0]);
});
