/*
 * Tests the content review card in a real browser page: which text wins when the host sends new
 * versions, how long edits last, when a press counts, and what a confirmation hands over. Each
 * test mounts the card in a section of its own, with mocks for the actions it doesn't care about.
 * Buttons are found by their Chinese names, so the page must be in Chinese except where a test
 * switches it and switches back.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { setLanguage } from "../../texts/texts.ts";
import { approval } from "../approval.fixture.ts";
import { type ContentReviewActions, createApprovalContentReview } from "./content-review-card.ts";

// Clears the document only; the edits that a card keeps live elsewhere, as the test on outlasting
// edits relies on.
afterEach(() => document.body.replaceChildren());

/**
 * Calls with different texts stand for successive versions of one approval.
 */
const review = (editableText: string) => approval({ kind: "content_review", editableText });

function mount(actions: Partial<ContentReviewActions> = {}) {
  const root = document.body.appendChild(document.createElement("section"));
  return createApprovalContentReview(root, { confirm: vi.fn(), exit: vi.fn(), revise: vi.fn(), ...actions });
}

/**
 * The End key puts the caret behind the line's text, since the click may land anywhere in it.
 */
async function append(text: string): Promise<void> {
  await page.getByRole("textbox").click();
  await userEvent.keyboard(`{End}${text}`);
}

test("a new version of the host replaces an untouched text, and never the user's edits", async () => {
  const card = mount();
  card.render(review("one"));
  card.render(review("two"));
  // From here on the text is the user's, so the third version must not replace it.
  await append("!");
  card.render(review("three"));
  expect(card.text(review("")).trim()).toBe("two!");
});

test("a new text takes no press in its first moment", async () => {
  const confirm = vi.fn(async () => {});
  const card = mount({ confirm });
  // Dispatched straight to the element, so that the press comes in the same instant as the render
  // before it. A detail of 1 marks it as a single mouse click.
  const press = () =>
    page
      .getByRole("button", { name: "同意" })
      .element()
      .dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  // Waits until the section's disabled mark is gone. If the section were missing, the value would
  // be undefined and not null, so the poll would not pass by mistake.
  const readable = () => expect.poll(() => document.querySelector("section")?.ariaDisabled).toBeNull();
  card.render(review("cheap"));
  await readable();
  // The card was readable a moment ago; the new text has to start the wait again, or a press meant
  // for "cheap" would confirm "expensive".
  card.render(review("expensive"));
  press();
  expect(confirm).not.toHaveBeenCalled();
  await readable();
  press();
  expect(confirm).toHaveBeenCalledOnce();
});

test("paid pictures tell what is ordered, and of work only once they are", async () => {
  // The confirmation never settles, which holds the card in its working state for the last check.
  const card = mount({ confirm: () => new Promise(() => {}) });
  const pictures = approval({ kind: "image_gen", editableText: "a cat", detail: "gpt-image-2, 1024x1024" });
  // The second argument blocks the button while it keeps its usual name; the working label may
  // appear only after a click.
  card.render(pictures, true);
  await expect.element(page.getByText("gpt-image-2, 1024x1024")).toBeVisible();
  const generate = page.getByRole("button", { name: "生成", exact: true });
  await expect.element(generate).toBeDisabled();
  card.render(pictures);
  await generate.click();
  await expect.element(page.getByRole("button", { name: "处理中…" })).toBeDisabled();
});

test("edits outlast the page until they are confirmed", async () => {
  const card = mount();
  card.render(review("draft"));
  await append("!");
  // Kept untrimmed, because the next card must return exactly this text.
  const edited = card.text(review("draft"));
  expect(edited.trim()).toBe("draft!");

  // A second card stands for the next start of the page and has to know the edits before it has
  // rendered anything.
  const atNextStart = mount({ confirm: async () => {} });
  expect(atNextStart.text(review("draft"))).toBe(edited);
  // Takes away the first card's section, so that just one confirm button is left to find.
  document.body.firstElementChild?.remove();
  atNextStart.render(review("draft"));
  await page.getByRole("button", { name: "同意" }).click();
  // Confirming is asynchronous, so each poll mounts another card and asks it; the host's own text
  // comes back once the edits are dropped.
  await expect.poll(() => mount().text(review("draft"))).toBe("draft");
});

test("a version that arrives during a failing confirmation is taken afterwards", async () => {
  // Lets the test choose the moment of failure, which must come after the new version has arrived.
  const { promise, reject } = Promise.withResolvers<void>();
  const card = mount({ confirm: () => promise });
  card.render(review("old"));
  await page.getByRole("button", { name: "同意" }).click();
  card.render(review("new"));
  reject(new Error("outdated"));
  await expect.element(page.getByRole("status")).toHaveTextContent("outdated");
  // The version came while the confirmation was running, so it is rendered once more after the
  // failure, when the card can take it.
  card.render(review("new"));
  await expect.element(page.getByRole("textbox")).toHaveTextContent("new");
});

test("an article's front matter stays out of the editor and goes back with the confirmation", async () => {
  const confirm = vi.fn();
  const knowledgeBase = {
    proposalId: "p",
    articleId: "a",
    title: "",
    targetPath: "",
    changeKind: "create",
    diffText: "",
  } as const;
  mount({ confirm }).render(approval({ kind: "kb_write", knowledgeBase, editableText: "---\ntags: a\n---\nBody" }));
  await expect.element(page.getByRole("textbox")).not.toHaveTextContent("tags");
  await append("!");
  await page.getByRole("button", { name: "确认写入" }).click();
  // The second argument of the confirmation is the whole text: the front matter that the editor
  // hid, then the edited body.
  expect(confirm.mock.calls[0]?.[1].trimEnd()).toBe("---\ntags: a\n---\nBody!");
});

test("a text that would replace an article shows what goes, and can be added to it instead", async () => {
  const confirm = vi.fn();
  const knowledgeBase = {
    ...({ proposalId: "p", articleId: "firms/acme", title: "", targetPath: "", diffText: "" } as const),
    ...({ changeKind: "update", lost: { lines: 1, text: "Seat: Canton" } } as const),
  };
  mount({ confirm }).render(approval({ kind: "kb_write", knowledgeBase, editableText: "Desk: 1000" }));
  await expect.element(page.getByText("firms/acme")).toBeVisible();
  await expect.element(page.getByText("Seat: Canton")).toBeVisible();
  await page.getByRole("radio", { name: "补充到条目" }).click();
  // Nothing is replaced when the text is added, so the lost text must go from view.
  await expect.element(page.getByText("Seat: Canton")).not.toBeInTheDocument();
  await page.getByRole("button", { name: "确认写入" }).click();
  // Leaves out the first argument and compares the text and the chosen placement.
  expect(confirm.mock.calls[0]?.slice(1)).toEqual(["Desk: 1000", "append"]);
});

test("one revision runs at a time, and an answer for another approval leaves the draft", async () => {
  const card = mount({
    revise: async () => ({ approvalId: "other", sessionId: "session-1", editedText: "x", reply: "" }),
  });
  // Not awaited yet, so that the second revision starts while this one is still running and is
  // refused.
  const first = card.revise(review("mine"), "shorter");
  await expect(card.revise(review("mine"), "longer")).rejects.toThrow("正在回复");
  // The answer names another approval, so it is rejected and its text must not reach the draft
  // checked below.
  await expect(first).rejects.toThrow("改稿未匹配");
  expect(card.text(review(""))).toBe("mine");
});

test("a stage that the host names in Chinese has its name in the page's language", () => {
  setLanguage("en-US");
  // Registered before the checks, so the language is restored even when one fails and later tests
  // find their Chinese names.
  onTestFinished(() => setLanguage("zh-CN"));
  mount().render(approval({ kind: "ppt_stage", title: "确认视觉风格", editableText: "Calm" }));
  expect(document.body.textContent).not.toMatch(/\p{Script=Han}/u);
});
