/*
 * Runs the import dialog in a browser page against a stubbed bridge, from the typed link to the
 * request that is sent. `row`, `stop` and `candidate` build preview data that a test can override
 * in part, and openImport opens the dialog on it and returns the mocks to check. The tests find
 * controls by their Chinese labels, so they depend on that wording. They type without a click
 * first, which works because the link field has the focus on opening.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type {
  FeishuPlanPreviewCandidate,
  FeishuPlanPreviewRow,
  FieldSalesFeishuPreview,
} from "../../../../shared/field-sales/feishu-import.ts";
import { createSignal } from "../../../../shared/signal.ts";
import { createFeishuImport } from "./dialog.ts";
import { formatFeishuPlanPreviewError, mapFeishuPlanImportWarning } from "./texts.ts";
import "../../../styles/tokens.css";
import "../../../styles/base.css";
import "../../../controls/controls.css";

// Some tests end with the dialog still open, and the next one's queries would find it.
afterEach(() => document.body.replaceChildren());

/**
 * By default the row is matched to a place of its own, so it asks nothing of the user.
 */
const row = (rowId: string, more: Partial<FeishuPlanPreviewRow> = {}): FeishuPlanPreviewRow => ({
  rowId,
  companyName: `${rowId}公司`,
  address: "路",
  plannedDay: null,
  startTime: null,
  endTime: null,
  matchKind: "matched",
  matchedSiteId: `site-${rowId}`,
  remembered: false,
  siteOptions: [],
  createSiteAccountOptions: [],
  ...more,
});

const option = { accountId: "acc-乙", accountName: "乙公司" };
/**
 * Its one existing place is also that of the local visit 乙的拜访, so choosing it makes the row and
 * the visit meet.
 */
const ambiguous = row("乙", {
  matchKind: "ambiguous",
  matchedSiteId: null,
  siteOptions: [{ ...option, siteId: "site-乙", address: "一号" }],
  createSiteAccountOptions: [option],
});
const stop = (stopId: string, siteId: string) => ({
  stopId,
  siteId,
  accountName: stopId,
  address: "",
  status: "planned" as const,
  defaultAction: "remove" as const,
});
const conflict = { localStartTime: "09:00", localEndTime: "10:00", remoteStartTime: null, remoteEndTime: null };

/**
 * The suggested plan is also the compared one, so the dialog starts with an update. Row 甲 has its
 * place and conflicts at once, 乙 conflicts only after its place is chosen, and no row goes to
 * site-丙.
 */
const candidate = (more: Partial<FeishuPlanPreviewCandidate> = {}): FeishuPlanPreviewCandidate => ({
  candidateId: "c1",
  name: "深圳",
  visitDate: null,
  ownerLabel: null,
  suggestedPlanId: "p1",
  rows: [row("甲"), ambiguous],
  planComparisons: [
    {
      planId: "p1",
      localOnlyStops: [stop("乙的拜访", "site-乙"), stop("丙的拜访", "site-丙")],
      timeConflicts: [
        { ...conflict, rowId: "乙", stopId: "乙的拜访", siteId: "site-乙" },
        { ...conflict, rowId: "甲", stopId: "s", siteId: "site-甲" },
      ],
    },
  ],
  ...more,
});

function openImport(candidates: FeishuPlanPreviewCandidate[], members: Partial<CorvantaApi> = {}) {
  // The cast lets the preview hold just the members these tests need.
  const preview = {
    draftId: "d1",
    source: { title: "计划" },
    candidates,
    planOptions: [{ planId: "p1", name: "旧计划" }],
    warnings: ["Feishu document content was truncated for preview."],
  } as unknown as FieldSalesFeishuPreview;
  // Members given by a test come last and replace the stubs, such as an apply call that fails.
  const api = {
    fsPreviewFeishuPlans: vi.fn(async () => preview),
    fsApplyFeishuPlans: vi.fn<CorvantaApi["fsApplyFeishuPlans"]>(async () => ({ applied: [], data: {} as never })),
    // Returns a function because the dialog calls it to stop listening.
    onFeishuConsentPending: () => () => {},
    ...members,
  };
  const applied = vi.fn();
  const requestFeishuAccount = vi.fn(async () => true);
  createFeishuImport({
    page: { api, requestFeishuAccount, whileShown: () => new AbortController().signal },
    applied,
  })();
  return { api, applied };
}

const button = (name: string) => page.getByRole("button", { name, exact: true });
const readPreview = () => userEvent.keyboard("https://a.feishu.cn/docx/b{Enter}");

test("while Feishu asks for access in the browser, the dialog says so", async () => {
  const consent = createSignal<boolean>();
  // The read stays pending until the test rejects it, which leaves time for the consent notice to
  // arrive.
  const { promise, reject } = Promise.withResolvers<never>();
  openImport([], { onFeishuConsentPending: consent.on, fsPreviewFeishuPlans: () => promise });
  await readPreview();
  await expect.element(page.getByText("正在读取预览…")).toBeVisible();
  consent.emit(true);
  await expect.element(page.getByText("飞书已在浏览器中请求授权。请在那里同意，随后会继续读取预览。")).toBeVisible();
  reject(new Error("denied"));
  await expect.element(page.getByText("读取预览失败，请稍后重试。")).toBeVisible();
  // The dialog no longer listens at this point. If it did, false would bring back the text about
  // reading in place of the error.
  consent.emit(false);
  await expect.element(page.getByText("读取预览失败，请稍后重试。")).toBeVisible();
});

test("an update asks for the open place, and sends only choices that still mean something", async () => {
  const { api, applied } = openImport([candidate()]);
  // The link is still empty, so submitting the form must not start a read.
  await userEvent.keyboard("{Enter}");
  expect(api.fsPreviewFeishuPlans).not.toHaveBeenCalled();
  await readPreview();
  // Row 乙 has no place yet, and this one issue keeps the apply button disabled.
  await expect.element(page.getByText("请为乙公司选择地点")).toBeVisible();
  await expect.element(page.getByText("文档较长，本次预览仅包含已读取内容。")).toBeVisible();
  await expect.element(button("确认应用")).toBeDisabled();

  const keep = (name: string) => page.getByRole("switch", { name: `保留 ${name}` });
  // This choice loses its meaning once row 乙 takes the visit, and must then be missing from the
  // request.
  await keep("乙的拜访").click();
  await keep("丙的拜访").click();
  await page.getByRole("switch", { name: "采用飞书时间 甲公司" }).click();
  // Without a place, row 乙 can't meet the local visit, so there is no conflict to settle.
  expect(page.getByRole("switch", { name: "采用飞书时间 乙公司" }).elements()).toEqual([]);
  await page.getByRole("combobox", { name: "乙公司的地点" }).selectOptions("乙公司 · 一号");
  // The row takes this visit now, so there is nothing left to keep.
  expect(keep("乙的拜访").elements()).toEqual([]);
  await page.getByRole("switch", { name: "采用飞书时间 乙公司" }).click();
  await button("确认应用").click();
  // The apply call settles later, so the test waits for its outcome before it looks at the request
  // and the closed dialog.
  await vi.waitFor(() => expect(applied).toHaveBeenCalledOnce());
  // Row 甲 sends its matched place although the user chose nothing for it. Of the two visits
  // switched to keep, only 丙的拜访 is left.
  expect(api.fsApplyFeishuPlans).toHaveBeenCalledWith({
    draftId: "d1",
    candidates: [
      {
        candidateId: "c1",
        action: "update",
        planId: "p1",
        rowResolutions: [
          { rowId: "甲", action: "use_existing_site", siteId: "site-甲" },
          { rowId: "乙", action: "use_existing_site", siteId: "site-乙" },
        ],
        restoreStopIds: ["丙的拜访"],
        useFeishuTimeRowIds: ["甲", "乙"],
      },
    ],
  });
  expect(document.querySelector("dialog")).toBeNull();
});

test("a skipped plan needs no place, and a new one carries no choices of an update", async () => {
  // This plan has just a matched row. The open place of the first plan no longer counts once that
  // plan is skipped, so both can be applied.
  const other = candidate({ candidateId: "c2", name: "广州", rows: [row("甲")] });
  const { api } = openImport([candidate(), other]);
  await readPreview();
  await page.getByRole("region", { name: "深圳" }).getByText("跳过").click();
  const second = page.getByRole("region", { name: "广州" });
  // Chosen while the plan is still an update. After the change to a new plan, the request must
  // carry no row id for it.
  await second.getByRole("switch", { name: "采用飞书时间 甲公司" }).click();
  await second.getByText("新建").click();
  await button("确认应用").click();
  const nothing = { rowResolutions: [], restoreStopIds: [], useFeishuTimeRowIds: [] };
  // Neither entry has a `planId`, which goes out with an update only.
  const candidates = [
    { candidateId: "c1", action: "skip", ...nothing },
    {
      ...nothing,
      candidateId: "c2",
      action: "create",
      rowResolutions: [{ rowId: "甲", action: "use_existing_site", siteId: "site-甲" }],
    },
  ];
  expect(api.fsApplyFeishuPlans).toHaveBeenCalledWith({ draftId: "d1", candidates });
});

// The last value is the number of plans still drawn after the failure: 0 for a stale draft, 1
// where another try makes sense.
test.each([
  ["Local data changed since preview", "内容已更新，请重新读取预览。", 0],
  ["disk full", "应用失败，请稍后重试。", 1],
])("after the failure %j the review stays only if it can be applied again", async (message, text, reviews) => {
  // With only a matched row, the plan can be applied without a choice.
  openImport([candidate({ rows: [row("甲")] })], {
    fsApplyFeishuPlans: vi.fn(() => Promise.reject(new Error(message))),
  });
  await readPreview();
  await button("确认应用").click();
  await expect.element(page.getByText(text)).toBeVisible();
  expect(page.getByRole("region", { name: "深圳" }).elements()).toHaveLength(reviews);
});

// The last case stands for messages that aren't recognized, which get the general text.
test.each([
  ["Error: AGENDA_RUNTIME_INSTALL_FAILED", "飞书连接组件下载失败，请检查网络后重试。"],
  ["TypeError: fetch failed", "飞书暂时无法连接，请检查网络后重试。"],
  ["Invalid Feishu document URL", "请粘贴飞书 Doc/Wiki 链接后重试。"],
  ["anything", "读取预览失败，请稍后重试。"],
])("the failure %j is told in plain words", (message, text) => {
  expect(formatFeishuPlanPreviewError(new Error(message))).toBe(text);
  expect(mapFeishuPlanImportWarning("Embedded Base content is unavailable")).toContain("仅按正文");
});
