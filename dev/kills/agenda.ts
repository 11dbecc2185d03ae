/*
 * Sends agenda writes one at a time through whichever host it is given, and compares the outcome
 * with what was acknowledged. The state lies in the closure of create, outside the host process,
 * so a kill leaves it intact. A write changes the known items only after its reply; until then the
 * request stays open and is the next one sent. Revisions are checked through the page, and files,
 * log entries and commits in the vault at the end.
 */
import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { AgendaOperationEntry } from "../../host/features/agenda/store/operation-log.ts";
import { AGENDA_TIMEZONE, type AgendaItem } from "../../shared/agenda/item.ts";
import type { AgendaMutation, AgendaMutationResult } from "../../shared/agenda/mutations.ts";
import type { KillableHost } from "./killable-host.ts";
import type { CreateScenario, Trial } from "./trial.ts";

const create: CreateScenario = (folder, reach) => {
  const items = new Map<string, AgendaItem>();
  let latest: AgendaItem | null = null;
  let acknowledged = 0;
  let loggedWrites = 0;
  /** The request that was sent and not acknowledged. It is sent again as it was. */
  let open: ((host: KillableHost) => Promise<AgendaMutationResult>) | null = null;

  /** Each item is created, renamed, and every other one completed into memory. */
  function nextRequest(): NonNullable<typeof open> {
    // With 7 acknowledged, 7 % 5 is 2, a create; 8 then renames that item and 9 completes it.
    const kind = (["create", "update", "create", "update", "complete"] as const)[acknowledged % 5]!;
    const item = kind === "create" ? null : latest;
    const mutation: AgendaMutation = {
      mutationId: `mutation-${acknowledged}`,
      kind,
      itemId: item?.id ?? null,
      expectedRevision: item?.revision ?? null,
      patch: { title: `number ${acknowledged}` },
      requestedAt: new Date().toISOString(),
    };
    // Counted when the request is built, so sending it again adds nothing. A completion is
    // expected to log two entries, which makes six for each round of five requests.
    loggedWrites += kind === "complete" ? 2 : 1;
    if (kind === "create") return ({ page }) => page.agendaCreateItem({ mutation });
    if (kind === "update") return ({ page }) => page.agendaUpdateItem({ mutation });
    return async ({ page }) => {
      const completion = await page.agendaCompleteItem({ mutation, memoryMode: "store" });
      assert.equal(completion.recovery?.status, "linked", completion.recovery?.error ?? "");
      return completion.mutation;
    };
  }

  async function write(host: KillableHost): Promise<void> {
    open ??= nextRequest();
    const reply = open(host);
    // Told after the request has left and before its reply is awaited, so a kill here meets a
    // write in flight. "sent 4" is the first completion.
    reach(`sent ${acknowledged}`);
    latest = (await reply).item;
    items.set(latest.id, latest);
    acknowledged += 1;
    open = null;
  }

  async function checkStart({ page }: KillableHost): Promise<void> {
    const snapshot = await page.agendaGetSnapshot({ anchorDate: "2026-03-05", timezone: AGENDA_TIMEZONE });
    assert.deepEqual(snapshot.quarantinedFiles, []);
    for (const { id, revision } of items.values()) {
      // The latest item is passed over while a request is open, since the host may have carried
      // out a change that was never acknowledged.
      if (!open || id !== latest?.id) assert.equal((await page.agendaGetItem({ itemId: id }))?.revision, revision);
    }
  }

  function checkVault(): void {
    const vault = join(folder, globSync("**/60_Agenda", { cwd: folder })[0]!, "..");
    const filesIn = (name: string) => globSync(join(vault, "60_Agenda", name, "*.md"));
    const entries = filesIn("Operations").map(
      (path): AgendaOperationEntry => JSON.parse(readFileSync(path, "utf8").split("\n").at(-2)!),
    );
    assert.equal(filesIn("Tasks").length, items.size, "An item was made twice.");
    assert.equal(entries.length, loggedWrites);
    assert(entries.every(({ itemId }) => items.has(itemId)));
    const uncommitted = execFileSync("git", ["status", "--porcelain", "-uall", "60_Agenda/*.md", "30_Memory/*.md"], {
      cwd: vault,
      encoding: "utf8",
    });
    assert.equal(uncommitted, "");
  }

  return {
    checkStart,
    reply: () => ({ text: "The agenda asks no model." }),
    async work(host) {
      while (true) await write(host);
    },
    async finish(host) {
      // The open request must go through first: loggedWrites already includes it, and with nothing
      // open checkStart compares every item.
      await write(host);
      await checkStart(host);
      checkVault();
    },
  };
};

/** Adds, edits and completes tasks: a request that is sent again after a kill makes one item, one log entry and its commit. */
export const keepingAnAgenda: Trial = { create, kills: 200, withinMs: 600, fixedMoments: [["sent 4"]] };
