// The host's actions as a prompt reaches them.
import { execFileSync, spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { join, relative } from "node:path";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { MAX_EXECUTION_RECORDS } from "../../shared/agent/execution-record.ts";
import { eventually } from "../../shared/eventually.fixture.ts";
import { buildGeneratedContentBatchWriteApproval } from "../agent/plans/write-approvals.ts";
import { calling, startScriptedHost } from "../agent/turn/scripted-host.fixture.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { readRuns } from "../sessions/state/logged-runs.ts";
import { createTestFolder } from "../test-folder.fixture.ts";
import { pdfOf, shellCommand } from "./commands.fixture.ts";
import { dependencyPythonRuntime } from "./dependencies/python-in-command.ts";
import { buildFilesystemActionSuggestion } from "./local/filesystem-suggestion.ts";

/**
 * Replaces only the lists that are given; the other file settings stay. The revision goes up by
 * one with each call, since a run compares it with the one it started from to notice a change.
 */
function setFileRules(host: CorvantaBackendHost, rules: { ask?: string[]; deny?: string[] }): void {
  const settings = host.securityCenterSettings.get();
  const files = { ...settings.files, ...rules };
  host.securityCenterSettings.hydrate({ ...settings, revision: settings.revision + 1, files });
}

/** Runs the step between a file action's claim and its first byte. */
function afterClaim(host: CorvantaBackendHost, step: () => unknown): void {
  // The host's own claim runs first and its result is handed on unchanged, so the claim is already
  // made when the step runs. A step that throws ends the action there, with the claim left behind.
  const claim = host.claimSideEffect;
  host.claimSideEffect = async (...request) => {
    const earlier = await claim(...request);
    await step();
    return earlier;
  };
}

// The same denied command is called twice, and each call must get a failed row of its own.
test("a command that looks around shows its output, and one that a rule denies names the rule", async () => {
  const thread = await startScriptedHost({ files: { "contract.md": "" } });
  const { host } = thread;
  const settings = host.securityCenterSettings.get();
  const commands = { ...settings.commands, deny: ["make"] };
  host.securityCenterSettings.hydrate({ ...settings, revision: settings.revision + 1, commands });
  const make = calling("run_command", { command: "make all" });
  await thread.ask("Look around, then build", calling("run_command", { command: "ls" }), make, make);

  const { taskTimeline = [], messages } = thread.session();
  const rows = taskTimeline.filter(({ kind }) => kind === "tool_event");
  expect(rows.map(({ status, toolRef }) => [toolRef?.target, status])).toEqual([
    ["ls", "completed"],
    ["make all", "failed"],
    ["make all", "failed"],
  ]);
  // The folder holds one file, so its name is all that ls prints, apart from the line break that
  // trim removes.
  expect(rows[0]?.text?.trim()).toBe("contract.md");
  expect(rows[1]?.detail).toContain("“make”");
  // The name is the rule that matched, "make", while the reason is the whole command, "make all".
  expect(messages.at(-1)?.blocks).toContainEqual({
    kind: "failure",
    code: "command_denied",
    name: "make",
    reason: "make all",
  });
});

describe("file actions", () => {
  const writing = (content: string) => calling("write_file", { path: "out/a.txt", content });

  // The third write equals the first in path and content. If it were taken for a repeat of the
  // first and skipped, the file would still hold B.
  test("going back to an earlier content in the same turn writes it", async () => {
    const { ask, decide, approval, workspace } = await startScriptedHost();
    await ask("Create the file out/a.txt", writing("A"), writing("B"), writing("A"), { text: "Done." });
    // Each write may stop the turn for an approval of its own, so this goes on until none is
    // pending. The file then ends with a line break that the content lacked.
    while (approval()) await decide("approve");
    expect(readFileSync(join(workspace, "out/a.txt"), "utf8")).toBe("A\n");
  });

  test("all that a long turn did can be read after a restart", async () => {
    const thread = await startScriptedHost();
    // Two more writes than MAX_EXECUTION_RECORDS, so a list cut to that length would miss two of
    // the files.
    const names = Array.from({ length: MAX_EXECUTION_RECORDS + 2 }, (_, index) => `out/${index}.txt`);
    await thread.ask("Create the files", ...names.map((path) => calling("write_file", { path, content: path })));
    while (thread.approval()) await thread.decide("approve");
    await thread.restart();
    const { host, sessionId, workspace } = thread;
    // Only the ids of the user's messages are kept; for any other role the empty array adds
    // nothing.
    const turnMessageIds = thread.session().messages.flatMap(({ role, id }) => (role === "user" ? id : []));
    const made = readRuns(host, { sessionId, turnMessageIds }).flatMap(({ artifacts }) => artifacts);
    // Runs come newest first, so the reversed list has the order in which the files were written.
    expect(made.map(({ path }) => relative(workspace, path)).reverse()).toEqual(names);
    // For the same reason the last entry is the first file, out/0.txt, the one that a shortened
    // list would lose.
    expect(made.at(-1)?.diff).toContain("+out/0.txt");
    expect(readRuns(host, { sessionId, turnMessageIds: ["another"] })).toEqual([]);
  });

  // The user's text still contains "two", so the replacement would be possible. The edit has to
  // fail because the content is no longer what was approved, not because old_string is missing.
  test("an edit doesn't undo what the user changed while it waited", async () => {
    const { ask, decide, workspace, session } = await startScriptedHost({ files: { "a.txt": "one two" } });
    const edit = calling("edit_file", { path: "a.txt", old_string: "two", new_string: "three" });
    await ask("Edit the file a.txt", edit, { text: "Done." });
    writeFileSync(join(workspace, "a.txt"), "mine two");
    await decide("approve");
    expect(readFileSync(join(workspace, "a.txt"), "utf8")).toBe("mine two");
    expect(session().executionHistory[0]?.status).toBe("failed");
  });

  test.each(["a rule", "a link"])(
    "%s that appears after the last decision stops the write",
    { tags: "posix" },
    async (change) => {
      // The file in it makes the folder out exist from the start, so that it can be renamed below.
      const { host, ask, decide, workspace, session } = await startScriptedHost({ files: { "out/keep": "" } });
      const elsewhere = createTestFolder();
      await ask("Create the file out/a.txt", writing("A"), { text: "Done." });
      // Set only after the prompt, while the write waits for its approval; the change then comes
      // after the approval and the claim, but before anything is written.
      afterClaim(host, () => {
        if (change === "a rule") return setFileRules(host, { deny: [`${workspace}/out/`] });
        // The path out/a.txt stays the same, but now leads into a folder outside the workspace.
        // Only a new look at the canonical path can tell.
        renameSync(join(workspace, "out"), join(workspace, "moved"));
        symlinkSync(elsewhere, join(workspace, "out"));
      });
      await decide("approve");
      // This follows the link, so in the second case it also shows that nothing was written into
      // the other folder.
      expect(existsSync(join(workspace, "out/a.txt"))).toBe(false);
      expect(session().executionHistory[0]?.stderr).toBe(
        "File authority or canonical targets changed before native access.",
      );
    },
  );

  test("a write that the system refuses is explained by the user's own file", async () => {
    const { host, ask, decide, workspace, session } = await startScriptedHost();
    // The messages below are compared in English, so the language is set here.
    host.preferences = { ...host.preferences, language: "en-US" };
    await ask("Create the file out/a.txt", writing("A"), { text: "Done." });
    // A file now has the name of the folder that the write needs, so the folder can't be made. The
    // message must name out, which is in the way, and not a.txt.
    writeFileSync(join(workspace, "out"), "a file");
    await decide("approve");
    const [record] = session().executionHistory;
    expect(record?.summary).toMatch(/^Write file failed: “[^”]+out” exists already\.$/);
    expect(record?.stderr).toMatch(/^“[^”]+out” exists already\.$/);
  });

  test("a file that another program removes right after the write doesn't fail the turn", async () => {
    const { host, ask, decide, workspace, session, statuses } = await startScriptedHost();
    await ask("Create the file out/a.txt", writing("A"), { text: "Done." });
    const { permissionOwner } = host;
    // Wraps the host's method to remove the folder whenever it is called. With force, a call that
    // finds no folder does no harm.
    host.permissionOwner = (...request) => {
      rmSync(join(workspace, "out"), { recursive: true, force: true });
      return permissionOwner(...request);
    };
    await decide("approve");
    expect([session().executionHistory[0]?.status, statuses()]).toEqual(["completed", ["completed"]]);
  });

  test("a host that died after its claim reports recovery and doesn't write again", async () => {
    const thread = await startScriptedHost();
    const destinationPath = join(thread.workspace, "a.txt");
    const write = buildFilesystemActionSuggestion({
      kind: "write_file",
      destinationPath,
      content: "A",
      encoding: "utf8",
    });
    // Both runs use the same suggestion and the same message id, so the second counts as the same
    // action. The host is looked up at each call, which after the restart gives the new one.
    const run = () => thread.host.executeSuggestedCommandInternal(thread.session(), write, { turnMessageId: "turn" });
    await thread.ask("Hello", { text: "Hello." });
    // The throw comes after the claim and before the first byte, which leaves the same trace as a
    // host killed at that point.
    afterClaim(thread.host, () => expect.fail("killed"));
    await expect(run()).rejects.toThrow("killed");
    await thread.restart();

    // The claim outlived the restart without a result. The host can't know how far the write came,
    // so it reports this instead of trying again.
    expect((await run()).executionHistory[0]?.summary).toContain("Recovery required for filesystem action");
    expect(existsSync(destinationPath)).toBe(false);
  });

  test("a project's batch stops at the next file when the rules change", async () => {
    const { host, session, sessionId, workspace } = await startScriptedHost();
    const files = ["a.txt", "b.txt"].map((filename) => {
      return { destinationDirectory: workspace, filename, content: "x", contentKind: "text" };
    });
    const batch = buildGeneratedContentBatchWriteApproval(sessionId, null, files, false).suggestion;
    // Holds just some of the fields of an intent, hence the cast.
    const pendingIntent = { id: "intent", kind: "save_generated_files", files, commandSuggestion: batch } as never;
    host.sessions.set(sessionId, { ...session(), pendingIntent });
    const { revision } = host.securityCenterSettings;
    // The revision seems to rise by one as soon as a.txt exists: if it was 3, it reads 3 before
    // the first file and 4 after it. So the change falls exactly between the two files.
    vi.spyOn(host.securityCenterSettings, "revision", "get").mockImplementation(
      () => revision + Number(existsSync(join(workspace, "a.txt"))),
    );
    const { executionHistory } = await host.executeSuggestedCommandInternal(session(), batch, {
      projectFileBatch: true,
    });
    expect(executionHistory[0]?.summary).toContain("after 1/2 actions succeeded");
    expect(existsSync(join(workspace, "b.txt"))).toBe(false);
  });
});

describe("a read that the host does without a model", () => {
  test("asks for a guarded file, and shows it once allowed", async () => {
    const { host, ask, decide, approval, session, workspace } = await startScriptedHost({
      files: { "a.md": "Secret" },
    });
    setFileRules(host, { ask: [join(workspace, "a.md")] });
    await ask("read @a.md");
    // The empty history shows that nothing was read before the user decided.
    expect([approval()?.title, session().executionHistory]).toEqual(["Approve document access", []]);
    await decide("approve");
    expect(session().messages.at(-1)?.content).toBe("```text\nSecret\n```");
  });

  test("is refused for a denied file", async () => {
    const { host, ask, session, workspace } = await startScriptedHost({ files: { "a.md": "Secret" } });
    setFileRules(host, { deny: [join(workspace, "a.md")] });
    await ask("read @a.md");
    // The refusal is recorded as a run, but its output is empty, so nothing of the file gets into
    // the session.
    expect(session().executionHistory[0]).toMatchObject({
      summary: "File access denied by Security Center.",
      stdout: "",
    });
  });

  test("fetches the page that the prompt names", async () => {
    const page = `<title>Tides</title><article><p>${"High water comes twice a day. ".repeat(20)}</p></article>`;
    const server = createServer((_, response) => response.setHeader("content-type", "text/html").end(page));
    // With port 0 the system picks a free one, which the prompt below takes from the server's
    // address.
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
    onTestFinished(() => void server.close());
    const { ask, session, requests } = await startScriptedHost();
    await ask(`fetch http://127.0.0.1:${(server.address() as { port: number }).port}/tides`);
    // The empty list of requests shows that no model was asked.
    expect([session().executionHistory[0]?.stdout, requests()]).toEqual([expect.stringContaining("High water"), []]);
  });
});

test("a paper's repositories are cloned after one approval", async () => {
  const { ask, decide, approval, answer, workspace } = await startScriptedHost({
    files: { "paper.pdf": pdfOf("Tides at Night", "Code: https://github.com/lab/tides.") },
  });
  // Git is told to find the service's addresses in a local folder.
  const remote = createTestFolder();
  mkdirSync(join(remote, "lab"));
  execFileSync("git", ["init", "--quiet", join(remote, "lab/tides")]);
  vi.stubEnv("GIT_CONFIG_PARAMETERS", `'url.file://${remote}/.insteadOf=https://github.com/'`);
  onTestFinished(() => void vi.unstubAllEnvs());

  await ask("把这篇论文的开源仓库下载到本地 @paper.pdf");
  // The repositories are already listed while the approval waits, so the user sees what would be
  // cloned.
  expect([approval()?.title, answer()]).toEqual(["下载论文资源", expect.stringContaining("1. lab/tides")]);
  await decide("approve");
  expect(readFileSync(join(workspace, "paper-resources/resources.md"), "utf8")).toContain("Status: cloned\n");
  expect(answer()).toContain("论文资源处理完成。");
});

test("a generated script that fails gets one repair and no second", async () => {
  const { host, gateway, ask, decide, approval, requests, workspace, session } = await startScriptedHost();
  await ask("write a python hello world script to @hello.py");
  await decide("approve");
  // The first approval wrote the script, and the next one runs it. Broken in between, it fails in
  // that run.
  writeFileSync(join(workspace, "hello.py"), "raise ValueError('broken')");
  // The reply has to be ready before the next approval, because the failing run asks the model for
  // a repair at once.
  gateway.scriptReplies(calling("write_file", { path: "hello.py", content: "print('mended')" }));
  await decide("approve");
  expect(JSON.stringify(requests().at(-1)?.turns)).toContain("ValueError: broken");
  expect(session().pendingIntent?.title).toBe("Repair generated Python script");

  // Taken now, while the failed run is still the newest record; the repair puts its own in front.
  const failure = session().executionHistory[0]!;
  // One approval is for writing the mended script, the other for running it.
  await decide("approve");
  await decide("approve");
  expect([session().executionHistory[0]?.stdout, approval()]).toEqual(["mended\n", null]);
  // Even when asked directly with the first failure, the host offers no further repair. The single
  // request below is the one that carried the error.
  expect(await host.stageGeneratedPyRunRepairIfNeeded(session(), failure, "turn")).toBeNull();
  expect(requests()).toHaveLength(1);
});

test("stopping the thread ends a command with all that it started", async () => {
  const { host, ask, approval, sessionId, workspace } = await startScriptedHost();
  // The shell starts sleep in the background, notes its process id and waits. Ending only the
  // shell would leave sleep running.
  const command = "sleep 60 & echo $! > pid; wait";
  await ask("Run it", calling("run_command", { operation: "command", command, description: "Wait" }));
  // Not awaited, since it may not settle before the command ends, and the test has to stop the
  // command while it runs.
  void host.resolveApproval({ sessionId, approvalId: approval()!.id, decision: "approve" });
  const pidFile = join(workspace, "pid");
  // The line break shows that the id is written in full.
  await eventually(() => expect(readFileSync(pidFile, "utf8")).toMatch(/\d\n/));

  await host.pauseSession(sessionId);
  // Prints nothing once the process is gone, and Z when it has ended but its parent hasn't
  // collected it yet. Both count as ended.
  const state = () => spawnSync("ps", ["-o", "stat=", "-p", readFileSync(pidFile, "utf8").trim()]).stdout.toString();
  // Four seconds are far less than the sixty of sleep, so it can't have ended by itself.
  await vi.waitFor(() => expect(state()).toMatch(/^(Z|$)/), 4_000);
  const lastAction = () => host.sessions.get(sessionId)?.toolActionResults?.[0];
  await eventually(() => expect(lastAction()).toMatchObject({ actionKind: "shell", status: "cancelled", error: null }));
});

test("a package that was installed for the system's Python is found by every later run", async () => {
  const { host, sessionId } = await startScriptedHost({ files: { "run.sh": "python3 -m installed_here" } });
  // Python stands inside a loop and reads its program from a here-document, so the command doesn't
  // begin with it. The other command hides it in a script file.
  const importing = shellCommand("# Try it\nfor n in 1; do python3 <<'END'\nimport installed_here\nEND\ndone");
  // The system is given as darwin wherever the test runs, which makes the choice of the folder the
  // same everywhere.
  const { packagesPath } = dependencyPythonRuntime(importing, "darwin", host.pythonPackagesRoot)!;
  mkdirSync(packagesPath!, { recursive: true });
  // The module prints when it is loaded, so both the import and the run with -m give "found".
  writeFileSync(join(packagesPath!, "installed_here.py"), "print('found')");
  for (const command of [importing, shellCommand("sh run.sh")]) {
    expect((await host.executeProviderInfoToolCommand(command, sessionId, 20_000, true)).stdout).toBe("found\n");
  }
});
