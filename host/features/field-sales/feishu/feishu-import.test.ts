/*
 * Tests the Feishu import from the model's answer to the stored plans. One test drives a whole
 * host against a test Feishu and scripted model replies, and one breaks an import off midway to
 * see how the next start settles it. The others call the draft, matching, apply and validation
 * functions directly on small data sets. Most go the same way: extract makes candidates,
 * buildFieldSalesFeishuDraft compares them with the current data, requestOf answers the preview as
 * the page would, and the draft is applied.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { practiceReply } from "../../../../dev/gateway/practice-partner.ts";
import type {
  FeishuPlanApplyCandidate,
  FeishuPlanApplyRequest,
  FieldSalesFeishuPreview,
} from "../../../../shared/field-sales/feishu-import.ts";
import type { FieldSalesData, VisitStop } from "../../../../shared/field-sales/records.ts";
import { startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { startTestFeishu } from "../../feishu/feishu.fixture.ts";
import { createFeishuState } from "../../feishu/subject.ts";
import { newSite } from "../customers/import-accounts.ts";
import { newPlan } from "../plans/edit-plan.ts";
import { newStop } from "../plans/stops.ts";
import { createFieldSalesStore } from "../store/field-sales-store.ts";
import { applyToStore } from "./apply.ts";
import { applyFieldSalesFeishuDraft } from "./apply-draft.ts";
import { assertFieldSalesFeishuApplyRequest } from "./apply-request.ts";
import { createFieldSalesFeishuDraftStore } from "./draft-store.ts";
import { buildFieldSalesFeishuExtractionPrompt } from "./extraction.ts";
import { buildFieldSalesFeishuDraft } from "./preview-operation.ts";
import { validateFieldSalesFeishuExtraction } from "./validate-extraction.ts";

// Starting hosts can take far longer than vitest's default limit of five seconds.
vi.setConfig({ testTimeout: 120_000 });

/**
 * One fixed time for all records, so that results don't depend on the clock.
 */
const now = "2026-03-01T08:00:00.000Z";
const source = {
  sourceId: "feishu-1",
  title: "拜访",
  canonicalUrl: "https://practice.feishu.cn/docx/doxPracticeVisits",
  revisionId: 3,
  contentHash: "hash",
  capturedAt: now,
};

/** The page's request without any choice of the user. */
function requestOf(
  preview: FieldSalesFeishuPreview,
  more: Partial<FeishuPlanApplyCandidate> = {},
): FeishuPlanApplyRequest {
  // Follows the preview's own suggestions: a suggested plan is updated, otherwise a new one is
  // made. The fields in "more" come last and replace these defaults in every candidate.
  return {
    draftId: preview.draftId,
    candidates: preview.candidates.map(({ candidateId, suggestedPlanId, rows }) => ({
      candidateId,
      ...(suggestedPlanId ? { action: "update", planId: suggestedPlanId } : { action: "create" }),
      rowResolutions: rows.map(({ rowId, matchKind, matchedSiteId, siteOptions, createSiteAccountOptions }) => {
        // The order matters: a row without any account has no site to use and no account to add
        // one to.
        if (matchKind === "create_account") return { rowId, action: "create_account_and_site" };
        if (matchedSiteId) return { rowId, action: "use_existing_site", siteId: matchedSiteId };
        // An ambiguous row whose company has sites gets a new site under the first account
        // offered. If there are no sites to offer, a new account is made as well.
        return siteOptions[0]
          ? { rowId, action: "create_site", accountId: createSiteAccountOptions[0]!.accountId }
          : { rowId, action: "create_account_and_site" };
      }),
      restoreStopIds: [],
      useFeishuTimeRowIds: [],
      ...more,
    })),
  };
}

const row = (companyName: string, address: string, more = {}) => ({ companyName, address, ...more });
/**
 * Runs plain objects through the real validator, so the candidates get the same ids and checks as
 * a model's answer.
 */
const extract = (...plans: object[]) => validateFieldSalesFeishuExtraction({ plans }).plans;

/**
 * Each name becomes an account with one primary site, whose address is the name followed by 路1号.
 * Rows that should match must use that address.
 */
function customers(...names: string[]): FieldSalesData {
  return {
    accounts: names.map((companyName) => ({
      id: `acc-${companyName}`,
      companyName,
      industry: "",
      tier: "A",
      stage: "",
      ownerUserId: "",
      createdAt: now,
    })),
    sites: names.map((name) =>
      newSite({ id: `site-${name}`, accountId: `acc-${name}`, address: `${name}路1号`, isPrimary: true }),
    ),
    contacts: [],
    opportunities: [],
    visitPlans: [],
    visitStops: [],
  };
}

test("a document becomes plans, and the next import of it updates them", async () => {
  // The host gets the options of the test Feishu first, and its Feishu state is then built anew
  // from them.
  const [world, { host, gateway }] = await Promise.all([startTestFeishu(), startScriptedHost()]);
  Object.assign(host.options, world.options);
  Object.assign(host, createFeishuState(host));
  await host.importFieldSalesAccountsCsv(
    "公司,分级,地址\n深圳示例医疗器械01公司,A,广东省深圳市罗湖区笋岗东路45号\n深圳示例电子制造02公司,B,广东省深圳市福田区福华路82号",
  );
  const [, document] = world.feishu.company.documents;
  const prompt = buildFieldSalesFeishuExtractionPrompt({ title: "", embeddedResourceKinds: [], ...document! });
  // The practice partner answers a prompt made from the same document, and its answer serves as
  // the scripted model reply.
  const found = practiceReply({ turns: [{ kind: "message", role: "user", text: prompt }], tools: [] } as never);
  const read = () => {
    // The first answer has no plans, so that the model is asked to mend it.
    gateway.scriptReplies({ text: "{}" }, found);
    // The blanks around the address show that a pasted link is accepted with them.
    return host.previewFieldSalesFeishuPlans({ url: ` ${source.canonicalUrl} ` });
  };

  const first = await read();
  expect(first.candidates).toMatchObject([{ name: "深圳拜访", ownerLabel: "林晓", suggestedPlanId: null }]);
  // The three rows cover the three outcomes of matching: a known site, a known company at another
  // address, and an unknown company.
  expect(first.candidates[0]!.rows.map(({ matchKind }) => matchKind)).toEqual([
    "matched",
    "ambiguous",
    "create_account",
  ]);
  const { applied, data } = await host.applyFieldSalesFeishuPlans(requestOf(first));
  expect(applied).toMatchObject([{ planId: data.visitPlans[0]!.id, action: "created" }]);
  const { accounts, sites } = await host.getFieldSalesData();
  // From two accounts and two sites: the ambiguous row adds a site, the unknown company an account
  // and a site, which makes 3 and 4. Each of the three rows has its stop.
  expect([accounts.length, sites.length, data.visitStops.length]).toEqual([3, 4, 3]);
  // The draft is settled by now, so sending the same request twice can't create the plan twice.
  await expect(host.applyFieldSalesFeishuPlans(requestOf(first))).rejects.toThrow("already been processed");

  const second = await read();
  expect(second.candidates[0]).toMatchObject({
    suggestedPlanId: applied[0]!.planId,
    planComparisons: [{ localOnlyStops: [] }],
  });
  // The binding saved with the plan leads each row straight to its site, also the two that had no
  // match the first time.
  expect(second.candidates[0]!.rows.every(({ remembered }) => remembered)).toBe(true);
  const [stop] = data.visitStops;
  // Any change to the plans after the preview makes its comparison stale, so the draft must be
  // refused.
  await host.upsertFieldSalesVisitStop({ ...stop!, startTime: "08:00" });
  await expect(host.applyFieldSalesFeishuPlans(requestOf(second))).rejects.toThrow("Local data changed since preview");
  // With the stop put back, the same draft applies: the check compares content, not whether an
  // edit took place.
  await host.upsertFieldSalesVisitStop(stop!);
  const updated = await host.applyFieldSalesFeishuPlans(requestOf(second));
  expect(updated.applied).toMatchObject([{ planId: applied[0]!.planId, action: "updated" }]);
  // Updating from an unchanged document leaves the stops as they were, ids included.
  expect(updated.data.visitStops).toEqual(data.visitStops);

  const third = await read();
  // Here the document moves on after the preview while the local data stay the same.
  document!.revision_id += 1;
  await expect(host.applyFieldSalesFeishuPlans(requestOf(third))).rejects.toThrow("Feishu source changed");
});

test("an import that was killed has taken place or can be repeated", async () => {
  const draft = buildFieldSalesFeishuDraft(
    { draftId: "draft", source, candidates: extract({ name: "一", rows: [row("甲", "甲路1号")] }), warnings: [] },
    customers("甲"),
  );
  // A failure in replaceData comes before the new data are stored, one in markApplied after it.
  // The first must leave a draft that can be applied again, the second a finished import.
  for (const [killedAt, outcome] of [
    ["replaceData", "retryable"],
    ["markApplied", "completed"],
  ] as const) {
    const folder = createTestFolder();
    const root = join(folder, "field-sales");
    const store = createFieldSalesStore(root);
    const drafts = createFieldSalesFeishuDraftStore(root);
    store.replaceData(customers("甲"));
    drafts.save(draft);
    const die = () => {
      throw new Error("killed");
    };
    // Reading the marker fails as well, so applyToStore can't settle the import itself after the
    // error. The marker stays on disk, as it would after a killed process.
    const dead = { getPendingApply: die, [killedAt]: die };
    // The same overrides go into both objects, because replaceData belongs to the store and
    // markApplied to the drafts.
    expect(() => applyToStore({ ...store, ...dead }, { ...drafts, ...dead }, draft, requestOf(draft.preview))).toThrow(
      "killed",
    );
    expect(drafts.getPendingApply()).not.toBeNull();

    // The start settles it before any edit can.
    const host = createTestHost(folder);
    // Renaming a plan that doesn't exist changes nothing, and its error is of no interest. It only
    // stands for the first edit after the start.
    await host.renameVisitPlan("none", "x").catch(() => {});
    // "none" means that no marker was left for this call to deal with.
    expect(await host.recoverFieldSalesFeishuApply()).toBe("none");
    expect(drafts.get("draft")?.status).toBe(outcome === "completed" ? "applied" : "draft");
    expect(store.listVisitPlans()).toHaveLength(outcome === "completed" ? 1 : 0);
    if (outcome === "retryable") {
      // The retry uses the very same draft and request as the attempt that was broken off.
      expect(applyToStore(store, drafts, draft, requestOf(draft.preview))).toHaveLength(1);
    }
  }
});

test("drafts that can't be read don't keep the next document from being imported", () => {
  const root = createTestFolder();
  mkdirSync(root, { recursive: true });
  // JSON that breaks off in the middle, as a file cut short would.
  writeFileSync(join(root, "feishu-plan-drafts.json"), "[{");
  const drafts = createFieldSalesFeishuDraftStore(root);
  // Plain reading reports the damage. Only saving a new draft moves the file out of the way.
  expect(drafts.list).toThrow("Feishu plan draft storage is invalid");
  drafts.save(buildFieldSalesFeishuDraft({ draftId: "draft", source, candidates: [], warnings: [] }, customers()));
  expect(drafts.discard("draft").status).toBe("discarded");
  // A discarded draft is final, so it can't be marked as applied any more.
  expect(() => drafts.markApplied("draft")).toThrow("Feishu plan draft is not an active draft");
});

test("an update keeps history, hand-made times and what the user restores", () => {
  const data = customers("甲", "乙", "丙", "丁");
  const plan = newPlan("plan-1", "一", null);
  const taken = new Set<string>();
  const stop = (name: string, more: Partial<VisitStop> = {}) => ({
    ...newStop(plan.id, `site-${name}`, taken.size, taken),
    ...more,
  });
  // A window set by hand. The document will ask for 14:00 to 15:00 at both locked stops.
  const locked = { startTime: "09:00", endTime: "10:00", timeWindowLocked: true };
  data.visitPlans = [plan];
  // 丁 has two stops, one done and one still planned, to show that only the planned one can be
  // removed.
  data.visitStops = [
    stop("丙"),
    stop("乙", { ...locked, plannedDay: "2026-03-05" }),
    stop("丁", { status: "done" }),
    stop("甲", locked),
    stop("丁"),
  ];
  const times = { startTime: "14:00", endTime: "15:00" };
  const candidates = extract({ name: "新", rows: [row("甲", "甲路1号", times), row("乙", "乙路1号", times)] });
  const draft = buildFieldSalesFeishuDraft({ draftId: "draft", source, candidates, warnings: [] }, data);
  const [comparison] = draft.preview.candidates[0]!.planComparisons;
  // Rows exist for 甲 and 乙 alone, so the other three stops are local only. The visit that is done
  // is kept as history.
  expect(comparison!.localOnlyStops.map(({ accountName, defaultAction }) => [accountName, defaultAction])).toEqual([
    ["丙", "remove"],
    ["丁", "preserve_history"],
    ["丁", "remove"],
  ]);
  // One for 甲 and one for 乙, since both have locked windows that differ from the rows.
  expect(comparison!.timeConflicts).toHaveLength(2);

  // The user keeps the stop of 丙 and takes the document's times for the first row, 甲, but not for
  // 乙.
  const request = requestOf(draft.preview, {
    action: "update",
    planId: plan.id,
    restoreStopIds: [data.visitStops[0]!.id],
    useFeishuTimeRowIds: [draft.preview.candidates[0]!.rows[0]!.rowId],
  });
  const { visitStops } = applyFieldSalesFeishuDraft(draft, request, data, now).data;
  // 丙 is restored, 乙 keeps its day and its 09:00, 甲 moves to 14:00, and the planned stop of 丁 is
  // gone. The remaining stops keep their order and are numbered without gaps.
  expect(visitStops.map((one) => [one.siteId, one.orderIndex, one.plannedDay, one.startTime, one.status])).toEqual([
    ["site-丙", 0, null, null, "planned"],
    ["site-乙", 1, "2026-03-05", "09:00", "planned"],
    ["site-丁", 2, null, null, "done"],
    ["site-甲", 3, null, "14:00", "planned"],
  ]);
  // Applying works on a copy: the given data still have all five stops.
  expect(data.visitStops).toHaveLength(5);
});

test("one import adds a new customer once, and binds one plan to each part of the document", () => {
  const data = customers("甲");
  // Spaces and punctuation don't count in comparisons, so the first row of 二 means the same place
  // as the row of 一.
  const candidates = extract(
    { name: "一", rows: [row("新公司", "一号路")] },
    { name: "二", rows: [row("新 公司", "一号路。"), row("新公司", "二号路")] },
  );
  const make = (draftId: string, current: FieldSalesData) => {
    const draft = buildFieldSalesFeishuDraft({ draftId, source, candidates, warnings: [] }, current);
    const request = requestOf(draft.preview, { action: "create" });
    // On the second run the preview may suggest a plan, and a request to create must not carry its
    // id.
    for (const candidate of request.candidates) delete candidate.planId;
    return applyFieldSalesFeishuDraft(draft, request, current, now).data;
  };
  const first = make("first", data);
  expect(first.accounts.map(({ companyName }) => companyName)).toEqual(["甲", "新公司"]);
  // The new customer's first site is its primary one, and the second is not.
  expect(first.sites.map(({ isPrimary }) => isPrimary)).toEqual([true, true, false]);
  // Imported as new plans once more, the document belongs to these.
  const again = make("again", first);
  // The first two plans lose their binding to the two that were made last.
  expect(again.visitPlans.map(({ feishuBinding }) => feishuBinding !== undefined)).toEqual([false, false, true, true]);
});

test("a part whose customers have changed still updates its plan, beside others of its name", () => {
  const plansOf = (candidates: ReturnType<typeof extract>, current: FieldSalesData) => {
    const draft = buildFieldSalesFeishuDraft({ draftId: "draft", source, candidates, warnings: [] }, current);
    return applyFieldSalesFeishuDraft(draft, requestOf(draft.preview), current, now);
  };
  const [east, west] = [row("甲", "路"), row("乙", "路")];
  const first = plansOf(extract({ name: "拜访", rows: [east] }, { name: "拜访", rows: [west] }), customers());
  const ids = first.applied.map(({ planId }) => planId);
  // Every part has other rows than before, so no candidate id is the same. Only the customers they
  // share can lead 乙 and 甲 back to their plans, and 丙 has none.
  const changed = extract(
    { name: "拜访", rows: [row("丙", "路")], visitDate: "2026-03-09" },
    { name: "拜访", rows: [west, row("丁", "路")] },
    { name: "拜访", rows: [east, row("戊", "路")] },
  );
  const second = plansOf(changed, first.data);
  expect(second.applied.map(({ action }) => action)).toEqual(["created", "updated", "updated"]);
  // The parts now come in the opposite order, so position can't be what links them.
  expect(second.applied.slice(1).map(({ planId }) => planId)).toEqual(ids.toReversed());
  // Applied once more, the same parts are all bound, the one with 丙 included.
  expect(plansOf(changed, second.data).applied.every(({ action }) => action === "updated")).toBe(true);
});

const table = { name: "一", rows: [row("甲", "路"), row("乙", "路")] };
// " 甲。" equals 甲 once normalized, and an empty owner equals a missing one, so both pairs count as
// duplicates. The 51 equal plans are refused for their number, so the limit is checked before
// duplicates.
test.each<[string, object[], string]>([
  ["rows on one day", [{ name: "一", rows: [row("甲", "路"), row(" 甲。", "路")] }], "duplicate rows"],
  ["plans of one owner", [table, { ...table, ownerLabel: "" }], "duplicate plans"],
  ["a day that doesn't exist", [{ name: "一", visitDate: "2026-02-30", rows: [] }], "visitDate must be a date"],
  [
    "a time without its end",
    [{ name: "一", rows: [row("甲", "路", { startTime: "09:00" })] }],
    "startTime and endTime",
  ],
  ["a plan without rows", [{ name: "一" }], "plans[0].rows must be an array"],
  ["too many plans", Array(51).fill(table), "plans may contain at most 50 items"],
])("an answer with %s is refused", (_, plans, message) => {
  expect(() => extract(...plans)).toThrow(message);
});

test("ids depend on what the document says alone", () => {
  const twoDays = {
    name: "一",
    rows: ["2026-03-02", "2026-03-03"].map((plannedDay) => row("甲", "路", { plannedDay })),
  };
  // Both rows name one place, so the planned day has to go into their ids.
  const [one, other] = extract(twoDays)[0]!.rows;
  expect(one!.rowId).not.toBe(other!.rowId);
  const owners = extract({ ...table, ownerLabel: "林" }, { ...table, ownerLabel: "王" });
  // Name and places are equal here, so the owner is what tells these two plans apart.
  expect(owners[0]!.candidateId).not.toBe(owners[1]!.candidateId);
  // Bindings on disk hold these.
  expect(extract({ ...table, ownerLabel: "林", visitDate: "2026-03-02" })[0]).toMatchObject({
    candidateId: "plan-8bbbdabdefb6f5d52dd9f4586bdb6bb8",
    rows: [{ rowId: "row-da21d8d8020172a1e93d3bc9a133f5df" }, {}],
  });
});

// A list instead of an object, a blank draft id, and a candidate that lacks its row resolutions
// and the other lists.
test.each<[unknown, string]>([
  [[], "A draft id and candidate list are required"],
  [{ draftId: " ", candidates: [] }, "A draft id and candidate list are required"],
  [{ draftId: "a", candidates: [{ candidateId: "b", action: "create" }] }, "Invalid Feishu plan candidate request"],
])("the request %j is refused", (request, message) => {
  expect(() => assertFieldSalesFeishuApplyRequest(request)).toThrow(message);
});
