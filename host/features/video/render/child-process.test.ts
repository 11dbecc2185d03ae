/*
 * Runs real programs through the child process port to check cancellation, cleanup of descendants,
 * output limits and error messages. Scripts that start a background `sleep` print its process id,
 * which the tests then poll until that process is gone.
 */
import { spawnSync } from "node:child_process";
import { expect, test } from "vitest";
import { type ChildCommand, MAX_OUTPUT_BYTES, NodeVideoCorvantaChildProcessPort } from "./child-process.ts";

/**
 * `more` is spread last, so it can add a callback or replace any default.
 */
const shell = (script: string, more: Partial<ChildCommand> = {}) => ({
  file: "/bin/sh",
  args: ["-c", script],
  env: {},
  ...more,
});
const createPort = () => new NodeVideoCorvantaChildProcessPort({ timeoutMs: 30_000 });
/**
 * `ps` prints nothing for a process that is gone and a state starting with `Z` for one that has
 * ended but isn't collected; both count as not running.
 */
const isRunning = (pid: string) =>
  /^[^Z]/.test(spawnSync("ps", ["-o", "stat=", "-p", pid.trim()]).stdout.toString().trim());

test("a cancellation ends a program that ignores the first signal, and what it started", {
  tags: "posix",
}, async () => {
  const stop = new AbortController();
  const port = createPort();
  // The `sleep` inherits the ignored TERM, so neither process ends by that signal. Aborting on the
  // first output ensures the trap is set and the id printed by then.
  const running = port.run(
    shell("trap '' TERM; sleep 600 & echo $!; wait", { onStdout: () => stop.abort() }),
    stop.signal,
  );
  await expect(port.run(shell(""))).rejects.toThrow("already running");
  const { cancelled, stdout } = await running;
  expect(cancelled).toBe(true);
  await expect.poll(() => isRunning(stdout)).toBe(false);
  // The signal is already aborted, and the port accepts a new run after the cancelled one.
  expect(await port.run(shell("sleep 600"), stop.signal)).toMatchObject({ cancelled: true });
});

test("what a successful program leaves running is ended too", { tags: "posix" }, async () => {
  // The redirection keeps `sleep` from holding the output pipe open after the shell exits.
  const { stdout } = await createPort().run(shell("sleep 600 >/dev/null 2>&1 & echo $!"));
  await expect.poll(() => isRunning(stdout)).toBe(false);
});

test("output up to the limit arrives, in whole characters", async () => {
  // The character takes 3 bytes in UTF-8, so 1 + 3 × (limit − 1) / 3 gives exactly the limit. The
  // leading `a` shifts the characters, so chunk borders can fall inside one.
  const script = `process.stdout.write("a" + "视".repeat(${(MAX_OUTPUT_BYTES - 1) / 3}))`;
  const { stdout } = await createPort().run({ file: process.execPath, args: ["-e", script], env: {} });
  expect(stdout.replaceAll("视", "")).toBe("a");
  expect(Buffer.byteLength(stdout)).toBe(MAX_OUTPUT_BYTES);
});

// A program killed by a signal has no exit code, hence `null`. The `yes` row shows that error
// output counts toward the limit, and the last row that a throwing callback fails the run.
test.each<[string, ChildCommand]>([
  ["exited with 3", shell("exit 3")],
  ["exited with null", shell("kill -KILL $$")],
  ["output limit exceeded", shell("yes >&2")],
  ["ENOENT", { file: "/no/such/program", args: [], env: {} }],
  ["JSON", shell("echo nonsense", { onStdout: JSON.parse })],
])("a run fails with: %s", { tags: "posix" }, async (words, command) => {
  await expect(createPort().run(command)).rejects.toThrow(words);
});

test("a termination that fails tells both reasons", { tags: "posix" }, async () => {
  function kill(pid: number): void {
    // The process really ends before the error is thrown, so the test leaves no `sleep` behind.
    process.kill(pid, "SIGKILL");
    throw new Error("refused");
  }
  await expect(
    new NodeVideoCorvantaChildProcessPort({ kill }).run(shell("sleep 600"), AbortSignal.abort()),
  ).rejects.toThrow(
    "termination failed: SIGTERM failed: refused; original cause: Video Corvanta process was cancelled",
  );
});
