/*
 * Checks the agenda at two levels. The first tests hand sample items straight to the functions
 * that build the snapshot, the closeout preview and the task health, mostly around Thursday
 * 2026-03-05 in Shanghai. The later ones open an agenda with openAgenda, change it through the
 * host's operations and look at the results, files and commits. Several send one and the same
 * request again, because a repeat has to finish what failed without doing anything twice. Where a
 * result depends on the present time, setNow comes before openAgenda.
 */
import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import type { AgendaCloseoutAction } from "../../../shared/agenda/closeout.ts";
import type { AgendaItem } from "../../../shared/agenda/item.ts";
import type { AgendaCalendarProjection, AgendaSourceHealth } from "../../../shared/agenda/source-state.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { mutationOf, openAgenda, sampleItem, setNow } from "./agenda.fixture.ts";
import { buildCloseoutPreview } from "./closeout/preview.ts";
import { buildAgendaSnapshot } from "./snapshot/build-snapshot.ts";
import { withUnsettledTasks } from "./snapshot/task-health.ts";

const thursdayAfternoon = "2026-03-05T15:00:00+08:00";
/**
 * Calendar entries made by event() have no id, so they stand for themselves in the expected lists.
 */
const idsOf = (entries: object[]) => entries.map((entry) => ("id" in entry ? entry.id : entry));
/**
 * The revision is the one that the item had when the action was built. Sending the same action
 * later therefore repeats the old revision, which the retry tests rely on.
 */
const actionOn = (item: AgendaItem, kind: AgendaCloseoutAction["kind"]) => ({
  itemId: item.id,
  expectedRevision: item.revision,
  kind,
});

// The week runs from Monday 2 March to Sunday 8 March. In Shanghai, "late" (15:30Z) is 23:30 on
// the 5th, and "early" (23:30Z on the 4th) is already 07:30 on the 5th, so both belong to Thursday
// although their UTC dates differ.
test("the snapshot puts items on their local days", () => {
  const { today, week, backlog, recentCompleted } = buildAgendaSnapshot({
    items: [
      sampleItem({ id: "late", scheduledStart: "2026-03-05T15:30:00Z" }),
      sampleItem({ id: "early", scheduledStart: "2026-03-04T23:30:00Z" }),
      sampleItem({ id: "monday", scheduledStart: "2026-03-02T00:00:00+08:00" }),
      sampleItem({ id: "sunday", scheduledStart: "2026-03-08T23:59:00+08:00" }),
      sampleItem({ id: "anytime" }),
      sampleItem({ id: "old", dueAt: "2026-02-01T09:00:00+08:00" }),
      sampleItem({ id: "cancelled", agendaStatus: "cancelled" }),
      sampleItem({
        id: "done",
        agendaStatus: "completed",
        scheduledStart: thursdayAfternoon,
        completedAt: thursdayAfternoon,
      }),
    ],
    anchorDate: "2026-03-05",
    timezone: "Asia/Shanghai",
    now: thursdayAfternoon,
  });
  // At 15:00 the start of "early" has passed and that of "late" has not. The order is by time: due
  // on 1 February, then Monday, then this morning.
  expect(idsOf(today.needsAttention)).toEqual(["old", "monday", "early"]);
  expect(week.days.map((day) => idsOf(day.scheduled))).toEqual([
    ["monday"],
    [],
    [],
    ["early", "late"],
    [],
    [],
    ["sunday"],
  ]);
  // "old" is missing here because its due date lies before the week, while the list for today
  // still carries it.
  expect(week.days.flatMap((day) => idsOf(day.needsAttention))).toEqual(["monday", "early"]);
  // An overdue item without a scheduled start stays in the backlog as well, so "old" is both there
  // and in today's attention list.
  expect([idsOf(backlog), idsOf(recentCompleted)]).toEqual([
    ["old", "anytime"],
    ["done", "cancelled"],
  ]);
});

// The closing days run from day 0, which Date.UTC turns into 31 December, to day 39, which is 8
// February. The newest 30 are therefore items 39 down to 10, and item 7 is too old to be listed
// without a search.
test("the history lists what closed last, and anything older that is searched for", () => {
  const closedOn = (day: number) => new Date(Date.UTC(2026, 0, day)).toISOString();
  const items = Array.from({ length: 40 }, (_, day) =>
    sampleItem({ id: `${day}`, title: `Offer ${day}`, agendaStatus: "completed", completedAt: closedOn(day) }),
  );
  const request = { items, anchorDate: "2026-03-05", timezone: "Asia/Shanghai", now: thursdayAfternoon };
  expect(buildAgendaSnapshot(request).recentCompleted).toHaveLength(30);
  // Matches beyond the 30 recent entries follow them, so slicing those off leaves what the search
  // added. The search ignores case, and "offer 7" doesn't match "Offer 37".
  expect(idsOf(buildAgendaSnapshot({ ...request, historySearch: "offer 7" }).recentCompleted).slice(30)).toEqual(["7"]);
});

const event = (start: string, end: string, allDay = false) =>
  ({ start, end, allDay, timezone: "UTC" }) as AgendaCalendarProjection;

// The end of an event is exclusive: an all-day event that ends on the 6th covers 3 to 5, and
// 16:00Z is midnight in Shanghai, so that evening stays on the 4th. All-day dates are not
// converted, or New York would see the fair begin on the 2nd. The night of the clock change runs
// from 23:30 on the 7th to 23:30 on the 8th, which is only 23 hours, so stepping by 24 would miss
// the second day.
test.each([
  ["a fair from Tuesday to Thursday", event("2026-03-03T00:00:00Z", "2026-03-06T00:00:00Z", true), "Shanghai", "3 4 5"],
  [
    "the same fair, seen from the west",
    event("2026-03-03T00:00:00Z", "2026-03-06T00:00:00Z", true),
    "New_York",
    "3 4 5",
  ],
  ["an evening that ends at midnight", event("2026-03-04T12:00:00Z", "2026-03-04T16:00:00Z"), "Shanghai", "4"],
  ["a night shift", event("2026-03-04T14:00:00Z", "2026-03-04T22:00:00Z"), "Shanghai", "4 5"],
  [
    "the night in which the clock goes forward",
    event("2026-03-08T04:30:00Z", "2026-03-09T03:30:00Z"),
    "New_York",
    "7 8",
  ],
  ["a month of leave", event("2026-02-10T00:00:00Z", "2026-03-10T00:00:00Z", true), "Shanghai", "2 3 4 5 6 7 8"],
  ["last week's trip", event("2026-02-26T00:00:00Z", "2026-03-02T00:00:00Z", true), "Shanghai", ""],
])("%s is on every day that it covers", (_, entry, city, days) => {
  const timezone = city === "Shanghai" ? "Asia/Shanghai" : `America/${city}`;
  const request = { items: [], anchorDate: "2026-03-05", timezone, now: thursdayAfternoon };
  const { week } = buildAgendaSnapshot({ ...request, calendarProjections: [entry] });
  // Days without entries drop out, so an event outside the week gives an empty string, and a
  // longer one is cut to the seven days shown.
  const covered = week.days.filter(({ scheduled }) => scheduled.length > 0);
  expect(covered.map(({ date }) => Number(date.slice(8))).join(" ")).toBe(days);
});

test("an all-day event comes before the early morning", () => {
  // Midnight UTC is 08:00 in Shanghai, later than the run at 06:30. Sorting by instant alone would
  // put the holiday second.
  const holiday = event("2026-03-05T00:00:00Z", "2026-03-06T00:00:00Z", true);
  const { today } = buildAgendaSnapshot({
    items: [sampleItem({ id: "run", scheduledStart: "2026-03-05T06:30:00+08:00" })],
    calendarProjections: [holiday],
    anchorDate: "2026-03-05",
    timezone: "Asia/Shanghai",
    now: thursdayAfternoon,
  });
  expect(idsOf(today.scheduled)).toEqual([holiday, "run"]);
});

// Creation times decide only among tasks without a time: b is from the 3rd, a from the 2nd and c
// from the 1st. The two scheduled items are in neither backlog position, and the closeout leaves
// out the three without a time.
test("the newest task without a time leads its kind, and the closeout goes by time", () => {
  const items = [
    sampleItem({ id: "a", createdAt: "2026-03-02T09:00:00+08:00" }),
    sampleItem({ id: "b", createdAt: "2026-03-03T09:00:00+08:00" }),
    sampleItem({ id: "c", createdAt: "2026-03-01T09:00:00+08:00" }),
    sampleItem({ id: "evening", scheduledStart: "2026-03-05T19:00:00+08:00" }),
    sampleItem({ id: "morning", scheduledStart: "2026-03-05T09:00:00+08:00" }),
  ];
  const [date, timezone, now] = ["2026-03-05", "Asia/Shanghai", thursdayAfternoon];
  expect(idsOf(buildAgendaSnapshot({ items, anchorDate: date, timezone, now }).backlog)).toEqual(["b", "a", "c"]);
  const { candidates } = buildCloseoutPreview(items, date, timezone, now);
  expect(candidates.map(({ item }) => item.id)).toEqual(["morning", "evening"]);
});

// Unsettled tasks can only worsen a pull that went well. An item in error means that a push is
// outstanding, a conflict outweighs both a pending push and a remote deletion, tasks of another
// account don't count, and a failed pull stays an error whatever the items say.
test.for([
  ["synced", "me", ["synced", "error"], "pending_push"],
  ["synced", "me", ["pending_push", "remote_deleted", "conflict"], "conflict"],
  ["synced", "another", ["conflict"], "synced"],
  ["error", "me", ["conflict"], "error"],
] as const)(
  "after a pull that ended %s, tasks of %s that are %j leave the source %s",
  ([pull, accountId, states, expected]) => {
    const sourceRef = { accountId, containerId: "my-tasks", itemId: "t", remoteRevision: null, baseHash: null };
    const health = { source: "feishu_task", accountId: "me", syncState: pull } as AgendaSourceHealth;
    const items = states.map((syncState) => sampleItem({ source: "feishu_task", sourceRef, syncState }));
    expect(withUnsettledTasks(health, items).syncState).toBe(expected);
  },
);

// Site s1 has a planned stop with an item, s2 a finished stop without one, and s3 a cancelled stop
// with an item. That covers a card filled from an item, a card made from the stop alone, and an
// item left on its own.
test("a visit is listed in its route, or by itself when the route has no stop for it", async () => {
  const stop = { visitPlanId: "plan", plannedDay: "2026-03-05", startTime: "10:00", endTime: null, status: "planned" };
  // The stops are stored out of order, so the expected order of the cards can only come from
  // orderIndex.
  const files = {
    accounts: [
      { id: "a", companyName: "远山科技" },
      { id: "b", companyName: "别家" },
    ],
    sites: ["s1", "s2", "s3"].map((id) => ({ id, accountId: "a" })),
    "visit-plans": [{ id: "plan", name: "浦东", visitDate: null, createdAt: thursdayAfternoon }],
    "visit-stops": [
      { ...stop, id: "2", siteId: "s2", orderIndex: 1, status: "done" },
      { ...stop, id: "1", siteId: "s1", orderIndex: 0 },
      { ...stop, id: "3", siteId: "s3", orderIndex: 2, status: "cancelled" },
    ],
  };
  const { add, snapshot, folder } = openAgenda(
    folderWith(
      Object.fromEntries(
        Object.entries(files).map(([name, list]) => [`field-sales/${name}.json`, JSON.stringify(list)]),
      ),
    ),
  );
  const visit = (accountId: string, siteId: string) =>
    add({ title: "拜访", fieldContext: { accountId, siteId, routeGroupId: "plan" } });
  const [routed, dropped] = [await visit("a", "s1"), await visit("a", "s3")];

  const { today, backlog } = await snapshot();
  // The first card keeps the item's id but takes the account's name as its title and its start
  // from the stop's day and time. The second has no item behind it, so its id is made of the plan
  // and the stop, and the stop's "done" becomes "completed".
  const cards = [
    { id: routed.id, title: "远山科技", scheduledStart: "2026-03-05T10:00:00+08:00" },
    { id: "field-route:plan:2", agendaStatus: "completed" },
  ];
  expect(today.scheduled).toMatchObject([{ label: "浦东", items: cards }]);
  expect(idsOf(backlog)).toEqual([dropped.id]);
  // Site s1 belongs to account a, so a visit that names it together with account b is refused.
  await expect(visit("b", "s1")).rejects.toThrow("agenda.fieldReferenceMissing");

  // With the sites unreadable there are no route groups. Both visits then appear in the backlog,
  // and the snapshot itself still succeeds.
  folderWith({ "field-sales/sites.json": "{" }, folder);
  expect((await snapshot()).backlog).toHaveLength(2);
});

test("closing the day moves an overdue item to tomorrow, and a failed row stops no other", async () => {
  setNow(thursdayAfternoon);
  const { host, add, commits, events } = openAgenda();
  const overdue = await add({
    title: "a",
    scheduledStart: "2026-03-02T09:00:00+08:00",
    scheduledEnd: "2026-03-02T10:00:00+08:00",
  });
  const tonight = await add({ title: "b", scheduledStart: "2026-03-05T20:00:00+08:00" });
  await add({ title: "c", dueAt: "2026-03-01T09:00:00+08:00" });
  const { candidates } = await host.getAgendaCloseoutPreview({ date: "2026-03-05", timezone: "Asia/Shanghai" });
  // "c" has a due date but no scheduled time, so it is no candidate even though it is overdue.
  expect(candidates.map(({ item }) => item.title).sort()).toEqual(["a", "b"]);

  // The first action lacks the date that a reschedule needs. The third concerns the same item with
  // the same revision, so it can only succeed if the failed one changed nothing.
  const actions = [actionOn(tonight, "reschedule"), actionOn(overdue, "roll_forward"), actionOn(tonight, "complete")];
  const { results } = await host.applyAgendaCloseout({ actions });
  // Rolling forward counts from today, not from the item's old day: Monday 2 March goes to Friday
  // the 6th, with 09:00 to 10:00 kept. Results stand in the order of the actions.
  expect(results).toMatchObject([
    { status: "failed", error: { messageKey: "agenda.closeoutRescheduleMissingDate" } },
    {
      mutation: {
        item: { scheduledStart: "2026-03-06T09:00:00.000+08:00", scheduledEnd: "2026-03-06T10:00:00.000+08:00" },
      },
    },
    { mutation: { item: { agendaStatus: "completed" }, commitSha: commits()[0] } },
  ]);
  expect(await host.applyAgendaCloseout({ actions })).toMatchObject({ applied: 2, failed: 1 });
  // Three adds and one closeout account for the 4, so both changes of the closeout share a commit,
  // and the repeat reports them as applied without adding a commit or an event.
  expect([commits().length, events.length]).toEqual([4, 4]);
});

test("a closeout that is stopped keeps what is done, and the rest can be tried again", async () => {
  setNow(thursdayAfternoon);
  const { host, add } = openAgenda();
  const titles = Array.from({ length: 14 }, (_, at) => `${at}`);
  const adding = () => Promise.all(titles.map((title) => add({ title, scheduledStart: thursdayAfternoon })));
  // Promise.all keeps the order of the titles, so the last item belongs to the last action, which
  // the check of the final result needs.
  const { result: items } = await host.agendaStore.vault.change("add", adding);
  const actions = items.map((item) => actionOn(item, "complete"));
  // The real method is kept before the spy replaces it. It has to be bound, because it is called
  // on its own below.
  const mutate = host.agendaStore.mutate.bind(host.agendaStore);
  // The stop arrives while the first change is being made. That change still goes through to the
  // store, so the closeout ends with some items done and some not.
  const spy = vi.spyOn(host.agendaStore, "mutate").mockImplementation((...given) => {
    host.stopAgendaCloseout();
    return mutate(...given);
  });
  const { applied, results } = await host.applyAgendaCloseout({ actions });
  expect([applied > 0, applied < titles.length]).toEqual([true, true]);
  expect(results.at(-1)).toMatchObject({ itemId: items.at(-1)!.id, error: { retryable: true } });
  // Without this the retry would be stopped again at its first change. The items done before count
  // as applied in the second run, hence all 14.
  spy.mockRestore();
  expect(await host.applyAgendaCloseout({ actions })).toMatchObject({ applied: titles.length, failed: 0 });
});

test("a fair that goes on tomorrow anyway isn't moved by continuing it then", async () => {
  setNow(thursdayAfternoon);
  const { host, add } = openAgenda();
  // The fair already covers the 6th, which is tomorrow, so rolling forward succeeds and leaves
  // both times as they were.
  const fair = { scheduledStart: "2026-03-04T09:00:00+08:00", scheduledEnd: "2026-03-06T17:00:00+08:00" };
  const actions = [actionOn(await add({ title: "展会", ...fair }), "roll_forward")];
  expect((await host.applyAgendaCloseout({ actions })).results).toMatchObject([{ mutation: { item: fair } }]);
});

test("continuing tomorrow keeps the time of day over a change of the clock", async () => {
  // This is already 01:00 on the 8th in UTC. Tomorrow is the 8th only if the day is taken in the
  // item's zone.
  setNow("2026-03-07T20:00:00-05:00");
  const { host } = openAgenda();
  const at = async (time: string) => {
    // The items are created through the store so that New York can be given as their zone.
    const mutation = mutationOf("create", null, { title: time, scheduledStart: `2026-03-07T${time}:00-05:00` });
    return actionOn((await host.agendaStore.mutate(mutation, "America/New_York")).item, "roll_forward");
  };
  // On 8 March the clock in New York goes from 02:00 to 03:00. 09:00 moves only 23 hours and
  // changes its offset to -04:00, while 02:30 doesn't exist that day and is refused instead of
  // being shifted.
  expect((await host.applyAgendaCloseout({ actions: [await at("09:00"), await at("02:30")] })).results).toMatchObject([
    { mutation: { item: { scheduledStart: "2026-03-08T09:00:00.000-04:00" } } },
    { error: { messageKey: "agenda.closeoutInvalidLocalTime" } },
  ]);
});

test.for(["roll_forward", "complete_with_memory"] as const)("%s can be retried after the disk failed", async (kind) => {
  const { host, add, failWriteOf } = openAgenda();
  const actions = [actionOn(await add({ title: "a", scheduledStart: thursdayAfternoon }), kind)];
  // Only one write fails, so the same actions, still with the old revision, succeed the second
  // time.
  failWriteOf(/Tasks/);
  expect((await host.applyAgendaCloseout({ actions })).results).toMatchObject([
    { error: { code: "AGENDA_WRITE_FAILED", retryable: true } },
  ]);
  expect(await host.applyAgendaCloseout({ actions })).toMatchObject({ applied: 1 });
});

// The second value is the number of matching writes that are let through first. The item is
// completed first, then the memory is written, then the item is linked to it: failing the first
// memory write leaves the memory pending, and failing the second write to Tasks leaves only the
// link.
test.for([
  [/30_Memory/, 0, "memory_write_pending"],
  [/Tasks/, 1, "link_pending"],
] as const)(
  "a completion outlasts a failure at %s, and repeating it links the memory even after an edit",
  async ([place, skipping, status]) => {
    const { host, add, edit, failWriteOf } = openAgenda();
    const item = await add({ title: "定下方案", body: "用第二种" });
    const request = { mutation: mutationOf("complete", item), memoryMode: "store" } as const;
    failWriteOf(place, skipping);
    const first = await host.completeAgendaItem(request);
    expect(first).toMatchObject({ mutation: { item: { agendaStatus: "completed" } }, recovery: { status } });
    // The edit gives the item a newer revision than the one in the request, and the repeat must
    // still link the memory without undoing the new title.
    await edit(first.mutation.item, { title: "改过" });

    const memoryArticleId = `30_Memory/agenda-${item.id}`;
    for (let repeat = 0; repeat < 2; repeat++) {
      expect(await host.completeAgendaItem(request)).toMatchObject({
        mutation: { item: { title: "改过", memoryArticleId } },
        recovery: { status: "linked" },
      });
    }
    // The memory has the title from the time of the completion, even in the case where it is first
    // written after the edit.
    expect(readFileSync(host.knowledgeBase.pathForArticle(memoryArticleId), "utf8")).toContain(
      "# 定下方案\n\n用第二种\n",
    );
    expect(await host.knowledgeBase.listArticles()).toMatchObject([{ articleId: memoryArticleId }]);
    // The same mutation with another memory mode is a different request, so it is refused rather
    // than answered with the earlier result.
    await expect(host.completeAgendaItem({ ...request, memoryMode: "none" })).rejects.toThrow(
      "AGENDA_IDEMPOTENCY_CONFLICT",
    );
  },
);

test("a memory that was written and never committed is committed by the repeat", async () => {
  const { host, add, git } = openAgenda();
  const item = await add({ title: "定下方案" });
  // The file is put in place directly, which leaves it uncommitted. The completion must commit it
  // as it stands and not write its own text over it.
  folderWith({ [`30_Memory/agenda-${item.id}.md`]: "# 先前写的\n" }, host.knowledgeBaseVaultDir);
  const result = await host.completeAgendaItem({ mutation: mutationOf("complete", item), memoryMode: "store" });
  expect(result).toMatchObject({ memoryCommitSha: null, recovery: { status: "linked" } });
  expect(git("show", `HEAD:${result.memoryArticleId}.md`)).toBe("# 先前写的");
});

// Each request breaks one rule: 30 February has the right form but is no date, a blank zone is no
// zone, and a missing cursor is not the same as null. The last request is well formed and fails
// because no source is set up.
test.for([
  ["getAgendaSnapshot", { anchorDate: "2026-02-30", timezone: "UTC" }, "agenda.invalidDate"],
  ["getAgendaSnapshot", { anchorDate: "2026-02-28", timezone: " " }, "agenda.invalidTimezone"],
  ["getAgendaItem", { itemId: "../../secret" }, "agenda.invalidItemId"],
  ["createAgendaItem", undefined, "agenda.invalidMutation"],
  ["updateAgendaItem", { mutation: mutationOf("archive", sampleItem()) }, "agenda.invalidMutationKind"],
  ["completeAgendaItem", { mutation: mutationOf("complete", sampleItem()) }, "agenda.invalidMemoryMode"],
  [
    "applyAgendaCloseout",
    { actions: [{ itemId: "a", expectedRevision: "r", kind: "cancel" }] },
    "agenda.invalidCloseoutActions",
  ],
  [
    "resolveAgendaConflict",
    { conflictId: "c", resolution: { kind: "merge", expectedLocalRevision: "r" } },
    "agenda.invalidConflictResolution",
  ],
  ["getAgendaOperationLog", { itemId: "a" }, "agenda.invalidOperationLogCursor"],
  ["refreshAgendaSource", { source: "feishu_task", accountId: "ou" }, "Agenda external sources are not configured."],
] as const)("%s refuses %j", async ([operation, request, message]) => {
  // The cast lets malformed requests past the type check. The operations must reject and not throw
  // at once, or rejects would get no promise to wait for.
  await expect(openAgenda().host[operation](request as never)).rejects.toThrow(message);
});
