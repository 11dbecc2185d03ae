// Measures a large agenda against the floor of looking at each of its files once.
import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { ITEM_FOLDERS } from "../../host/features/agenda/items/item-id.ts";
import { serializeAgendaMarkdown } from "../../host/features/agenda/items/write-item.ts";
import { createItem } from "../../host/features/agenda/store/local-mutations.ts";
import { AGENDA_TIMEZONE, type AgendaItem } from "../../shared/agenda/item.ts";
import { DAY_MS, isoInZone, localDate } from "../../shared/zoned-time.ts";
import { watched } from "./measure.ts";

/**
 * Must be at least 1000, as writeItems makes the first thousand open and returns them.
 */
const itemCount = 5000;
const remoteTasks = 1000;

export async function benchAgenda(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  const host = new CorvantaBackendHost(folder, undefined, {
    backgroundAutomationEnabled: false,
    skillLibraryRoot: join(folder, "skills"),
  });
  try {
    const tasks = join(host.knowledgeBaseVaultDir, ITEM_FOLDERS.task);
    const open = writeItems(tasks);
    // writeItems puts the files on disk without the host, so they are committed here by path, with
    // the ".md" cut off each name.
    await host.knowledgeBase.commitArticles(
      readdirSync(tasks).map((name) => `${ITEM_FOLDERS.task}/${name.slice(0, -3)}`),
      "fill",
    );
    const snapshot = () =>
      host.getAgendaSnapshot({ anchorDate: localDate(Date.now(), AGENDA_TIMEZONE), timezone: AGENDA_TIMEZONE });
    // Git's output is a Buffer that ends in a newline. Number reads it as text and ignores the
    // newline.
    const commits = () =>
      Number(execFileSync("git", ["rev-list", "--count", "HEAD"], { cwd: host.knowledgeBaseVaultDir }));
    // Has to come before all other snapshots, and runs once, because only one can be the first.
    const lines = [await watched(`the first snapshot, which reads ${itemCount} items,`, 1, snapshot)];
    lines.push(await watched("a snapshot", 21, snapshot));
    lines.push(
      await watched("its floor, a look at each file,", 21, async () =>
        readdirSync(tasks).map((name) => statSync(join(tasks, name))),
      ),
    );
    // Each call takes another item off the end of the list, number 999 first, so no task is
    // completed twice and the revision sent is the one that was written.
    lines.push(await watched("completing a task, with its commit,", 9, () => complete(host, open.pop()!)));
    // Counted after the completions, so the difference below holds only the commits of the pull.
    const before = commits();
    const pull = await watched(`taking in ${remoteTasks} remote tasks`, 1, () => pullTasks(host));
    return [...lines, `${pull}; ${commits() - before} commits`];
  } finally {
    // The host is disposed of before the folder it works in is removed. The removal tries again
    // when a file is still busy.
    host.dispose();
    rmSync(folder, { recursive: true, maxRetries: 5 });
  }
}

/** Five tasks a day, of which the last thousand are open. Returns those. */
export function writeItems(tasks: string): AgendaItem[] {
  mkdirSync(tasks, { recursive: true });
  const items = Array.from({ length: itemCount }, (_, number) => {
    // Number 0 starts 100 days from now, number 500 now and number 999 about 100 days ago. Number
    // 4999 is about 900 days back, so the open items lie on both sides of today.
    const start = isoInZone(Date.now() + (100 - number / 5) * DAY_MS, AGENDA_TIMEZONE);
    // Every tenth item has no start, which leaves 100 of the open ones unscheduled.
    const patch = {
      title: `第 ${number} 件事`,
      scheduledStart: number % 10 ? start : null,
      agendaStatus: number < 1000 ? "open" : "completed",
    } as const;
    return createItem(randomUUID(), patch, AGENDA_TIMEZONE, { updatedAt: start, revision: randomUUID() });
  });
  for (const item of items) writeFileSync(join(tasks, `${item.id}.md`), serializeAgendaMarkdown(item));
  // These are the open ones, as the status above depends on the same limit of 1000.
  return items.slice(0, 1000);
}

/**
 * The item's own id can serve as the id of the mutation because the bench completes each item at
 * most once.
 */
function complete(host: CorvantaBackendHost, { id, revision, updatedAt }: AgendaItem): Promise<unknown> {
  const mutation = {
    mutationId: id,
    kind: "complete",
    itemId: id,
    expectedRevision: revision,
    patch: null,
    requestedAt: updatedAt,
  } as const;
  return host.completeAgendaItem({ mutation, memoryMode: "none" });
}

/**
 * The tasks differ only in title and itemId, and all of them go through one call of asOneChange.
 * The caller's count of commits shows what that comes to.
 */
function pullTasks({ agendaSyncRepository: repository }: CorvantaBackendHost): Promise<void> {
  const updatedAt = new Date().toISOString();
  const task = {
    kind: "upsert",
    accountId: "ou",
    containerId: "my-tasks",
    remoteRevision: "1",
    baseHash: null,
    updatedAt,
  } as const;
  return repository.asOneChange(async () => {
    for (let number = 0; number < remoteTasks; number++) {
      const content = { title: `远端 ${number}`, body: "", scheduledStart: null, dueAt: null, completed: false };
      await repository.applyRemoteTask({ ...task, ...content, itemId: `task-${number}` });
    }
  });
}
