/*
 * Checks the running of programs from start to end: outcomes, the ending of whole process trees,
 * and how Windows names and arguments are resolved. The tests tagged "posix" start real shells and
 * then look up the printed process ids with `ps`, while the Windows cases pass in a platform and,
 * for the search, a made-up file system, so they need no Windows.
 */
import { describe, expect, test, vi } from "vitest";
import { batchFileInvocation } from "./batch-files.ts";
import { installedProgram } from "./find-program.ts";
import { runProgram } from "./run-program.ts";

const shell = (script: string, options: Partial<Parameters<typeof runProgram>[2]> = {}) =>
  runProgram("/bin/sh", ["-c", script], { timeoutMs: 10_000, killGraceMs: 200, ...options });

/** An orphan stays a zombie until somebody reaps it, and that is dead enough. */
async function expectEnded(pid: string): Promise<void> {
  // `ps` prints nothing for an id that is gone, which the empty alternative accepts. `Number` also
  // strips the line break that `echo` left after the id.
  await vi.waitFor(async () => expect((await shell(`ps -o stat= -p ${Number(pid)}`)).stdout).toMatch(/^(Z|$)/), 3_000);
}

describe("runProgram", () => {
  test("returns both streams and the exit code, and gives the program no input to wait for", {
    tags: "posix",
  }, async () => {
    expect(await shell("cat; echo 你好; echo oops >&2; exit 3")).toEqual({
      stdout: "你好\n",
      stderr: "oops\n",
      exitCode: 3,
      timedOut: false,
      startError: null,
    });
  });

  test.each([
    ["no-such-program", "ENOENT"],
    ["nul\0byte", "null bytes"],
  ])("reports that %j cannot be started", async (executable, reason) => {
    const outcome = await runProgram(executable, [], { timeoutMs: 1_000 });
    expect(outcome.exitCode).toBeNull();
    expect(outcome.startError?.message).toContain(reason);
  });

  // In the first case the shell exits at once, but the sleeper keeps stdout open, so the run lasts
  // until the limit. An ignored TERM survives `exec`, so the second needs the KILL that follows
  // 200 ms later. The third leaves the shell's group and is found through its parent id.
  test.each([
    ["holds the output", "sleep 30 & echo $!"],
    ["ignores the request to end", "(trap '' TERM; exec sleep 30) & echo $!; wait"],
    ["has a group of its own", `perl -e 'setpgrp; sleep 30' & echo $!; wait`],
  ])("the time limit ends a grandchild that %s", { tags: "posix" }, async (_, script) => {
    const outcome = await shell(script, { timeoutMs: 2_000 });
    expect(outcome.timedOut).toBe(true);
    await expectEnded(outcome.stdout);
  });

  test("endless output is dropped beyond the limit, and an abort ends it", { tags: "posix" }, async () => {
    const outcome = await shell("yes", { outputLimit: 1_000, signal: AbortSignal.timeout(2_000) });
    expect(outcome).toMatchObject({ exitCode: null, timedOut: false });
    // A limit of 1,000 characters holds 500 lines of "y" and a line break. What follows is only
    // counted, and the count appears in the closing note.
    expect(outcome.stdout).toMatch(/^(y\n){500}\n\[Output limit reached: \d+ further characters were dropped\.\]$/);
  });
});

test("a host that is killed takes along what it was running", { tags: "posix" }, async () => {
  const startProgram = new URL("./start-program.ts", import.meta.url);
  // The host waits until both ids have arrived, since two complete lines split into three parts,
  // and then kills itself with signal 9. No "exit" handler runs after that, so only the guard
  // process can end the two programs, one of which has left its group.
  const host = `const { startProgram } = await import("${startProgram}");
    const run = (script) => startProgram("/bin/sh", ["-c", script]).child.stdout;
    let told = "";
    for (const output of [run("echo $$; sleep 60"), run("perl -e 'setpgrp; $|=1; print qq($$\\n); sleep 60' & sleep 60")]) {
      output.on("data", (text) => (told += text).split("\\n").length > 2 && process.stdout.write(told, () => process.kill(process.pid, 9)));
    }`;
  const { stdout } = await runProgram(process.execPath, ["--input-type=module", "-e", host], { timeoutMs: 30_000 });
  const pids = stdout.trim().split("\n");
  expect(pids).toHaveLength(2);
  for (const pid of pids) await expectEnded(pid);
});

test("an argument of a batch file cannot start a second command", () => {
  // `cmd` takes one layer of carets away each time it parses: `^^^&` becomes `^&`, then a plain
  // `&` that is part of the argument.
  expect(batchFileInvocation("win32", "npm.cmd", ["install", 'a" & calc'])?.args.at(-1)).toBe(
    '"npm.cmd ^^^"install^^^" ^^^"a\\^^^"^^^ ^^^&^^^ calc^^^""',
  );
  expect(() => batchFileInvocation("win32", "npm.cmd", ["a\ncalc"])).toThrow("line break");
  expect(batchFileInvocation("darwin", "npm.cmd", [])).toBeNull();
});

test("on Windows a program comes from the search path, never from the folder in which it runs", () => {
  const installed = ["C:\\Program Files\\Git\\git.exe", "C:\\node\\npm.cmd"];
  // Every path outside C: exists here, so a search that tried ".", the empty entry or "bin" would
  // find a program there and fail the test. The quotes around a folder must be removed too.
  const search = {
    platform: "win32",
    env: { Path: '.;;bin;"C:\\Program Files\\Git";C:\\node' },
    // The project holds a program of every name.
    exists: (path: string) => installed.includes(path) || !path.startsWith("C:"),
  } as const;
  expect(["git", "npm.cmd"].map((name) => installedProgram(name, search))).toEqual(installed);
  expect(() => installedProgram("rg", search)).toThrow("spawn rg ENOENT");
  expect(installedProgram("D:\\tools\\rg.exe", search)).toBe("D:\\tools\\rg.exe");
  // Elsewhere the bare name is returned, even though this search path holds no `rg`.
  expect(installedProgram("rg", { ...search, platform: "darwin" })).toBe("rg");
});
