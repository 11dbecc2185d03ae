/*
 * Checks how interpreters are found, how commands are bound to the managed Python, and how its
 * first download behaves for a session. Most lookups get a fake resolver that answers from fixed
 * text, so no Windows program or installed Python is needed. The download tests go through
 * bindCommand with a test host whose resolver fails once or never settles, and read the outcome
 * from the binding and the session's runtime steps.
 */
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { shellCommand } from "../commands.fixture.ts";
import { buildLocalActionCommand } from "../local/local-action-command.ts";
import { bindCommand } from "./bind-command.ts";
import { resolveNodeExecutable } from "./find-node.ts";
import { resolvePythonExecutable, resolvePythonRuntimeScope } from "./find-python.ts";
import { type ManagedPythonOptions, ManagedPythonRuntime } from "./managed-python.ts";
import { buildShellInvocation } from "./platform-runtime.ts";

describe("finding interpreters", () => {
  test("node must be absolute and recent", async () => {
    // Starts the very node that runs the tests, with the real version script.
    expect(await resolveNodeExecutable("darwin", process.execPath)).toBe(process.execPath);
    // A relative name is turned down before anything is started.
    expect(await resolveNodeExecutable("darwin", "node")).toBeNull();
    // The lines end in CRLF as on Windows: the split leaves a "\r" that trimming removes. Version
    // 18 fails the pattern for 20 and above, so the search goes on to the second path.
    const answers: Record<string, string> = {
      "where.exe": "C:\\old\\node.exe\r\nC:\\new\\node.exe",
      "C:\\old\\node.exe": "corvanta-node-cli:18",
      "C:\\new\\node.exe": "corvanta-node-cli:22",
    };
    expect(await resolveNodeExecutable("win32", null, async (program) => answers[program] ?? null)).toBe(
      "C:\\new\\node.exe",
    );
    // The platform is checked inside an async function, so the error arrives as a rejection.
    await expect(resolveNodeExecutable("linux")).rejects.toThrow("Unsupported desktop platform: linux");
  });

  test("only a Python name reaches the shell, and an answer can't leave the packages folder", () => {
    // The resolver fails the test if it is called at all; the odd name comes back unchanged
    // without a lookup.
    expect(resolvePythonExecutable("darwin", "python3; rm x", () => expect.fail("asked"))).toBe("python3; rm x");
    // With nothing requested, "python3" is tried first, and only the first line of the answer
    // counts.
    expect(resolvePythonExecutable("darwin", null, () => "/opt/python3\nnoise")).toBe("/opt/python3");
    // "../" collapses into one dash, which is then stripped from the start, leaving "cpython-312";
    // "AMD64" is lowered and mapped to "x86_64".
    const answer = () => JSON.stringify({ cacheTag: "../cpython-312", machine: "AMD64" });
    expect(resolvePythonRuntimeScope("python", "darwin", answer)).toBe("darwin-x86_64-cpython-312");
  });
});

describe("binding to the managed Python", () => {
  // The test relies on neither file existing, so each binding carries an error while the command
  // is still rewritten.
  const runtime = new ManagedPythonRuntime({ executablePath: "C:\\rt\\python.exe", manifestPath: "C:\\rt\\m.json" });

  test("the launcher loses its version, and a runtime that is gone is named", () => {
    const binding = runtime.bindSuggestion(shellCommand("", { executable: "py", args: ["-3.12", "a b.py"] }), {
      Path: "C:\\bin",
    });
    expect(binding.suggestion).toMatchObject({ args: ["a b.py"], command: 'C:\\rt\\python.exe "a b.py"' });
    // The variable keeps its spelling "Path" instead of gaining a second "PATH", and the drive
    // letter selects the semicolon on whatever system the test runs.
    expect(binding.environment.Path).toBe("C:\\rt;C:\\bin");
    expect(binding.error).toContain("Required runtime manifest is missing at C:\\rt\\m.json.");
  });

  test("a script is bound once; another version and PowerShell's text are left alone", () => {
    const bound = runtime.bindSuggestion(shellCommand("python3 a.py")).suggestion;
    expect(bound.args[1]).toMatch(/^export PATH=.*; python3 a\.py$/);
    const powershell = shellCommand("python a.py", buildShellInvocation("win32", "python a.py"));
    // Three reasons to stay unchanged: the first script already begins with the path statement,
    // the second names a version that isn't the managed one, and the third runs in a shell that
    // isn't POSIX.
    for (const same of [bound, shellCommand("python3.11 a.py"), powershell]) {
      expect(runtime.bindSuggestion(same).suggestion).toEqual(same);
    }
  });
});

describe("the first use", () => {
  function hostPreparing(resolveRuntime: ManagedPythonOptions["resolveRuntime"]) {
    const host = createTestHost(createTestFolder(), { managedPython: { resolveRuntime } });
    addTestSession(host, "thread", createTestFolder());
    const steps = () => host.sessionRuntimeRegistry.get("thread")?.getRuntimeSteps();
    return { host, steps, bind: () => bindCommand(host, shellCommand("python3 a.py"), "thread") };
  }

  test("shows a failed download and tries again with the next command", async () => {
    // An empty file will do: availability asks only whether the path exists, and no manifest is
    // given.
    const executablePath = join(folderWith({ python3: "" }), "python3");
    let attempts = 0;
    const { bind, steps } = hostPreparing(async (report) => {
      // Out of range on purpose: 140.2 is rounded to 140 and cut to the 100% expected below.
      report({ phase: "downloading", percentage: 140.2 });
      if (++attempts === 1) throw new Error("offline");
      return { executablePath };
    });
    const error = "Python 运行环境准备失败：offline。请检查网络后重试。";
    expect((await bind()).error).toBe(error);
    // The arrays must have the same length, so the download report and the failure have to end up
    // in one step.
    expect(steps()).toMatchObject([{ status: "failed", detail: error }]);
    expect((await bind()).environment.CORVANTA_PYTHON).toBe(executablePath);
    expect(steps()).toMatchObject([{ title: "正在下载 Python 运行环境：100%" }]);
  });

  test("is not waited for by a text read, nor by a deleted thread", async () => {
    // This promise never settles, so the read below would hang if it waited for the runtime.
    const { host, bind } = hostPreparing(() => new Promise(() => {}));
    await bindCommand(host, buildLocalActionCommand({ type: "read-file", sourcePath: "/a.md" }), "thread");
    // Not awaited: the call runs synchronously up to its race, so its cancel hook is in place
    // before the session is deleted.
    const waiting = bind();
    host.deleteSession({ sessionId: "thread" });
    expect((await waiting).error).toBe("Execution interrupted by user request.");
  });
});
