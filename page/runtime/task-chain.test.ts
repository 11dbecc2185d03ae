/*
 * Checks what a task chain means for the turns of its session. The table runs one chain through
 * its states and asks the predicates about a turn that it holds and one that it doesn't. The
 * merging cases then decide between a held chain and a given one, and the last test covers when
 * the composer counts as busy.
 */
import { describe, expect, it } from "vitest";
import type { TaskChain } from "../../shared/session/progress/task-chain.ts";
import { taskChain } from "./session-records.fixture.ts";
import {
  chainAllowsRuntimeSettlement,
  chainKeepsOperationAlive,
  chainKeepsTurnActive,
  isSessionComposerBusy,
  mergeTaskChainForSession,
  resolveChainLiveTailAnchor,
  resolveComposerStopMode,
} from "./task-chain.ts";

/**
 * Version 2 and the id's final 9 leave room on both sides, so that the merging cases can offer
 * older and newer chains.
 */
const chain = (changes: Partial<TaskChain> = {}) =>
  taskChain({
    chainId: "chain-session-1-9",
    rootTurnMessageId: "root",
    turnMessageIds: ["root", "second"],
    version: 2,
    ...changes,
  });

// While the chain is live, the anchor of "second" moves to "root"; otherwise a turn anchors at
// itself. "awaiting_approval" is live and keeps its turns, yet doesn't turn the button into a
// stop, which needs "active".
it.each([
  // state, keeps its operation, keeps "second", anchor of "second", anchor of "other", stops work
  ["active", true, true, "root", "other", true],
  ["awaiting_approval", true, true, "root", "other", false],
  ["failed", false, false, "second", "other", false],
  ["completed", false, false, "second", "other", false],
  [null, false, false, "second", "other", false],
] as const)("speaks for its turns when %s", (state, alive, keeps, anchor, otherAnchor, stops) => {
  // A null state stands for a session without a chain, and null itself is passed on.
  const held = state && chain({ state });
  expect(chainKeepsOperationAlive(held)).toBe(alive);
  expect(chainAllowsRuntimeSettlement(held)).toBe(!alive);
  expect([chainKeepsTurnActive(held, "second"), chainKeepsTurnActive(held, "other")]).toEqual([keeps, false]);
  expect(resolveChainLiveTailAnchor(held, "second")).toBe(anchor);
  expect(resolveChainLiveTailAnchor(held, "other")).toBe(otherAnchor);
  expect(resolveComposerStopMode(false, held)).toBe(stops);
});

describe("merging", () => {
  // Undefined keeps the held chain, while null clears it. An equal version replaces it, so a
  // change of phase gets through. Between chains the number decides before the version: 10 beats 9
  // with version 1, and 8 loses with version 7.
  it.each<[string, TaskChain | null | undefined, "held" | "given"]>([
    ["nothing", undefined, "held"],
    ["no chain", null, "given"],
    ["the same version", chain({ phase: "build-approval" }), "given"],
    ["an older version", chain({ version: 1 }), "held"],
    ["the next chain", chain({ chainId: "chain-session-1-10", version: 1 }), "given"],
    ["an earlier chain", chain({ chainId: "chain-session-1-8", version: 7 }), "held"],
  ])("takes or leaves %s", (_, given, expected) => {
    const held = chain();
    // Made anew for each case, since merging writes into the record that it is given.
    const chains = { "session-1": held };
    expect(mergeTaskChainForSession(chains, "session-1", given)).toBe(expected === "held" ? held : given);
  });
});

it("is busy with the viewed session's prompts and with work of that session or of none", () => {
  // The work belongs to "b" while "a" is viewed, so a case must change the operation's session for
  // running work to count.
  const idle = {
    viewedSessionId: "a",
    operationSessionId: "b",
    pendingSubmissions: 0,
    submitting: false,
    runningCommandId: null,
    resolvingApproval: false,
  };
  // Pending prompts are already those of the viewed session and count whatever session the
  // operation has.
  expect(isSessionComposerBusy({ ...idle, pendingSubmissions: 1 })).toBe(true);
  expect(isSessionComposerBusy({ ...idle, runningCommandId: "1" })).toBe(false);
  expect(isSessionComposerBusy({ ...idle, runningCommandId: "1", operationSessionId: "a" })).toBe(true);
  // Work without a session can't be told apart from the viewed one's, so it makes the composer
  // busy.
  expect(isSessionComposerBusy({ ...idle, submitting: true, operationSessionId: null })).toBe(true);
});
