/*
 * Mounts the real panel in a browser and works it through the roles, labels and texts that a user
 * meets. `openPanel` builds the services around a fake bridge, and a test passes just the bridge
 * calls that it is about. Where the order of events matters, a test holds a promise or a signal
 * itself and lets it go at the chosen moment. Most expectations wait for a text in the status
 * line, because the panel answers asynchronously.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { DecidedApproval } from "../../../shared/approvals/approval-request.ts";
import type { LlmWikiSnapshot } from "../../../shared/knowledge/articles.ts";
import type { LlmWikiAnswerResponse } from "../../../shared/knowledge/questions.ts";
import type { LlmWikiSourceProgress } from "../../../shared/knowledge/sources.ts";
import type { KnowledgeWriteReport } from "../../../shared/knowledge/write-report.ts";
import { articleListOf } from "../../../shared/knowledge/write-report.ts";
import { createDefaultCloudflareConfig } from "../../../shared/publishing/cloudflare.ts";
import { createSignal } from "../../../shared/signal.ts";
import { approval } from "../../approvals/approval.fixture.ts";
import { sessionResponse, storedSession } from "../../shell/fake-bridge.fixture.ts";
import type { Panel, PanelServices } from "../panel.ts";
import { article, imported, source, vault } from "./knowledge.fixture.ts";
import { mount } from "./panel.ts";
import "../../styles/tokens.css";
import "../../styles/base.css";
import "../../controls/controls.css";

// The cards' glass has its own tests, and is slow without a graphics card.
vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(null);

let panel: Panel;
// Hiding comes first: it cancels a running question, closes the sheet and draws once more, which
// should happen while the root is still in the document.
afterEach(() => {
  panel.hide?.();
  document.body.replaceChildren();
});

/**
 * Together with the article "plan" these give the numbers in the filter buttons: 4 in all, 2 that
 * can be promoted, 1 that needs a look and 1 already promoted. Another entry here changes the
 * button names that the tests search for.
 */
const files = [
  source("a.pdf"),
  source("b.pdf"),
  source("c.pdf", { status: "failed", quality: { status: "failed", warnings: ["文件已加密"] } }),
];
const workersAi = {
  workersAiCredentialConfigured: true,
  workersAccountId: "a",
  workersAiLastTestAt: "today",
  workersAiVectorDimension: 8,
};

/**
 * `members` is spread last, so a test's calls replace the defaults. `waits: false` is for a test
 * that holds the vault's read back, where the wait for the finished status would run out. The
 * approvals are returned so that a test can end the pending state or emit a decision.
 */
async function openPanel(members: Partial<CorvantaApi>, { width = 1200, waits = true } = {}) {
  await page.viewport(width, 800);
  // An approval counts as pending until a test says otherwise, so a staged promotion stays busy by
  // default.
  const approvals = { isPending: vi.fn(() => true), show: vi.fn(), decided: createSignal<DecidedApproval>() };
  const services: Partial<PanelServices> = {
    api: {
      getLlmWikiSnapshot: async () => vault([article("plan")]),
      getLlmWikiSourceNormalizerSnapshot: async () => imported(files),
      onLlmWikiIndexProgress: () => () => {},
      onLlmWikiSourceProgress: () => () => {},
      onLlmWikiPromotionEnd: () => () => {},
      ...members,
    } as CorvantaApi,
    approvals,
    preflights: {
      gates: { open: vi.fn(), cancel: vi.fn(), getSource: vi.fn() },
      reads: {
        cfGetConfig: async () => ({ ...createDefaultCloudflareConfig(), ...workersAi }),
        agendaGetConnections: vi.fn(),
        hasFeishuLogin: vi.fn(),
        missing: new Set(),
      },
    },
    viewedSessionId: () => "session-1",
    ensureThread: vi.fn(),
    applyResponse: vi.fn(),
    // Hands back the bare message, which the panel then shows as the reason, such as "ENOSPC".
    reportError: (_, error) => (error as Error).message,
    clearError: vi.fn(),
  };
  const root = document.body.appendChild(document.createElement("section"));
  Object.assign(root, { id: "doz-ariz-plugin-panel", className: "plugin-panel", style: "height: 100vh" });
  panel = mount(root, services as PanelServices);
  panel.show?.();
  if (waits) await says("我的资料库已读取。");
  return approvals;
}

const button = (name: string | RegExp) => page.getByRole("button", { name });
/**
 * The template breaks the line between the status and its reason. Runs of white space become one
 * space, so that a test can write both as one sentence.
 */
const says = (text: string) =>
  expect.poll(() => page.getByRole("status").element().textContent?.replace(/\s+/g, " ")).toContain(text);
const openLibrary = () => page.getByRole("tab", { name: "全部资料" }).click();
const answer = (text: string, changes: Partial<LlmWikiAnswerResponse> = {}): LlmWikiAnswerResponse => ({
  question: "",
  answer: text,
  citations: [],
  gaps: null,
  mode: "synthesized",
  ...changes,
});

test("until the vault was read the panel says that it reads, and not that there is nothing", async () => {
  // Keeps the vault's first read open until `resolve` is called, so both tabs can be looked at in
  // the unread state.
  const { promise, resolve } = Promise.withResolvers<LlmWikiSnapshot>();
  await openPanel({ getLlmWikiSnapshot: () => promise }, { waits: false });
  const shown = () => document.querySelector<HTMLElement>("#doz-ariz-plugin-panel")!.textContent;
  expect(shown()).toContain("正在读取资料...");
  expect(shown()).not.toMatch(/没有资料|0 条/);
  await openLibrary();
  expect(shown()).toContain("正在读取资料...");
  // The import hint and a count of 0 would both claim that the vault is empty, which nobody knows
  // yet.
  expect(shown()).not.toMatch(/选择 txt|（0）/);
  resolve(vault([article("plan")]));
  await expect.element(button(/plan/)).toBeVisible();
});

test("an answer that comes after the panel was left never lands; the next one does, and the vault is read again", async () => {
  // Replaced as soon as the promise below is made, since its executor runs at once. The test can
  // then answer the first question whenever it likes.
  let answerLate = (_: LlmWikiAnswerResponse) => {};
  const articles = [article("plan")];
  const answerLlmWiki = vi.fn<CorvantaApi["answerLlmWiki"]>();
  answerLlmWiki.mockReturnValueOnce(
    new Promise((resolve) => {
      answerLate = resolve;
    }),
  );
  answerLlmWiki.mockResolvedValueOnce(answer("second", { mode: "insufficient", warning: "已使用本地文字检索。" }));
  // Each read returns a copy, so the article that is pushed later shows up only after a new read.
  await openPanel({ answerLlmWiki, getLlmWikiSnapshot: async () => vault([...articles]) });
  await userEvent.type(page.getByLabelText("你的问题"), "why{Enter}");
  // Makes sure that the first question is on its way before the panel is hidden.
  await expect.element(button("查找答案")).toBeDisabled();
  panel.hide?.();
  panel.show?.();
  await says("我的资料库已读取。");

  articles.push(article("budget"));
  await button("查找答案").click();
  await says("已使用本地文字检索。 已读完资料：当前知识库还不足以回答这个问题。");
  // The first answer comes last, when the second is already shown. It must not replace it.
  answerLate(answer("first"));
  await expect.element(page.getByText("2 份资料 · 可提问")).toBeVisible();
  expect(document.querySelector(".knowledge-answer .rich")?.textContent).toBe("second");
  await button("查看全部资料").click();
  await expect.element(page.getByRole("tab", { name: "全部资料" })).toHaveFocus();
});

test("a staged promotion keeps the library busy exactly as long as its approval is pending", async () => {
  // The order b, a is the order of the clicks below, and the request is expected to keep it.
  const knowledgeBase = { sourcePromotion: { sourceIds: ["b.pdf", "a.pdf"] } } as never;
  const pendingApproval = approval({ kind: "kb_write", knowledgeBase });
  const promoteLlmWikiSources = vi.fn(async () => sessionResponse(storedSession("session-1"), { pendingApproval }));
  const approvals = await openPanel({ promoteLlmWikiSources });
  await openLibrary();
  await button("待入库（2）").click();
  await button("批量处理").click();
  await page.getByLabelText("选择 b.pdf").click();
  await page.getByLabelText("选择 a.pdf").click();
  await button("入库所选（2）").click();
  expect(promoteLlmWikiSources).toHaveBeenCalledWith({ sourceIds: ["b.pdf", "a.pdf"], sessionId: "session-1" });
  await says("等待你批准 2 份资料入库。");
  await expect.element(button("全部（4）")).toBeDisabled();

  // No decision was emitted yet. The next draw asks `isPending` again, and that alone has to free
  // the filters.
  approvals.isPending.mockReturnValue(false);
  panel.render();
  await expect.element(button("全部（4）")).toBeEnabled();

  // The host still lists both as promotable, so nothing was written.
  approvals.decided.emit({ approval: pendingApproval, decision: "approve" });
  await says("部分资料未能入库");
  // Going to another filter and back has to end the selection, so no checkboxes are left.
  await button("已入库（1）").click();
  await button("待入库（2）").click();
  await expect.element(page.getByRole("checkbox")).not.toBeInTheDocument();
});

test("an approved promotion shows its count instead of the approval, and says what a stop has left", async () => {
  const knowledgeBase = { sourcePromotion: { sourceIds: ["a.pdf", "b.pdf"] } } as never;
  const pendingApproval = approval({ kind: "kb_write", knowledgeBase });
  const progress = createSignal<LlmWikiSourceProgress | null>();
  const end = createSignal<KnowledgeWriteReport>();
  const stopLlmWikiSourceWork = vi.fn(async () => {});
  const approvals = await openPanel({
    promoteLlmWikiSources: async () => sessionResponse(storedSession("session-1"), { pendingApproval }),
    onLlmWikiSourceProgress: progress.on,
    onLlmWikiPromotionEnd: end.on,
    stopLlmWikiSourceWork,
  });
  await openLibrary();
  await button("待入库（2）").click();
  await button("入库（2）").click();
  await says("等待你批准");
  // Writing begins while the approval still counts as pending. The count has to win over the text
  // that waits for approval.
  progress.emit({ stage: "writing", done: 1, total: 2 });
  await says("正在写入知识库");
  await expect.element(page.getByText("1 / 2")).toBeVisible();
  await button("停止").click();
  expect(stopLlmWikiSourceWork).toHaveBeenCalledWith("writing");

  // The progress has ended but the decision is still to come, and `isPending` still says true. The
  // status stays "approved" because the writing stage has dropped the staged approval.
  progress.emit(null);
  await says("已批准");
  const one = articleListOf([{ articleId: "a" }]);
  // The report has to come before the decision, which picks it up. One written, none changed and
  // one unwritten give 1 and 0 + 1 = 1 in the text.
  end.emit({ outcome: "stopped", written: one, changed: articleListOf([]), unwritten: one });
  approvals.decided.emit({ approval: pendingApproval, decision: "approve" });
  await says("已停止入库：写入了 1 份，其余 1 份仍在“待入库”。");
});

test("a failure says its reason in the panel and frees the controls", async () => {
  const refuse = (reason: string) => () => Promise.reject(new Error(reason));
  await openPanel({
    promoteLlmWikiSources: refuse("ENOSPC"),
    healthCheckLlmWiki: refuse("EIO"),
  });
  await button("资料体检").click();
  await expect.element(page.getByText("这次体检没有完成")).toBeVisible();
  await openLibrary();
  await button("待入库（2）").click();
  await button("整理并入库").click();
  await says("入库准备未完成，请稍后重试。 ENOSPC");
  await expect.element(button("整理并入库")).toBeEnabled();
});

test("a health check that is started from the library shows its report", async () => {
  const counts = { articleCount: 1, indexedChunkCount: 1, availableChunkCount: 1, issueCount: 0 };
  await openPanel({ healthCheckLlmWiki: async () => ({ ...counts, generatedAt: "", issues: [] }) });
  await openLibrary();
  await button("资料体检").click();
  await expect.element(page.getByText("资料状态正常")).toBeVisible();
});

test("clearing takes the records that the filter lists, and an empty list leads back to all", async () => {
  // The reply lists only the first two sources, so the filter for those that need a look becomes
  // empty.
  const clearLlmWikiSourceRecords = vi.fn(async () => ({ ...imported(files.slice(0, 2)), cleared: 1 }));
  await openPanel({ clearLlmWikiSourceRecords });
  await openLibrary();
  await button("需处理（1）").click();
  await expect.element(page.getByRole("complementary").getByText("文件已加密")).toBeVisible();
  await button("清理（1）").click();
  expect(clearLlmWikiSourceRecords).toHaveBeenCalledWith({ sourceIds: ["c.pdf"] });
  await button("清除筛选").click();
  // Two sources and the article "plan" are left.
  expect(document.querySelectorAll(".knowledge-list > li")).toHaveLength(3);
});

test("in a narrow window a row opens a sheet that holds the focus, gives it back, and closes when there is room", async () => {
  // The widest window that still counts as narrow. One pixel more, further down, is enough to
  // close the sheet.
  await openPanel({}, { width: 680 });
  await openLibrary();
  const row = button(/^b\.pdf/);
  await row.click();
  await expect.element(button("关闭")).toHaveFocus();
  // The focus has to be on the close button again, and not on the page behind the sheet.
  await userEvent.keyboard("{Tab}{Tab}");
  await expect.element(button("关闭")).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(row).toHaveFocus();
  // Escape has closed the sheet, so it is opened once more for the change of width.
  await row.click();
  await page.viewport(681, 800);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});
