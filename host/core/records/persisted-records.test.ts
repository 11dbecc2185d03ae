/*
 * Checks which stored records are taken up again and which are refused: runtimes, media draft
 * owners, compaction states, side effects, subagent graphs, memory receipts and acceptances. Each
 * group starts from a valid record and changes a detail of it, so that a case shows one rule.
 * Where a record belongs to a session, s1 is the expected one and s2 stands for a foreign one.
 */
import { describe, expect, it } from "vitest";
import { isDurableCompactionState } from "../../context/compaction/compaction-state.ts";
import { isSubagentGraphSnapshot } from "../../sessions/subagents/stored-graph.ts";
import { isVelmoraMediaDraftOwners } from "./media-draft-owners.ts";
import {
  isDurableSideEffectLedgerEntry,
  isPersistedMemoryReceipt,
  isRuntimeSnapshot,
  sanitizeInferenceAcceptance,
} from "./persisted-records.ts";

const at = "2026-01-01T00:00:00.000Z";
/**
 * Serves twice: as the base of the runtime below and as the execution inside the stored
 * acceptance.
 */
const execution = {
  sessionId: "s1",
  operationId: null,
  state: "paused",
  turnMessageId: null,
  providerId: null,
  model: null,
  contextSurfaceRevision: 0,
  queueRevision: 0,
  activeSlot: false,
  pendingApprovalId: null,
  updatedAt: at,
};
/**
 * The members for the paused operation and submission are left out, which the rule allows.
 */
const runtime = {
  ...execution,
  workspacePath: "",
  runtimeSummary: {},
  runtimeSteps: [],
  pendingApproval: null,
  toolGroupId: null,
  workspaceContext: null,
  executionOutline: null,
  taskChain: null,
  pauseReason: "user_pause",
};
const approval = { sessionId: "s1", id: "a1", kind: "commit", title: "", detail: "", permissionLabel: "" };
/**
 * Removes the key altogether. The runtime above has null there and passes, so null is a valid
 * answer but a missing member isn't.
 */
const { turnMessageId: _turn, ...runtimeWithoutTurn } = runtime;

describe("records of the workbench state", () => {
  // The foreign approval sits in a runtime that is itself of s1, which shows that the session is
  // compared inside the pending approval as well.
  it.each([
    ["a runtime", runtime, true],
    ["a runtime that lacks its turn", runtimeWithoutTurn, false],
    ["a runtime that waits for the user", { ...runtime, pendingApproval: approval }, true],
    ["another session's approval", { ...runtime, pendingApproval: { ...approval, sessionId: "s2" } }, false],
    ["an unknown reason to pause", { ...runtime, pauseReason: "tired" }, false],
    ["another session's runtime", { ...runtime, sessionId: "s2" }, false],
  ])("judges %s", (_, value, valid) => {
    // No platform is given, and none matters here: the approval offers no options, so no path is
    // compared.
    expect(isRuntimeSnapshot(value, "s1")).toBe(valid);
  });

  const owner = "0".repeat(64);
  // The index makes the keys differ, from t0 onwards; equal keys would merge and the amount would
  // be wrong.
  const drafts = (amount: number) =>
    Object.fromEntries(Array.from({ length: amount }, (_, index) => [`["s","image","t${index}"]`, owner]));
  // A key must be exactly what JSON.stringify writes, hence no blanks after the commas. A target
  // id has one leading letter or digit and up to 127 further characters, so 128 pass and 129
  // don't.
  it.each([
    ["the most drafts", drafts(10_000), true],
    ["one draft more", drafts(10_001), false],
    ["a key with blanks", { '["s", "image", "t"]': owner }, false],
    ["a session id that begins with a hyphen", { '["-s","image","t"]': owner }, false],
    ["the longest target id", { [`["s","video","${"t".repeat(128)}"]`]: owner }, true],
    ["a longer target id", { [`["s","video","${"t".repeat(129)}"]`]: owner }, false],
    ["a key that is no JSON", { draft: owner }, false],
    ["an owner in capitals", { '["s","image","t"]': "A".repeat(64) }, false],
  ])("judges %s", (_, value, valid) => {
    expect(isVelmoraMediaDraftOwners(value)).toBe(valid);
  });

  const surface = { revision: 0, sessionId: "s1", updatedAt: at };
  // The changes are spread last and replace whole members: a case that gives a surface gives all
  // of it.
  const compaction = (changes: object) => ({
    requestSequence: 1,
    snapshot: {
      surface,
      requestId: "compaction-1",
      state: "waiting",
      reason: null,
      attempts: 0,
      queuePaused: false,
      previousSurfaceRevision: 0,
      currentSurfaceRevision: 0,
      rawEventsDeleted: false,
      error: null,
      ...changes,
    },
  });
  // A surface may leave its session out, but one that it names must be the expected one. A reason
  // may be null but not empty.
  it.each([
    ["a compaction that waits", compaction({}), true],
    ["a surface that names no session", compaction({ surface: { revision: 0, updatedAt: at } }), true],
    ["another session's surface", compaction({ surface: { ...surface, sessionId: "s2" } }), false],
    ["an empty reason", compaction({ reason: "" }), false],
  ])("judges %s", (_, value, valid) => {
    expect(isDurableCompactionState(value, "s1")).toBe(valid);
  });

  // The null record is an explicit statement that there is no outcome; the last case shows that
  // undefined doesn't count as one.
  const claimed = { actionId: "side-effect-1", fingerprint: "f", status: "claimed", record: null };
  // Holds just the members that the check looks at: four texts and the list of artifacts.
  const outcome = { executionId: "e", commandId: "c", label: "", command: "", artifacts: [] };
  it.each([
    ["a claimed side effect", claimed, true],
    ["a completed one", { ...claimed, status: "completed", record: outcome }, true],
    ["an outcome without artifacts", { ...claimed, record: { ...outcome, artifacts: undefined } }, false],
    ["an unknown status", { ...claimed, status: "running" }, false],
    ["one that lacks its outcome", { ...claimed, record: undefined }, false],
  ])("judges %s", (_, value, valid) => {
    expect(isDurableSideEffectLedgerEntry(value)).toBe(valid);
  });

  it("judges the frame of a subagent graph", () => {
    const graph = { schemaVersion: 1, mains: [{ identity: { kind: "main_agent" } }], nodes: [], receipts: [] };
    expect(isSubagentGraphSnapshot(graph)).toBe(true);
    // The same entry that passes among the mains is refused among the nodes.
    expect(isSubagentGraphSnapshot({ ...graph, nodes: graph.mains })).toBe(false);
  });

  const fact = { key: "k", value: "v", confidence: "observed" };
  const receipt = (facts: object[]) => ({
    receiptId: "r",
    workspacePath: "/w",
    sessionId: "s1",
    operationId: "e",
    kind: "skill",
    status: "partial",
    title: "",
    summary: "",
    facts,
    artifactRefs: [],
    evidenceRefs: [],
    semanticCandidate: false,
    confirmedAt: null,
    createdAt: at,
  });
  it("bounds the receipts that the state keeps", () => {
    // Exactly 100 facts still pass, and the repeated fact shows that only their number counts, not
    // whether they differ.
    expect(isPersistedMemoryReceipt(receipt(Array(100).fill(fact)))).toBe(true);
    expect(isPersistedMemoryReceipt(receipt(Array(101).fill(fact)))).toBe(false);
    // One character above the limit of 1024 for a value.
    expect(isPersistedMemoryReceipt(receipt([{ ...fact, value: "v".repeat(1025) }]))).toBe(false);
  });

  const queue = { sessionId: "s1", revision: 1, items: [], activeSubmissionId: null, queuedCount: 0, notice: null };
  // With no submission there is no third owner to compare, so only the queue and the execution
  // must name the session.
  const acceptance = { status: "queued", reason: "session_busy", submission: null, queue, execution, acceptedAt: at };
  it("cleans a stored acceptance but keeps the whole execution", () => {
    // Two members are unknown to the rule. The note at the top level is dropped, while
    // workspacePath survives because the execution is taken from the stored value and not from the
    // parsed copy.
    const stored = { ...acceptance, note: "old", execution: { ...execution, workspacePath: "/w" } };
    expect(sanitizeInferenceAcceptance(stored, "s1")).toEqual({ ...acceptance, execution: stored.execution });
  });
  // The foreign queue is refused by the comparison of owners, the other two by the schema.
  it.each([
    ["with a broken submission", { ...acceptance, submission: {} }],
    ["with another session's queue", { ...acceptance, queue: { ...queue, sessionId: "s2" } }],
    ["for a reason that is none", { ...acceptance, reason: "bored" }],
  ])("drops an acceptance %s", (_, stored) => {
    // A refusal is a null and not an error, so the caller must handle the missing answer.
    expect(sanitizeInferenceAcceptance(stored, "s1")).toBeNull();
  });
});
