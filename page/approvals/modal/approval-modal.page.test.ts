/*
 * Runs the approval cards in a browser, with the bridge's members replaced per test. Most tests go
 * through `ask`, which opens a composer, applies a response that carries an approval and waits
 * until the modal is visible. They then click and type as a user would, and check the calls to the
 * bridge, `state`, the text shown or the focus. The timing tests build their own events, because
 * the hold on early presses depends on an event's `timeStamp` and `detail`.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { openComposer } from "../../composer/composer.fixture.ts";
import { getComposerText, setComposerText } from "../../composer/editing/composer-text.ts";
import { el } from "../../shell/elements.ts";
import { sessionResponse } from "../../shell/fake-bridge.fixture.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { applyResponse } from "../../shell/threads/responses.ts";
import { wecomAuthorizationChecks } from "../../shell/turns/wecom-authorization.ts";
import { setLanguage } from "../../texts/texts.ts";
import { approval, commandApproval } from "../approval.fixture.ts";

// Most tests look controls up by their Chinese labels, and the first one switches to English.
afterEach(() => setLanguage("zh-CN"));

/**
 * Reads the session when called, so a composer must be open by then. Passing null stands for an
 * approval that has been answered.
 */
const answer = (pendingApproval: ApprovalRequest | null) =>
  sessionResponse(state.session!, { pendingApproval, approvalHistory: [] });

/**
 * The approval belongs to the session just opened, since the modal shows only approvals of the
 * viewed session. `changes` are spread last and so override the defaults.
 */
async function ask(changes: Partial<ApprovalRequest>, members: Partial<CorvantaApi>): Promise<void> {
  const sessionId = openComposer(members);
  applyResponse(answer(approval({ id: sessionId, sessionId, ...changes })));
  await eventually(() => expect(el.approvalModal.checkVisibility()).toBe(true));
}

const authorization = {
  kind: "wecom_authorization",
  wecomAuthorization: {
    authorizationUrl: "https://work.weixin.qq.com/auth",
    bindingFingerprint: "",
    connectionRequired: false,
    verificationOnly: false,
    reauthorize: false,
  },
} as const;

test("a deck's route is confirmed as the first line of its notes; a half-typed reply outlasts a look at another thread", async () => {
  const resolveApproval = vi.fn(async () => answer(null));
  const pptCorvanta = { stage: "delivery", outlineText: "" };
  // The first line of the text names the default route; it is to be dropped, and the blanks around
  // the rest trimmed.
  await ask({ kind: "ppt_stage", pptCorvanta, editableText: "默认选择：image\n 简洁 " }, { resolveApproval });
  await page.getByLabelText("自定义输入").click();
  await userEvent.keyboard("maybe");
  // All three are put back together. The render without an approval also closes the modal and
  // clears its identity, so `pendingApproval` alone would leave it hidden.
  const { pendingApproval, approvalModalOpen, approvalModalIdentity } = state;
  state.pendingApproval = null;
  // Draws nothing into the modal, so the input with "maybe" leaves the page, and the reply has to
  // be restored from elsewhere.
  render();
  Object.assign(state, { pendingApproval, approvalModalOpen, approvalModalIdentity });
  // The language is part of the question's key but not of its identity: the question is built anew
  // in English and still finds its reply.
  setLanguage("en-US");
  render();
  await expect.element(page.getByLabelText("Custom response")).toHaveValue("maybe");
  await page.getByRole("button", { name: /HTML Deck/ }).click();
  // "默认选择：image" and its line break are cut and " 简洁 " is trimmed to "简洁"; the chosen route then
  // becomes the first line.
  expect(resolveApproval).toHaveBeenCalledWith(expect.objectContaining({ editedText: "Route: html\n简洁" }));
});

test("an authorization page that won't open brings the question back; one that opens is checked", async () => {
  // The first attempt to open the page fails, every later one succeeds.
  const openExternalUrl = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  // Hands back the approval that is still pending, so the check finds no authorization.
  await ask(authorization, { openExternalUrl, resolveApproval: async () => answer(state.pendingApproval) });
  await page.getByRole("link", { name: "去授权" }).click();
  await expect.element(page.getByText("未能打开授权页面，请重试。")).toBeVisible();
  await page.getByRole("link", { name: "去授权" }).click();
  await eventually(() =>
    expect(wecomAuthorizationChecks.get(state.pendingApproval!.id)?.message).toContain("尚未检测到"),
  );
  expect(el.approvalModal.checkVisibility()).toBe(false);
});

test("an instruction in place of an authorization is kept in the composer when it can't be queued", async () => {
  const enqueuePrompt = () => Promise.reject(new Error("offline"));
  // The approval is gone while the queueing fails, so the question can no longer hold the text
  // that was typed into it.
  await ask(authorization, { resolveApproval: async () => answer(null), enqueuePrompt });
  await page.getByLabelText("自定义输入").click();
  await userEvent.keyboard("skip it{Enter}");
  await eventually(() => expect([getComposerText(), state.lastError?.reason]).toEqual(["skip it", "offline"]));
});

test("the articles that a promotion replaces are counted and named before the many that it creates", async () => {
  // Indexes 0 to 27 are new, which makes 28; indexes 28 to 39 replace an article, which makes 12.
  const batch = Array.from({ length: 40 }, (_, index) => ({
    proposalId: `${index}`,
    articleId: `70_Sources/${index}`,
    targetPath: `/vault/${index}.md`,
    preview: { sourceName: `${index}.txt`, isNew: index < 28, tags: [], text: "" },
  }));
  const knowledgeBase = { ...batch[0]!, title: "", changeKind: "create" as const, diffText: "", batch };
  await ask({ kind: "kb_write", knowledgeBase }, {});
  // The direct child of the modal is the summary that stands before the scrolled details, not one
  // within them.
  const summary = el.approvalModal.querySelector(":scope > .permission-summary")!;
  const names = [...summary.querySelectorAll("li > code")].map(({ textContent }) => textContent);
  expect(summary.querySelector("strong")?.textContent).toBe("替换 12 · 新建 28");
  // The replaced ones lead: "28.txt" comes first and "39.txt" twelfth, though they are last in the
  // batch.
  expect([names.length, names[0], names[11]]).toEqual([40, "28.txt", "39.txt"]);
});

test("a promotion says which articles have no tags, and what a replaced one loses", async () => {
  const source = { isNew: false, tags: [], text: "New" };
  const item = { proposalId: "1", articleId: "70_Sources/rent", targetPath: "/vault/rent.md" };
  // Both have an empty `tags`, but only the second is marked `isUntagged`; so the count expected
  // below is 1, not 2.
  const batch = [
    { ...item, preview: { ...source, sourceName: "rent.txt", lost: { lines: 2, text: "Added by hand" } } },
    { ...item, preview: { ...source, sourceName: "office.txt", isUntagged: true as const } },
  ];
  const sourcePromotion = { sourceIds: [], builtAt: "", taggings: {}, taggingFailure: "余额不足" };
  const knowledgeBase = {
    ...batch[0]!,
    title: "",
    changeKind: "update" as const,
    diffText: "",
    batch,
    sourcePromotion,
  };
  await ask({ kind: "kb_write", knowledgeBase }, {});
  const text = el.approvalModal.textContent;
  expect(text).toContain("其中 1 篇的标签和摘要（余额不足）");
  // What is lost has to stand before the new text. The `s` flag lets the pattern run across line
  // breaks.
  expect(text).toMatch(/将丢失 2 行.*Added by hand.*New/s);
});

test("a press that began before the card came up answers nothing; the next one does", async () => {
  const resolveApproval = vi.fn(async () => answer(null));
  // Made before the card exists, so its `timeStamp` is earlier than the moment the card can be
  // read. A `detail` of 1 marks a pointer's click; with 0 it would pass as a program's.
  const early = new MouseEvent("click", { bubbles: true, detail: 1 });
  const article = { proposalId: "1", articleId: "70_Sources/1", targetPath: "/vault/1.md", title: "", diffText: "" };
  await ask({ kind: "kb_write", knowledgeBase: { ...article, changeKind: "create" } }, { resolveApproval });
  const accept = page.getByRole("button", { name: "接受" });
  accept.element().dispatchEvent(early);
  expect(resolveApproval).not.toHaveBeenCalled();
  await accept.click();
  await eventually(() => expect(resolveApproval).toHaveBeenCalledOnce());
});

test("what comes up in the place of an answered card takes no press meant for the card; the composer takes keys", async () => {
  await ask({ kind: "kb_write" }, { resolveApproval: async () => answer(null) });
  // The modal's own hold must be over, or the click below would be swallowed.
  await expect.poll(() => el.approvalModal.ariaDisabled).toBeNull();
  // What comes up stays unread until its first frame.
  vi.useFakeTimers({ toFake: ["requestAnimationFrame"] });
  // Runs when the test fails as well, so the faked frames don't leak into the next test.
  onTestFinished(() => void vi.useRealTimers());
  await page.getByRole("button", { name: "接受" }).click();
  // Only animation frames are faked; the timers that this wait needs still run.
  await eventually(() => expect(el.approvalModal.checkVisibility()).toBe(false));
  const shortcut = el.composerSkillBar.querySelector("[data-composer-skill-shortcut]")!;
  // No frame has come yet, so this click falls into the hold and must choose no skill.
  shortcut.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  expect(state.activeComposerSkillId).toBeNull();
  await userEvent.keyboard("next");
  expect(getComposerText()).toBe("next");
  // Lets the faked frames pass, without which the hold would not end.
  await vi.advanceTimersByTimeAsync(100);
  await expect.poll(() => el.viewWorkbench.ariaDisabled).toBeNull();
  await userEvent.click(shortcut);
  expect(state.activeComposerSkillId).toBe("planner");
});

test("whoever hides a card, or types an answer into it, goes on in the composer", async () => {
  // Never settles, so the focus has to move when the answer is submitted, not when the queueing is
  // done.
  const enqueuePrompt = () => new Promise<never>(() => {});
  await ask(authorization, { resolveApproval: async () => answer(state.pendingApproval), enqueuePrompt });
  await page.getByRole("button", { name: "收起确认卡片" }).click();
  expect(document.activeElement).toBe(el.composer);
  // Hiding the card left the approval pending, so setting the flag is enough to show it again.
  state.approvalModalOpen = true;
  render();
  await page.getByLabelText("自定义输入").click();
  await userEvent.keyboard("skip it{Enter}");
  expect(document.activeElement).toBe(el.composer);
});

test("a card that takes the place of the skills leaves the keys to the composer", () => {
  const sessionId = openComposer();
  render();
  const shortcut = el.composerSkillBar.querySelector<HTMLElement>("[data-composer-skill-shortcut]")!;
  // The focus has to be in the skill bar first, as it is moved only from there.
  shortcut.focus();
  expect(document.activeElement).toBe(shortcut);
  applyResponse(answer(commandApproval({ sessionId })));
  render();
  expect(document.activeElement).toBe(el.composer);
});

test("after an answer by key, an Enter right after it sends no prompt, and a space is typed", async () => {
  const enqueuePrompt = vi.fn(() => Promise.reject(new Error("offline")));
  const sessionId = openComposer({ resolveApproval: async () => answer(null), enqueuePrompt });
  applyResponse(answer(commandApproval({ sessionId })));
  setComposerText("Finished");
  render();
  await expect.poll(() => el.permissionApproval.ariaDisabled).toBeNull();
  const answeredAt = performance.now();
  const press = (key: string, target: Element, later: number) => {
    // A made event carries the time of its making. An own property hides that, so the test sets
    // the distances exactly, without waiting.
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    return target.dispatchEvent(Object.defineProperty(event, "timeStamp", { value: answeredAt + later }));
  };
  const allow = el.permissionApproval.querySelector<HTMLElement>("[data-action=approve]")!;
  allow.focus();
  press("Enter", allow, 0);
  // A made keydown doesn't trigger the button's click as a real Enter does, so the click is made
  // separately.
  allow.click();
  expect(document.activeElement).toBe(el.composer);
  // The answer has to be settled first, so that only the time since the key can hold back the
  // Enter.
  await eventually(() => expect(state.approvalResolution).toBeNull());
  press("Enter", el.composer, 300);
  expect(enqueuePrompt).not.toHaveBeenCalled();
  // `dispatchEvent` returns false if a listener prevented the default, so true means that the
  // space would be typed.
  expect(press(" ", el.composer, 350)).toBe(true);
  // 800 ms is past the 600 ms of habit. The one call counted below is this one's.
  press("Enter", el.composer, 800);
  await eventually(() => expect(enqueuePrompt).toHaveBeenCalledOnce());
});
