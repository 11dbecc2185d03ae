/*
 * Runs the agenda against a real folder with files and git, which openAgenda sets up or, given an
 * earlier folder, opens again like a restart. The tests send mutations, make chosen file writes or
 * the commit fail, and edit files by hand. They then compare what is left in the items, the
 * operation log, the commits and the git status.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { expect, onTestFinished, test, vi } from "vitest";
import { mutationOf, openAgenda } from "../agenda.fixture.ts";

test("each change is one commit, and a restart finds it", async () => {
  const { host, folder, add, commits, git, events } = openAgenda();
  const added = await add({ title: "写周报", tags: ["a", "a"] });
  const { mutation: done } = await host.completeAgendaItem({
    mutation: mutationOf("complete", added),
    memoryMode: "none",
  });
  const archived = await host.archiveAgendaItem({ mutation: mutationOf("archive", done.item) });
  const restored = await host.restoreAgendaItem({ mutation: mutationOf("restore", archived.item) });
  const reopened = await host.updateAgendaItem({
    mutation: mutationOf("update", restored.item, { agendaStatus: "open" }),
  });

  expect(archived.item).toMatchObject({ agendaStatus: "completed", canonicalStatus: "archived" });
  // Newest first. The last one belongs to the create, whose commit is unknown here because add
  // returns just the item.
  expect(commits()).toEqual([
    reopened.commitSha,
    restored.commitSha,
    archived.commitSha,
    done.commitSha,
    expect.any(String),
  ]);
  expect(git("status", "--porcelain", "60_Agenda")).toBe("");
  expect(events).toHaveLength(5);
  expect(await host.knowledgeBase.listArticles()).toEqual([]);

  const next = openAgenda(folder).host;
  expect(await next.getAgendaItem({ itemId: added.id })).toMatchObject({
    agendaStatus: "open",
    completedAt: null,
    archivedAt: null,
    tags: ["a"],
  });
  const { entries } = await next.getAgendaOperationLog({ itemId: added.id, cursor: null });
  expect(entries.map(({ kind }) => kind)).toEqual(["update", "restore", "archive", "complete", "create"]);
});

test("the same mutation returns its first result, and another request under its id is refused", async () => {
  const { host, edit, commits, events } = openAgenda();
  const mutation = mutationOf("create", null, { title: "写周报" });
  // Sent together, so the second can't count on the first having finished.
  const [first, twin] = await Promise.all([host.agendaStore.mutate(mutation), host.agendaStore.mutate(mutation)]);
  await edit(first.item, { title: "写月报" });

  expect([twin, await host.createAgendaItem({ mutation })]).toEqual([first, first]);
  await expect(host.createAgendaItem({ mutation: { ...mutation, patch: { title: "别的" } } })).rejects.toThrow(
    "AGENDA_IDEMPOTENCY_CONFLICT",
  );
  // first.item still carries the revision from before the edit above, which makes this edit
  // outdated.
  await expect(edit(first.item, { title: "旧的" })).rejects.toThrow("AGENDA_REVISION_CONFLICT");
  // Two commits are the create and the one accepted edit; the twin, the repeat and both refusals
  // add none.
  expect([commits().length, events.length]).toEqual([2, 1]);
});

// Each row gives a pattern for the path whose write fails and the number of matching writes let
// through before that. "Receipts" with 1 lets the prepared receipt pass and stops the one with the
// result. "the commit" fits no file, so there only the mocked commit fails.
test.for([
  ["Receipts", 0],
  ["Tasks", 0],
  ["Operations/", 0],
  ["OperationIndexes", 0],
  ["Receipts", 1],
  ["the commit", 0],
] as const)(
  "a create that is cut off at %s (%i) and repeated makes one item and one log entry",
  async ([place, skipping]) => {
    const first = openAgenda();
    const mutation = mutationOf("create", null, { title: "写周报" });
    first.failWriteOf(new RegExp(place), skipping);
    // This host can't commit at all, so whatever it has written stays uncommitted for the second
    // host to find.
    vi.spyOn(first.host.knowledgeBase, "commitArticles").mockRejectedValue(new Error("killed"));
    await expect(first.host.createAgendaItem({ mutation })).rejects.toThrow();

    const { host, commits, git } = openAgenda(first.folder);
    const { item, commitSha } = await host.createAgendaItem({ mutation });
    expect((await host.agendaStore.listItems()).map(({ id }) => id)).toEqual([item.id]);
    expect((await host.getAgendaOperationLog({ itemId: item.id, cursor: null })).entries).toHaveLength(1);
    // A single commit and an empty status show that the leftovers of the first attempt went into
    // the repeated create.
    expect([commits(), git("status", "--porcelain", "60_Agenda")]).toEqual([[commitSha], ""]);
  },
);

// The border is the item's own file: a failure up to and including that write refuses the create,
// while a later one, in the log or the final receipt, lets it stand.
test.for([
  ["Receipts", 0, false],
  ["Tasks", 0, false],
  ["Operations/", 0, true],
  ["OperationIndexes", 0, true],
  ["Receipts", 1, true],
] as const)(
  "with the disk full at %s (%i), an item is there only if it wasn't refused",
  async ([place, skipping, isMade]) => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    // Restores the console even if an assertion below fails.
    onTestFinished(() => warn.mockRestore());
    const { host, add, failWriteOf, git } = openAgenda();
    const full = Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" });
    failWriteOf(new RegExp(place), skipping, full);
    // allSettled turns a refusal into a value that can be compared, where a plain await would end
    // the test.
    const [outcome] = await Promise.allSettled([add({ title: "写周报" })]);
    expect(outcome.status).toBe(isMade ? "fulfilled" : "rejected");
    expect(await host.agendaStore.listItems()).toHaveLength(isMade ? 1 : 0);
    // The next create has to work, and no item file may stay uncommitted, one from the failed
    // attempt included.
    await add({ title: "写月报" });
    expect(git("status", "--porcelain", "60_Agenda/Tasks")).toBe("");
  },
);

test("a write that was cut off doesn't overwrite a later one", async () => {
  const { host, add, edit, failWriteOf } = openAgenda();
  const item = await add({ title: "写周报" });
  const mutation = mutationOf("update", item, { title: "早的" });
  failWriteOf(/Tasks/);
  await expect(host.updateAgendaItem({ mutation })).rejects.toThrow("ENOSPC");
  // This passes with the first revision, so the update that was cut off has changed nothing.
  // Finishing that update afterwards would put the older title over this one, hence the conflict
  // below.
  await edit(item, { title: "晚的" });
  await expect(host.updateAgendaItem({ mutation })).rejects.toThrow("AGENDA_IDEMPOTENCY_CONFLICT");
});

test("an edit by hand is announced and kept; a broken file is named and left alone", async () => {
  const { add, edit, pathOf, snapshot, events } = openAgenda();
  const [edited, broken] = [await add({ title: "写周报" }), await add({ title: "订机票" })];
  await snapshot();
  // Emptied so that the poll below can be met only by an event that comes after this point.
  events.length = 0;
  writeFileSync(
    pathOf(edited),
    readFileSync(pathOf(edited), "utf8").replace('title: "写周报"', "title: 写月报\nowner: 林晓"),
  );
  // This is no timestamp, so the file can't be read as an item, and the snapshot names its path
  // and the field.
  const brokenText = readFileSync(pathOf(broken), "utf8").replace("due_at: null", "due_at: 明天");
  writeFileSync(pathOf(broken), brokenText);

  await expect.poll(() => events, { timeout: 10_000 }).toContainEqual({ type: "snapshot-invalidated" });
  expect(await snapshot()).toMatchObject({
    backlog: [{ title: "写月报" }],
    quarantinedItemCount: 1,
    quarantinedFiles: [{ path: `60_Agenda/Tasks/${broken.id}.md`, problem: "due_at" }],
  });
  await edit(edited, { tags: ["a"] });
  // The edit changes only the tags, so the title and the extra owner line that were typed in must
  // survive the rewriting of the file.
  expect(readFileSync(pathOf(edited), "utf8")).toMatch(/owner: 林晓[\s\S]*写月报/);
  await expect(edit(broken, { title: "x" })).rejects.toThrow("agenda.invalidItem");
  expect(readFileSync(pathOf(broken), "utf8")).toBe(brokenText);
});

test("the log is read in pages, newest first, and never changes a success", async () => {
  const { log, vault } = openAgenda().host.agendaStore;
  // The minute sets both the id and the time, so minute 50 is the newest entry and minute 0 the
  // oldest.
  const entryOf = (minute: number, result: "pending" | "success") => ({
    ...({
      operationId: `op:${minute}`,
      itemId: "one",
      mutationId: "m",
      kind: "update",
      actor: "user",
      source: "local",
    } as const),
    ...{
      fromRevision: null,
      toRevision: "r",
      result,
      errorCode: null,
      occurredAt: new Date(minute * 60_000).toISOString(),
    },
  });
  await vault.change("fill", async () => {
    // These are 51 entries, one more than a page holds. Minute 0 is thus alone on the second page,
    // where its settled result can be seen.
    for (let minute = 0; minute <= 50; minute++) await log.append(entryOf(minute, "pending"));
    await log.append(entryOf(0, "success"));
  });
  await expect(log.append(entryOf(0, "pending"))).rejects.toThrow("AGENDA_IDEMPOTENCY_CONFLICT");
  expect(await log.list("one", (await log.list("one")).nextCursor)).toEqual({
    entries: [entryOf(0, "success")],
    nextCursor: null,
  });
});
