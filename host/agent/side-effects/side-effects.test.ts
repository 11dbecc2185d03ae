/*
 * Runs file actions from plan to settled outcome against a real temporary folder, with a small
 * writer in place of the real executor. The ledger tests repeat, interrupt and fail the same write
 * to see when it runs again. The others cover how plans are derived and identified, how they wait
 * for their paths and refuse stale edits, and how an equal earlier write is found. Plans contain
 * absolute paths in the folder, so identities hold only within one test.
 */
import { hash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { FileHandlingPlan } from "../../actions/generated-content.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { InferenceScheduler } from "../../sessions/scheduler/inference-scheduler.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { completedEquivalentBatchWriteRecord, completedEquivalentSingleWriteRecord } from "./equivalent-writes.ts";
import { filesystemActionPlansForExecution } from "./execution-plans.ts";
import type { FilesystemActionPlan } from "./filesystem-action-plan.ts";
import { durableSideEffectIdentity } from "./identity.ts";
import { claimSideEffect, settleSideEffect } from "./ledger.ts";
import { executeFilesystemSideEffectPlan, type FilesystemActionExecutor } from "./run-filesystem-plans.ts";

let folder: string;
// A new folder for each test lets a missing file prove that nothing was written.
beforeEach(() => {
  folder = createTestFolder();
});

/**
 * The batch argument carries no plan, so the plans must come from the files given to plansFor.
 */
const suggestion = {
  id: "write",
  label: "Write file",
  command: "Write",
  executable: "__quenvara_host__",
  args: ["filesystem-action-batch"],
  reason: "",
  permissionLevel: "approval_required" as const,
};

const file = (filename: string, content: string): GeneratedFile => ({
  destinationDirectory: folder,
  filename,
  content,
  contentKind: "text",
});
const contentOf = (filename: string) => readFileSync(join(folder, filename), "utf8");
/**
 * Stands in for a decoder that accepts no binary file. Text files never reach it.
 */
const refuseBinary = (): never => {
  throw new Error("Unsupported binary generated file");
};
const plansFor = (plan: FileHandlingPlan | null) => filesystemActionPlansForExecution(plan, suggestion, refuseBinary);

/** Carries out writes and nothing else. */
const writer: FilesystemActionExecutor = {
  // Both entry points end in the batch one, so a single plan and several behave alike here.
  executeFilesystemAction: (plan, options) => writer.executeFilesystemActions([plan], options),
  async executeFilesystemActions(plans, options) {
    // Asked before the first write, so a refusal leaves the disk untouched.
    await options.beforeAccess?.();
    for (const plan of plans) {
      if (plan.kind === "write_file") writeFileSync(plan.destinationPath, plan.content, plan.encoding);
    }
    const artifacts = plans.map(({ destinationPath: path }) => ({
      path,
      kind: "created" as const,
      added: 1,
      removed: 0,
    }));
    // With no finish time given, the record gets the current time when it is built.
    return { status: "succeeded", summary: "Written.", artifacts, finishedAt: null, error: null } as ToolActionResult;
  },
};

/**
 * A failing executor doesn't reject here: the failure comes back as a record with status "failed".
 * The last argument overrides or adds members such as a scheduler or access checks.
 */
const run = (plans: FilesystemActionPlan[] | null, more: object = {}) =>
  executeFilesystemSideEffectPlan(writer, {
    plans,
    suggestion,
    executionId: "run",
    startedAt: "2026-01-01T00:00:00.000Z",
    turnMessageId: "turn",
    approvalId: null,
    workspacePath: folder,
    ...more,
  });

describe("the ledger", () => {
  let host: CorvantaBackendHost;
  beforeEach(() => {
    host = createTestHost();
  });

  /** What the command executor does: claim, run, settle. */
  async function write(content: string, turn = "turn:1") {
    const plans = plansFor({ type: "write_file", ...file("a.txt", content) })!;
    const identity = durableSideEffectIdentity("session", turn, plans);
    // No approval time is passed, so a failed outcome in the ledger would stand, while a completed
    // write stands only as long as the file still matches.
    const replayed = await claimSideEffect(host, identity, suggestion, plans);
    if (replayed) return { replayed: true, record: replayed };
    const record = (await run(plans))!;
    await settleSideEffect(host, identity, record);
    return { replayed: false, record };
  }

  test("keeps no lines of the files, since it outlives their thread", async () => {
    const { record } = await write("one");
    const plans = plansFor({ type: "write_file", ...file("a.txt", "one") })!;
    // The writer reports no diff, so one is added by hand to have something that settling must
    // drop.
    const artifacts = record.artifacts.map((artifact) => ({ ...artifact, diff: "+secret" }));
    await settleSideEffect(host, durableSideEffectIdentity("session", "turn:1", plans), { ...record, artifacts });
    expect(JSON.stringify([...host.sideEffectActionLedger])).not.toContain("secret");
  });

  test("answers a repeated write of the turn with its outcome, and runs it in another turn", async () => {
    const first = await write("one");
    // The replayed record comes from the ledger and equals the first one, since that had no diff
    // or result summary to lose.
    expect(await write("one")).toEqual({ replayed: true, record: first.record });
    // The turn is part of the action's id, so the write runs again although the file already holds
    // the same text.
    expect((await write("one", "turn:2")).replayed).toBe(false);
  });

  test("writes again what was replaced meanwhile", async () => {
    await write("one");
    await write("two");
    // The ledger still has "one" as completed, but the file now holds "two", so the outcome no
    // longer stands and a new claim is made.
    expect((await write("one")).replayed).toBe(false);
    expect(contentOf("a.txt")).toBe("one\n");
  });

  // The complete case ends in a line break because the text "one" is written as "one\n"; without
  // it, the contents would differ.
  test.each([
    ["all written", "one\n", "completed", "Recovered completed filesystem action"],
    ["something else", "half", "recovery_required", "Recovery required for filesystem action"],
  ])("settles a run that was cut short by what it left: %s", async (_, left, status, summary) => {
    const plans = plansFor({ type: "write_file", ...file("a.txt", "one") })!;
    const identity = durableSideEffectIdentity("session", "turn:1", plans);
    // Claiming without settling leaves the entry as a host would that stopped in the middle of the
    // run.
    expect(await claimSideEffect(host, identity, suggestion, plans)).toBeNull();
    writeFileSync(join(folder, "a.txt"), left);

    const { replayed, record } = await write("one");
    expect(replayed).toBe(true);
    expect(record.summary).toContain(`${summary} ${identity.actionId}`);
    expect(host.sideEffectActionLedger.get(identity.actionId)?.status).toBe(status);
    // In both cases the file stays as it was left: the open claim is settled by comparison, never
    // by writing.
    expect(contentOf("a.txt")).toBe(left);
  });

  test("repeats a failed action only under an approval that is newer than the failure", async () => {
    const { record } = await write("one");
    const plans = plansFor({ type: "write_file", ...file("a.txt", "one") })!;
    const identity = durableSideEffectIdentity("session", "turn:1", plans);
    // The fixed finish time lies between the two approval times tried below. The file does hold
    // the text, but that counts only for completed writes.
    const failure = { ...record, status: "failed" as const, finishedAt: "2026-01-02T00:00:00.000Z" };
    await settleSideEffect(host, identity, failure);
    // Approved on the 1st, failed on the 2nd: the failure stands. An approval of the 3rd is newer,
    // so null is returned and the action may run.
    expect(await claimSideEffect(host, identity, suggestion, plans, "2026-01-01T00:00:00.000Z")).toEqual(failure);
    expect(await claimSideEffect(host, identity, suggestion, plans, "2026-01-03T00:00:00.000Z")).toBeNull();
  });

  test("holds no claim for a run that could not be recorded", async () => {
    // Only the first save fails, so the later attempt can be recorded.
    vi.spyOn(host.workbenchStateWriter, "writeAsync").mockRejectedValueOnce(new Error("disk full"));
    const plans = plansFor({ type: "write_file", ...file("a.txt", "one") })!;
    const identity = durableSideEffectIdentity("session", "turn:1", plans);
    await expect(claimSideEffect(host, identity, suggestion, plans)).rejects.toThrow("disk full");
    // Had the claim stayed in the ledger, this attempt would be answered with a recovery record
    // instead of running.
    expect((await write("one")).replayed).toBe(false);
  });
});

test("the identity follows the order of the plans, not that of their members", () => {
  const [one, two] = plansFor({ type: "write_files", files: [file("a", "1"), file("b", "2")] }) as [
    FilesystemActionPlan,
    FilesystemActionPlan,
  ];
  // Same members and values, inserted in the opposite order, which plain JSON text would show as a
  // difference.
  const reversed = Object.fromEntries(Object.entries(one).reverse()) as FilesystemActionPlan;
  const identity = durableSideEffectIdentity("session", "turn:1", [one, two]);
  expect(durableSideEffectIdentity("session", "turn:1", [reversed, two])).toEqual(identity);
  // Plans run one after another, so another order is another action.
  expect(durableSideEffectIdentity("session", "turn:1", [two, one]).fingerprint).not.toBe(identity.fingerprint);
});

describe("the plans of an approved action", () => {
  test("come from the suggestion when no files are to be written", () => {
    const plan = { kind: "move_file", sourcePath: "/a", destinationPath: "/b" };
    const move = { ...suggestion, args: ["filesystem-action", JSON.stringify(plan)] };
    expect(filesystemActionPlansForExecution(null, move, refuseBinary)).toEqual([plan]);
    // The same arguments under another executable are an ordinary command, which has no file
    // plans.
    expect(filesystemActionPlansForExecution(null, { ...suggestion, executable: "zsh" }, refuseBinary)).toBeNull();
    // A number as the source path fails the schema. The action must then throw, since null would
    // make it look like an ordinary command.
    const broken = { ...suggestion, args: ["filesystem-action", JSON.stringify({ ...plan, sourcePath: 1 })] };
    expect(() => filesystemActionPlansForExecution(null, broken, refuseBinary)).toThrow(
      "Approved filesystem action payload is missing or invalid.",
    );
  });

  test("wait until nobody else is at their paths", async () => {
    const scheduler = new InferenceScheduler({});
    const { promise: work, resolve: finish } = Promise.withResolvers<void>();
    const busy = { workspacePath: folder, ownedPaths: ["a.txt"], access: "write" as const };
    // Holds the path until finish is called.
    const other = scheduler.withResourceLease(busy, () => work);
    const outcome = run(plansFor({ type: "write_file", ...file("a.txt", "one") }), { scheduler });
    // Gives the run time to write too early, if it didn't wait; reading the absent file must then
    // still throw.
    await new Promise((resolve) => setTimeout(resolve, 10));
    expect(() => contentOf("a.txt")).toThrow();
    finish();
    await other;
    expect(await outcome).toMatchObject({ status: "completed", stdout: `created: ${join(folder, "a.txt")}` });
  });

  test("fail as a record when the right to the files has ended", async () => {
    // The error is thrown inside the executor and must come back as the summary of a failed
    // record, not as a rejection.
    const beforeAccess = () => {
      throw new Error("grant revoked");
    };
    const record = await run(plansFor({ type: "write_file", ...file("a.txt", "one") }), {
      accessChecks: { beforeAccess },
    });
    expect(record).toMatchObject({ status: "failed", summary: "Filesystem action failed: grant revoked", exitCode: 1 });
  });

  test("write no edit over a file that was changed since", async () => {
    writeFileSync(join(folder, "a.txt"), "old");
    const edit = { ...file("a.txt", "new"), editedFrom: hash("sha256", "old") };
    // The untouched file comes first in the batch, so it would be written before the edit is
    // reached if the edits weren't checked up front.
    const plans = plansFor({ type: "write_files", files: [file("b.txt", "other"), edit] });
    writeFileSync(join(folder, "a.txt"), "the person's own");
    expect((await run(plans))?.status).toBe("failed");
    expect(contentOf("a.txt")).toBe("the person's own");
    // No part of the batch was written, since the hashes are compared before the executor is
    // called.
    expect(() => contentOf("b.txt")).toThrow();

    // With the old content back, the hash matches again and the very same plans go through.
    writeFileSync(join(folder, "a.txt"), "old");
    expect((await run(plans))?.status).toBe("completed");
    // The edited text is written exactly as given, whereas a new file with "one" gets a line break
    // at its end.
    expect(contentOf("a.txt")).toBe("new");
  });
});

test("an equal write of the turn is found as long as its files hold what it wrote", async () => {
  const files = [file("a.txt", "one"), file("b.txt", "two")];
  const [one] = files as [GeneratedFile];
  // A record built from a result names no turn, so it is added here for the search to match.
  const record = { ...(await run(plansFor({ type: "write_files", files })))!, turnMessageId: "turn" };
  const find = (searched: GeneratedFile[], turn = "turn") =>
    completedEquivalentBatchWriteRecord([record], turn, searched, refuseBinary);

  expect(find(files.toReversed())).toBe(record);
  expect(find(files, "other turn")).toBeNull();
  // Two entries, as many as the record has artifacts, but both name one file, so the sets differ.
  expect(find([one, one])).toBeNull();
  // The decoder refuses the binary file, and that error becomes null instead of reaching the
  // caller.
  expect(find([...files, { ...one, encoding: "base64" }])).toBeNull();
  // The run wrote b.txt as well, so it doesn't count as a write of a.txt alone.
  expect(completedEquivalentSingleWriteRecord([record], "turn", one, refuseBinary)).toBeNull();
  // One changed file is enough to make the whole earlier write unusable.
  writeFileSync(join(folder, "b.txt"), "changed");
  expect(find(files)).toBeNull();
});
