/*
 * Builds agenda records, and a real host on a temporary folder, for tests of the agenda.
 * openAgenda sends the mutations from mutationOf through the host's own operations, and also hands
 * out the emitted events and the git history of the vault, so a test can compare all three.
 * Cleanup is registered with onTestFinished, so setNow and openAgenda have to be called while a
 * test runs.
 */
import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { onTestFinished, vi } from "vitest";
import type { AgendaEvent } from "../../../shared/agenda/events.ts";
import type { AgendaItem } from "../../../shared/agenda/item.ts";
import type { AgendaMutation, AgendaMutationKind, AgendaPatch } from "../../../shared/agenda/mutations.ts";
import type { HostOptions } from "../../host-options.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { agendaArticleId } from "./items/item-id.ts";
import { createItem } from "./store/local-mutations.ts";

const someTime = "2026-03-01T00:00:00.000Z";

/**
 * The changes are laid over the finished item, so the revision stays `r1` unless they name
 * another.
 */
export function sampleItem(changes: Partial<AgendaItem> = {}): AgendaItem {
  return {
    ...createItem("one", { title: "写周报" }, "Asia/Shanghai", { updatedAt: someTime, revision: "r1" }),
    ...changes,
  };
}

/**
 * Id and revision come from the item as passed, so an outdated item gives an outdated
 * expectedRevision. Each call makes a new mutationId and so never counts as a retry of an earlier
 * one.
 */
export function mutationOf(
  kind: AgendaMutationKind,
  item: AgendaItem | null,
  patch: AgendaPatch | null = null,
): AgendaMutation {
  return {
    mutationId: randomUUID(),
    kind,
    itemId: item?.id ?? null,
    expectedRevision: item?.revision ?? null,
    patch,
    requestedAt: someTime,
  };
}

/** Stops the calendar at this time; timers go on. */
export function setNow(time: string): void {
  vi.setSystemTime(time);
  onTestFinished(() => void vi.useRealTimers());
}

/** A real host; a second one on the same folder is the next start. */
export function openAgenda(folder = createTestFolder(), options?: HostOptions) {
  const host = createTestHost(folder, options);
  // Filled from here on; what the host emitted during its creation isn't in it.
  const events: AgendaEvent[] = [];
  host.agendaEvents.on((event) => events.push(event));
  onTestFinished(() => host.agendaStore.dispose());
  const git = (...args: string[]) =>
    execFileSync("git", args, { cwd: host.knowledgeBaseVaultDir, encoding: "utf8" }).trim();
  return {
    host,
    folder,
    events,
    git,
    // Newest first, as git lists them.
    commits: () => git("log", "--format=%h", "--abbrev=7").split("\n"),
    pathOf: (item: AgendaItem) => host.knowledgeBase.pathForArticle(agendaArticleId(item)),
    add: async (patch: AgendaPatch) =>
      (await host.createAgendaItem({ mutation: mutationOf("create", null, patch) })).item,
    edit: async (item: AgendaItem, patch: AgendaPatch) =>
      (await host.updateAgendaItem({ mutation: mutationOf("update", item, patch) })).item,
    snapshot: (anchorDate = "2026-03-05") => host.getAgendaSnapshot({ anchorDate, timezone: "Asia/Shanghai" }),
    /** Makes the disk fail once, at the first file whose article id matches. */
    failWriteOf(pattern: RegExp, skipping = 0, failure = new Error("ENOSPC")) {
      const write = host.knowledgeBase.writeUncommitted.bind(host.knowledgeBase);
      // Counts matching writes only. With skipping at 1, the first match finds 1 and is written,
      // the second finds 0 and fails, and later ones find a negative number and are written again.
      let left = skipping;
      host.knowledgeBase.writeUncommitted = (articleId, ...rest) =>
        pattern.test(articleId) && left-- === 0 ? Promise.reject(failure) : write(articleId, ...rest);
    },
  };
}
