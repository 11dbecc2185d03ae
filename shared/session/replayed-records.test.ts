/*
 * Pins down which records the guards for message blocks, executions, runtime steps, compactions
 * and memory receipts accept. Small base records are spread into table rows that add or spoil a
 * member. Blocks reach their guard inside the test, while the other records are judged as their
 * table is built, and the test compares only the answer.
 */
import { describe, expect, it } from "vitest";
import { isExecutionRecord } from "../agent/execution-record.ts";
import { isCompactionSnapshot } from "../context/compaction-snapshot.ts";
import { isStructuredMemoryReceipt } from "../context/memory-receipt.ts";
import { isMessageBlock } from "./message-block.ts";
import { isTaskRuntimeStep } from "./progress/runtime-step.ts";

/**
 * Has no exitCode, so it is itself the refused row; adding null makes the accepted one. Unknown
 * and missing are different things here.
 */
const shell = { kind: "shell", command: "ls", output: "", status: "completed" };
const file = { kind: "file", path: "/a", added: null, removed: null };
const gallery = { kind: "image_gallery", galleryId: "g" };
const picture = { id: "p", path: "/p.png", status: "completed" };
/**
 * An empty path is accepted while the picture is generating; the same item marked completed is
 * refused.
 */
const making = { ...picture, path: "", status: "generating" };

const execution = {
  executionId: "exec-1",
  commandId: "git-status",
  label: "Check repo status",
  command: "git status",
  status: "timeout",
  summary: "",
  stdout: "",
  stderr: "",
  exitCode: null,
  startedAt: "2026-01-01T00:00:00.000Z",
  finishedAt: "2026-01-01T00:01:00.000Z",
  artifacts: [{ path: "/a", kind: "created", added: 3, removed: null }],
};

/**
 * Carries no agentRole, which is accepted, although a null one is refused. For turnMessageId null
 * is fine.
 */
const step = { id: "s", title: "", detail: "", timestampLabel: "09:05", kind: "command", status: "done" };

const compaction = {
  requestId: "compaction-1",
  state: "requested",
  reason: "manual",
  attempts: 0,
  queuePaused: false,
  previousSurfaceRevision: 0,
  currentSurfaceRevision: 0,
  rawEventsDeleted: false,
  error: null,
};

/**
 * The fact's value of 2000 characters must not cost the receipt its acceptance. The guard also
 * takes a session id, so this one record passes for "s1" and fails for "s2".
 */
const receipt = {
  receiptId: "r",
  workspacePath: "/w",
  sessionId: "s1",
  operationId: "exec-1",
  kind: "artifact",
  status: "succeeded",
  title: "",
  summary: "",
  facts: [{ key: "command_id", value: "x".repeat(2000), confidence: "observed" }],
  artifactRefs: [{ path: "/a", kind: "created", requiredForFollowUp: true }],
  evidenceRefs: [],
  semanticCandidate: false,
  confirmedAt: null,
  createdAt: "2026-01-01T00:00:00.000Z",
};

describe("records read back from a session's log", () => {
  // The proposal [] and the block null are both "object" to typeof, so a guard that looked no
  // further would let them through.
  it.each([
    ["a shell block without an exit code", { ...shell, exitCode: null }, true],
    ["a shell block whose exit code is missing", shell, false],
    ["a code block without a language", { kind: "code", code: "" }, false],
    ["a file block without a label", file, true],
    ["a file block with a number as label", { ...file, label: 1 }, false],
    ["an empty gallery", { ...gallery, items: [] }, true],
    ["a gallery whose picture is still being made", { ...gallery, items: [making] }, true],
    [
      "a gallery whose finished picture has no file",
      { ...gallery, items: [{ ...making, status: "completed" }] },
      false,
    ],
    ["a gallery with an item of an unknown status", { ...gallery, items: [{ ...picture, status: "running" }] }, false],
    [
      "a runtime block with any status",
      { kind: "runtime", phase: "", next: "", status: "paused", blockingReason: null },
      true,
    ],
    ["a revision without its proposal", { kind: "prompt_corvanta_revision", proposal: [] }, false],
    ["a block of an unknown kind", { kind: "video", path: "/a" }, false],
    ["no block at all", null, false],
  ])("judges %s", (_, block, valid) => {
    // toBe wants the boolean itself; a merely truthy answer would fail.
    expect(isMessageBlock(block)).toBe(valid);
  });

  // The guards differ in their arguments, so each row holds a finished answer. They run while the
  // tests are being collected: a guard that throws here stops the whole file, not one row. The
  // attempts of 1.5 show that a number isn't enough, it must be whole.
  it.each([
    ["an execution that timed out", isExecutionRecord(execution), true],
    ["one whose end is no time", isExecutionRecord({ ...execution, finishedAt: "soon" }), false],
    ["a step without a turn", isTaskRuntimeStep({ ...step, turnMessageId: null }), true],
    ["a step whose role is null", isTaskRuntimeStep({ ...step, agentRole: null }), false],
    ["a compaction", isCompactionSnapshot(compaction), true],
    ["a state that only the host knows", isCompactionSnapshot({ ...compaction, state: "waiting" }), false],
    ["a compaction without a reason", isCompactionSnapshot({ ...compaction, reason: null }), false],
    ["half an attempt", isCompactionSnapshot({ ...compaction, attempts: 1.5 }), false],
    ["a long receipt", isStructuredMemoryReceipt(receipt, "s1"), true],
    ["the receipt of another session", isStructuredMemoryReceipt(receipt, "s2"), false],
  ])("judges %s", (_, answer, valid) => {
    expect(answer).toBe(valid);
  });
});
