/*
 * Plays Feishu's side of the sync by hand against an agenda from the fixture: tests pull made-up
 * changes, edit the item, take the next push and acknowledge it. The helpers of openSync share one
 * repository per call, so each test starts from its own agenda. Their order matters, since taking
 * a push also records the content of a create, and an acknowledgement carries the revision the
 * push was taken at. The cases cover merges, conflicts, deletions, repeated creates and archiving.
 */
import { expect, test, vi } from "vitest";
import type { AgendaConflictResolution } from "../../../../shared/agenda/conflicts.ts";
import { mutationOf, openAgenda } from "../agenda.fixture.ts";
import type { AgendaPushResult } from "../items/contracts.ts";
import type { AgendaPendingPush } from "./pending-pushes.ts";
import { type AgendaRemoteTaskChange, itemVersion, remoteDeletionConflict } from "./task-versions.ts";

const updatedAt = "2026-03-05T01:00:00.000Z";
/**
 * The same instant as 01:00 UTC on that day, which a later test uses as the other spelling.
 */
const nine = "2026-03-06T09:00:00+08:00";
const syncTarget = { source: "feishu_task", accountId: "ou", containerId: "my-tasks" } as const;
/**
 * An open task at revision "1". Tests pass just the fields that differ, and a new `remoteRevision`
 * when Feishu's side has moved on.
 */
const task: AgendaRemoteTaskChange = {
  ...{ accountId: "ou", containerId: "my-tasks", itemId: "t1", kind: "upsert", remoteRevision: "1", baseHash: null },
  ...{ title: "写周报", body: "", scheduledStart: null, dueAt: null, completed: false, updatedAt },
};

function openSync() {
  const agenda = openAgenda();
  const { host } = agenda;
  const repository = host.agendaSyncRepository;
  // Takes the first item, so it suits tests that hold a single one.
  const item = async () => (await host.agendaStore.listItems())[0]!;
  const pushes = () => repository.listPendingPushes("feishu_task", "ou");
  return {
    ...agenda,
    repository,
    item,
    pushes,
    nextPush: async () => (await pushes())[0]!,
    pull: async (changes: Partial<AgendaRemoteTaskChange> = {}) =>
      (await repository.applyRemoteTask({ ...task, ...changes })).item,
    // The revision comes from the push, not from the item, so acknowledging a push taken before an
    // edit reports an outdated revision.
    acknowledge(
      { expectedLocalRevision, remoteMutation: { mutationId } }: AgendaPendingPush,
      status: AgendaPushResult["status"],
      id = "t1",
    ) {
      // An outcome other than "applied" names no task and no revision.
      const [remoteItemId, remoteRevision] = status === "applied" ? [id, "pushed"] : [null, null];
      return repository.recordPushAcknowledgement({
        expectedLocalRevision,
        result: { mutationId, status, remoteItemId, remoteRevision, error: null },
      });
    },
    // The id is the same in each report, as when further pulls see one deletion again. Base and
    // local are both the current item, so nothing but the deletion differs.
    async reportDeletion() {
      const local = await item();
      const version = itemVersion(local);
      await repository.saveRemoteDeletion(
        remoteDeletionConflict("gone", local.id, version, version, { ...version, deleted: true }, updatedAt),
      );
    },
    async resolve(conflictId: string, kind: AgendaConflictResolution["kind"], patch?: object) {
      // The revision is read at the time of the choice, so these tests never fail for a stale one.
      const resolution = { kind, patch, expectedLocalRevision: (await item()).revision };
      return (await host.resolveAgendaConflict({ conflictId, resolution })).item;
    },
  };
}

test("a pull of several tasks is one commit, and pulling them again changes nothing", async () => {
  const { repository, pull, commits, snapshot, git } = openSync();
  // The second round brings the same content at the same revision. Six pulls in two changes must
  // leave one commit, so a change without writes makes none.
  for (let round = 0; round < 2; round++) {
    await repository.asOneChange(async () => {
      for (const itemId of ["t1", "t2", "t3"]) await pull({ itemId });
    });
  }
  expect((await snapshot()).backlog.map(({ syncState }) => syncState)).toEqual(["synced", "synced", "synced"]);
  // An empty status shows that no write was left outside the commit.
  expect([commits().length, git("status", "--porcelain")]).toEqual([1, ""]);
});

test("an edit whose push failed is merged with Feishu's change of another field, and sent again", async () => {
  const { pull, edit, acknowledge, nextPush, item, pushes } = openSync();
  await edit(await pull(), { dueAt: nine });
  await acknowledge(await nextPush(), "failed");
  // A failed push keeps the edit pending, which is what sends the following pull into the merge.
  expect([(await item()).syncState, (await pushes()).length]).toEqual(["error", 1]);

  // Against the base, Feishu changed the title alone and the item the deadline alone, so no field
  // collides.
  await pull({ title: "写月报", remoteRevision: "2" });
  const push = await nextPush();
  // Revision "2" shows that the pulled version has become the base of the next push.
  expect(push.remoteMutation).toMatchObject({
    kind: "update",
    title: "写月报",
    body: "",
    dueAt: nine,
    expectedRemoteRevision: "2",
  });
  await acknowledge(push, "applied");

  // The same instant in Feishu's spelling is no change of theirs.
  await edit(await item(), { dueAt: null });
  // The base has 09:00+08:00 and Feishu sends 01:00Z, one instant, so the deadline was changed
  // locally alone and null wins. Compared as text, the three values would all differ and open a
  // conflict.
  expect(await pull({ title: "写年报", dueAt: "2026-03-06T01:00:00.000Z", remoteRevision: "3" })).toMatchObject({
    syncState: "pending_push",
    dueAt: null,
  });
});

test("the outcome of a push from an older revision is ignored", async () => {
  const { pull, edit, acknowledge, nextPush, item } = openSync();
  const edited = await edit(await pull(), { title: "一" });
  const push = await nextPush();
  await edit(edited, { title: "二" });
  // An update has no listed create, so its outdated revision is enough to drop it; otherwise "二"
  // would count as sent.
  await acknowledge(push, "applied");
  expect(await item()).toMatchObject({ title: "二", syncState: "pending_push" });
});

test.for([
  ["keep_local", "我的", "pending_push"],
  ["accept_remote", "他们的", "synced"],
  ["merge", "合并的", "pending_push"],
] as const)("a field that both sides changed waits for the user: %s", async ([kind, title, syncState]) => {
  const { host, pull, edit, snapshot, resolve, pushes } = openSync();
  await edit(await pull(), { title: "我的" });
  // The title collides, while the deadline was changed by Feishu alone.
  await pull({ title: "他们的", dueAt: nine, remoteRevision: "2" });
  const conflictId = (await snapshot()).backlog[0]!.activeConflictId!;
  // One colliding field holds back the whole change, so the deadline is listed too.
  expect(await host.getAgendaConflict({ conflictId })).toMatchObject({ changedFields: ["title", "dueAt"] });

  // The task still exists, so creating it anew doesn't fit. The refusal must leave the conflict
  // open for the choice that follows.
  await expect(resolve(conflictId, "recreate_remote")).rejects.toThrow("agenda.invalidConflictResolution");
  // The patch goes along with all three kinds, yet its title may show up for "merge" alone.
  // Revision "2" is expected throughout, since a choice also settles what the item is compared
  // with next.
  expect(await resolve(conflictId, kind, { title: "合并的" })).toMatchObject({
    title,
    syncState,
    sourceRef: { remoteRevision: "2" },
  });
  expect((await pushes()).map(({ remoteMutation }) => remoteMutation.kind)).not.toContain("create");
  await expect(resolve(conflictId, kind, {})).rejects.toThrow("agenda.conflictNotFound");
});

test.for([
  ["keep_local", { source: "local", sourceRef: null, syncState: "local_only" }],
  ["accept_remote", { agendaStatus: "cancelled", canonicalStatus: "archived" }],
] as const)("a task that was deleted in Feishu: %s", async ([kind, expected]) => {
  const { pull, reportDeletion, resolve } = openSync();
  await pull();
  await reportDeletion();
  // Keeping the item cuts its link, so it goes on as a purely local one; accepting the deletion
  // archives it.
  expect(await resolve("gone", kind)).toMatchObject(expected);
});

test("a deleted task is created anew once, although the next pull reports the deletion again", async () => {
  const { pull, reportDeletion, resolve, nextPush, acknowledge, edit, item } = openSync();
  await pull();
  await reportDeletion();
  await resolve("gone", "recreate_remote");
  // Were this report not ignored, the item would be back in conflict and the create would not be
  // handed out.
  await reportDeletion();
  const push = await nextPush();
  expect(push.remoteMutation).toMatchObject({ kind: "create", remoteItemId: null });
  await acknowledge(push, "applied", "t2");
  await edit(await item(), { agendaStatus: "completed" });
  // The next push addresses "t2" instead of creating a third task, so the intent ended with the
  // acknowledgement.
  expect((await nextPush()).remoteMutation).toMatchObject({ kind: "complete", remoteItemId: "t2" });
});

// Edited between attempts, the listings hold "一" then "二", so the item is sent again although it
// equals the last attempt. Edited during the push, both listings hold "一" and the item "二", which
// alone puts it behind.
test.for([
  ["is never edited", false, false, "synced"],
  ["is edited between two attempts", true, false, "pending_push"],
  ["is edited during its push", false, true, "pending_push"],
] as const)("a new task that %s keeps its token and is linked", async ([, editsBetween, editsDuring, syncState]) => {
  const { host, nextPush, acknowledge, edit, item } = openSync();
  await host.createAgendaItem({ mutation: mutationOf("create", null, { title: "一" }), syncTarget });
  const uncertain = await nextPush();
  // A failure may be reported although the create reached Feishu, hence the same mutation id is
  // expected on the retry.
  await acknowledge(uncertain, "failed");
  if (editsBetween) await edit(await item(), { title: "二" });
  const retry = await nextPush();
  if (editsDuring) await edit(await item(), { title: "二" });
  await acknowledge(retry, "applied");

  expect(retry.remoteMutation.mutationId).toBe(uncertain.remoteMutation.mutationId);
  expect(await item()).toMatchObject({ source: "feishu_task", sourceRef: { itemId: "t1" }, syncState });
});

test("a start that Feishu moved past the local end doesn't stop the pull", async () => {
  const { pull, edit, acknowledge, nextPush } = openSync();
  await edit(await pull(), { scheduledStart: nine, scheduledEnd: nine });
  await acknowledge(await nextPush(), "applied");
  // The pulled version takes its end from the item, as Feishu holds none. That end, 6 March, lies
  // three days before the new start, so it is dropped.
  expect(await pull({ scheduledStart: "2026-03-09T01:00:00Z", remoteRevision: "2" })).toMatchObject({
    scheduledEnd: null,
  });
});

test("an item is archived only once its Feishu task is deleted", async () => {
  const { host, pull, item } = openSync();
  const request = { mutation: mutationOf("archive", await pull()), remoteDisposition: "delete_remote" } as const;
  // Deleting isn't possible in this setup yet, and the item must stay active rather than be
  // archived while its task lives on.
  await expect(host.archiveAgendaItem(request)).rejects.toThrow("not configured");
  expect((await item()).canonicalStatus).toBe("active");

  const deleteTask = vi.spyOn(host.agendaSourceCoordinator(), "deleteTask").mockResolvedValue({});
  const stale = { ...request, mutation: { ...request.mutation, expectedRevision: "old" } };
  // The outdated revision has to be refused before the task is deleted; the call count at the end
  // includes this attempt.
  await expect(host.archiveAgendaItem(stale)).rejects.toThrow("agenda.invalidRemoteDelete");
  // The repeat succeeds on the archived item without deleting the task a second time.
  for (let repeat = 0; repeat < 2; repeat++)
    expect((await host.archiveAgendaItem(request)).item.canonicalStatus).toBe("archived");
  expect(deleteTask.mock.calls).toEqual([
    [{ source: "feishu_task", accountId: "ou", remoteItemId: "t1", confirmed: true }],
  ]);
});
