/*
 * Drives real commands through `runCommandChild` on a test host and checks the record, the files
 * they leave and what the host was told. `prepare` does what comes before a run: it opens a
 * session, takes the permission decision and binds the command, and only `start` launches it. The
 * gap between the two lets a test change rules or watch the host first. The filter for progress
 * lines is also tested alone, with hand-cut chunks.
 */
import { chmodSync, existsSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { pdfOf, shellCommand } from "../commands.fixture.ts";
import { buildLocalActionCommand } from "../local/local-action-command.ts";
import { bindCommand } from "../platform/bind-command.ts";
import type { CommandRun } from "./command-run.ts";
import { createStdoutFilter } from "./output-lines.ts";
import { runCommandChild } from "./run-command-child.ts";

/** A run as the executor hands it over once the command is let through. */
async function prepare(unboundSuggestion: CommandSuggestion, workspace = createTestFolder(), host = createTestHost()) {
  const session = addTestSession(host, "thread", workspace);
  // The decision is taken on the suggestion before binding, so the recheck at the start has to
  // accept a command that binding may have changed since.
  const decision = host.commandPermission(session, unboundSuggestion);
  const run: CommandRun = {
    ...(await bindCommand(host, unboundSuggestion, "thread")),
    sessionId: "thread",
    executionId: "exec-1",
    startedAt: new Date().toISOString(),
    turnMessageId: null,
    unboundSuggestion,
    capturedIntent: null,
    documentGuard: null,
    runtimePhase: null,
    retainedArtifacts: [],
    permission: decision && { decision, grantRevision: host.permissionAccess.revision, ticketConsumed: true },
  };
  // The run gets its thread from the context as well as from `sessionId`. The cast suits most
  // tests; a run stopped by a new "ask" rule really yields a session response.
  const start = () => executionContext.run("thread", () => runCommandChild(host, run)) as Promise<ExecutionRecord>;
  return { host, run, workspace, start };
}

test("runs in the workspace with the suggestion's environment, and keeps a long output in a file", async () => {
  // The numbers from `seq` alone come to about 169 kB, and 15000 lies in their middle, where only
  // the retained file is checked for it. Exit code 4 makes the run "failed" though all its output
  // arrived.
  const { run, workspace, start, host } = await prepare(
    shellCommand("pwd; echo $GREETING; seq 30000; exit 4", { environment: { GREETING: "你好" } }),
  );
  const record = await start();
  expect(record).toMatchObject({ status: "failed", exitCode: 4, summary: "Run finished with exit code 4." });
  expect(record.stdout.startsWith(`${workspace}\n你好\n1\n`)).toBe(true);
  expect(readFileSync(run.retainedArtifacts[0]!.path, "utf8")).toContain("\n15000\n");
  expect(host.activeCommandChildBySession.size).toBe(0);
});

// With `EDITOR` set to "false" the amend would fail if git asked it. `GIT_EDITOR`, which the
// launch sets to "true", takes precedence and exits with 0 at once, so the message stays "kept".
test("git opens no editor, which nobody could close", async () => {
  const commit = "git -c user.name=a -c user.email=a@example.org commit -q --allow-empty";
  const command = `git init -q; ${commit} -m kept; ${commit} --amend; git log --format=%s`;
  const { start } = await prepare(shellCommand(command, { environment: { EDITOR: "false" } }));
  expect(await start()).toMatchObject({ status: "completed", stdout: "kept\n", stderr: "" });
});

test("endless output neither stalls the host nor outlives its thread", async () => {
  const { host, start } = await prepare(shellCommand("yes"));
  const ended = start();
  // Processor time, so that a pause of the whole machine doesn't count as the host's.
  const workedMs = () => process.cpuUsage().user / 1_000;
  let [ticks, longestGap, last] = [0, 0, workedMs()];
  const ticker = setInterval(() => {
    [ticks, longestGap, last] = [ticks + 1, Math.max(longestGap, workedMs() - last), workedMs()];
  }, 10);
  // More than 200 ticks at 10 ms each give the output about two seconds in which to crowd out the
  // event loop.
  await eventually(() => expect(ticks).toBeGreaterThan(200));
  clearInterval(ticker);
  // Deleting the session is what ends `yes`. A killed program has no exit code, hence null and
  // "failed" rather than "timeout".
  host.deleteSession({ sessionId: "thread" });

  const record = await ended;
  expect(record).toMatchObject({ status: "failed", exitCode: null });
  expect(record.stdout).toContain("Output limit reached");
  expect(longestGap).toBeLessThan(1_000);
});

// The two rules end differently: "deny" surfaces as an error, which becomes a failed record, while
// "ask" comes back as a response with a pending approval. In the summary the second "Run" is the
// command's label.
test.each([
  ["deny", { status: "failed", summary: "Failed to run Run: Command permission changed before execution." }],
  ["ask", { pendingApproval: expect.objectContaining({ commandId: "command-1" }) }],
])("a new %s rule between the decision and the start keeps the command from running", async (list, outcome) => {
  const { host, workspace, start } = await prepare(shellCommand("touch made"));
  const { revision, commands, files, network } = host.securityCenterSettings.get();
  // The rules change after `prepare` has stored its decision and before `start`, so only the
  // recheck just before the launch can notice them.
  host.securityCenterSettings.hydrate({
    ...host.securityCenterSettings.get(),
    revision: revision + 1,
    commands: { ...commands, [list]: ["touch"] },
    files,
    network,
  });
  expect(await start()).toMatchObject(outcome);
  expect(existsSync(join(workspace, "made"))).toBe(false);
});

test("an approved shell command runs with the managed Python without being asked for again", {
  tags: "posix",
}, async () => {
  const runtime = folderWith({ python3: "#!/bin/sh\necho managed $CORVANTA_PYTHON_SCOPE\n" });
  const executablePath = join(runtime, "python3");
  chmodSync(executablePath, 0o755);
  const host = createTestHost(createTestFolder(), { managedPython: { executablePath } });
  const { start } = await prepare(shellCommand("python3 app.py"), createTestFolder(), host);
  expect(await start()).toMatchObject({ status: "completed", stdout: "managed private\n" });
});

test("progress lines are taken out of the output, also across chunks and at its end", () => {
  const seen: unknown[] = [];
  const filter = createStdoutFilter((payload) => seen.push(payload));
  const chunks = ["a\r\n@corvanta-pro", 'gress {"total":2}\n@corvanta-progress no\n', "@corvanta-progress {}"];
  expect(chunks.map(filter.appendStdoutChunk).join("") + filter.flushStdoutBuffer()).toBe("a\n@corvanta-progress no\n");
  expect(seen).toEqual([{ total: 2 }]);
});

/**
 * Each file is an edge case: "JavaScript" must not match a search for "java", the name "=bob"
 * would read as a formula in a spreadsheet, and a PDF without text counts as a reading error.
 */
const resumes = {
  "ann.pdf": pdfOf("Name: Ann Lee", "ann@example.org", "Lakeside University", "Java, Docker"),
  "more/=bob.pdf": pdfOf("Hilltop College", "JavaScript"),
  "scan.pdf": pdfOf(),
};

test("a PDF scan shows its progress and writes the matching resumes", async () => {
  const folder = folderWith(resumes);
  const outputPath = join(folder, "out/java.csv");
  const intent = { type: "scan-pdf-directory", sourcePath: folder, searchQuery: "java", outputPath } as const;
  const { host, start } = await prepare(buildLocalActionCommand(intent), folder);
  const steps = vi.spyOn(host, "pushToolActionStep");
  const { stdout } = await start();

  expect(stdout).toMatch(/^Scanned PDF files: 3\nMatched candidates: 1\n- Ann Lee \| {2}\| ann@example.org/);
  // The fourth argument of `pushToolActionStep` is the detail text, so this is the last progress
  // that the user was shown.
  expect(steps.mock.lastCall?.[3]).toBe("扫描完成：共 3 份 PDF，命中 1 人，读取异常 1 份。");
  expect(readFileSync(outputPath, "utf8")).toContain("Ann Lee,,ann@example.org,1,");
  expect(JSON.parse(readFileSync(join(folder, "out/java-evidence.json"), "utf8")).errors).toHaveLength(1);
});

// With a table, Hilltop at 3 is listed and Lakeside at 300 is left out. Without one, both rows are
// written with an empty rank and stderr says so. The leading quote in '=bob keeps a spreadsheet
// from evaluating the name.
test.each([
  ["Hilltop College,3\nLakeside University,300", ["3,Hilltop College,'=bob"], ""],
  [null, [",Lakeside University,Ann Lee", ",Hilltop College,'=bob"], "unranked"],
])("a school ranking follows the folder's table %j and guesses no rank", async (table, rows, warning) => {
  const folder = folderWith({ ...resumes, ...(table && { "school-rankings.csv": table }) });
  const outputPath = join(folder, "ranked.csv");
  const { start } = await prepare(
    buildLocalActionCommand({ type: "resume-school-ranking", sourcePath: folder, outputPath }),
  );
  expect(await start()).toMatchObject({ status: "completed", stderr: expect.stringContaining(warning) });
  // Rows end in CRLF and the first is the header. Only the first three columns are compared: rank,
  // school and name.
  const written = readFileSync(outputPath, "utf8").trim().split("\r\n").slice(1);
  expect(written.map((row) => row.split(",", 3).join())).toEqual(rows);
  // The raw file keeps Lakeside even where the ranked one leaves it out.
  expect(readFileSync(join(folder, "ranked-raw.csv"), "utf8")).toContain("Lakeside University");
});

test("a scan doesn't write its report through a link that came with the resumes", { tags: "posix" }, async () => {
  const [folder, elsewhere] = [folderWith(resumes), folderWith({ profile: "mine" })];
  // The link has the very name that the scan derives for its evidence file from java.csv, so a
  // plain write would go through it and replace "mine".
  symlinkSync(join(elsewhere, "profile"), join(folder, "java-evidence.json"));
  const outputPath = join(folder, "java.csv");
  const intent = { type: "scan-pdf-directory", sourcePath: folder, searchQuery: "java", outputPath } as const;
  const { start } = await prepare(buildLocalActionCommand(intent));
  expect(await start()).toMatchObject({ status: "failed", stderr: expect.stringContaining("A link is in the place") });
  expect(readFileSync(join(elsewhere, "profile"), "utf8")).toBe("mine");
});
