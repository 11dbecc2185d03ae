/*
 * Runs TaskChainManager against a snapshot file in a test folder. A further manager opened on the
 * same file plays the part of a restart, so what it returns shows what was really stored. The
 * fixed clock keeps timestamps equal between runs.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { SNAPSHOT_MAX_BYTES } from "./chain-snapshot.ts";
import { TaskChainManager } from "./task-chain-manager.ts";

function storedChains() {
  const snapshotFile = join(createTestFolder(), "task-chains.json");
  const open = () => new TaskChainManager({ snapshotFile, now: () => "now" });
  return { snapshotFile, open, chains: open(), read: () => readFileSync(snapshotFile, "utf8") };
}

test("progress never falls and is not written by itself; an ended chain no longer changes", () => {
  const { chains, read } = storedChains();
  chains.startChain("a", "deck", "turn-1", "outline", { percent: 20 });
  const written = read();
  chains.setProgress("a", 60);
  expect(read()).toBe(written);
  // The root turn is already listed, so the list stays the same, yet the version still rises: 1 at
  // the start, 2 for progress, 3 here and 4 for the phase.
  chains.appendTurn("a", "turn-1");
  expect(chains.setPhase("a", "style", { percent: 30 })).toMatchObject({
    progress: { percent: 60 },
    turnMessageIds: ["turn-1"],
    version: 4,
  });

  expect(chains.endChain("a", "completed", "delivered")?.progress.percent).toBe(100);
  expect(chains.setAwaitingApproval("a", true)).toBeNull();
  expect(chains.lastEventName("a")).toBe("chain_ended");
  expect(chains.listLiveSessions()).toEqual([]);
});

test("a restart fails the chains that were live and leaves the others", () => {
  const { chains, open } = storedChains();
  chains.startChain("live", "deck", "turn-1", "outline", { state: "awaiting_approval" });
  // These 298 turns bring the version to 299, and the restart makes it 300. They also exceed the
  // 200 turns a stored chain may have, so this chain survives only because the writer trims it.
  for (let turn = 2; turn < 300; turn += 1) chains.appendTurn("live", `turn-${turn}`);
  // The schema allows at most 100 percent, so this entry alone is left out of the file.
  chains.startChain("refused", "deck", "turn-1", "outline", { percent: 101 });
  chains.startChain("ended", "deck", "turn-1", "outline");
  const ended = chains.endChain("ended", "failed", "write-failed");

  const restarted = open();
  expect(restarted.getChain("live")).toMatchObject({ state: "failed", phase: "interrupted-by-restart", version: 300 });
  expect(restarted.getChain("ended")).toEqual(ended);
  expect(restarted.getChain("refused")).toBeNull();
  // The first restart has already stored the failure, so another one must not raise the version
  // again.
  expect(open().getChain("live")?.version).toBe(300);
  expect(restarted.startChain("live", "deck", "turn-9", "outline").chainId).toBe("chain-live-2");
});

test.each([
  ["an invalid entry", '"version": 1', '"version": 0'],
  ["a repeated session", '"sessionId": "b"', '"sessionId": "a"'],
  ["another schema", '"schemaVersion": 1', '"schemaVersion": 2'],
])("a snapshot with %s restores nothing", (_, good, bad) => {
  const { chains, open, read, snapshotFile } = storedChains();
  for (const sessionId of ["a", "b", "c"]) chains.startChain(sessionId, "deck", "turn-1", "outline");
  // Only the first match is replaced, so the entry of c stays valid; its absence shows that one
  // bad entry voids the whole file.
  writeFileSync(snapshotFile, read().replace(good, bad));
  expect(open().getChain("c")).toBeNull();
});

test("a full snapshot loses its oldest chains, and a legacy file is taken over at once", () => {
  const { chains, read, snapshotFile: legacySnapshotFile } = storedChains();
  for (let session = 0; session < 8; session += 1) {
    const { turnMessageIds } = chains.startChain(`s${session}`, "deck", "root", "outline");
    // The returned chain is the stored object, so this fills it without a write. At about 200 KB a
    // session, eight come to some 1.6 MB, above the limit of 1 MiB.
    turnMessageIds.push(...Array.from({ length: 199 }, (_, turn) => `${turn}`.padEnd(1000, "x")));
    chains.endChain(`s${session}`, "completed", "delivered");
  }
  expect(read().length).toBeLessThanOrEqual(SNAPSHOT_MAX_BYTES);

  const snapshotFile = join(createTestFolder(), "task-chains.json");
  // Constructing the manager must be enough to write the new file, because the next one isn't told
  // of the legacy file.
  new TaskChainManager({ snapshotFile, legacySnapshotFile });
  const moved = new TaskChainManager({ snapshotFile });
  expect([moved.getChain("s0"), moved.getChain("s7")?.state]).toEqual([null, "completed"]);
});
