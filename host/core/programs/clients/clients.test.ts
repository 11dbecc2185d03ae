/*
 * Runs small Node scripts and freshly made archives through the code that handles outside clients.
 * The first tests drive the shared program thread and check how a run ends: by exit, overflow,
 * timeout, failed start, cancellation or the end of the host. The others cover links picked from
 * printed text, unpacking that refuses unsafe entries, and the version check, which itself runs a
 * client through that thread.
 */
import { execFileSync, spawnSync } from "node:child_process";
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { writeLauncher } from "../../../../dev/outside-clients/pack-client.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { programThread } from "../program-thread.ts";
import { extractClientArchive, safeArchiveEntry } from "./client-archive.ts";
import { isClientNewEnough } from "./client-version.ts";
import { watchForLink } from "./printed-link.ts";
import type { ClientRunOptions } from "./run-client.ts";

/**
 * The cap of 6 bytes is exactly `飞书` in UTF-8, at three bytes a character, so the added `!` makes
 * 7 and overflows.
 */
const run = (script: string, options?: Partial<ClientRunOptions>) =>
  programThread.runClient(process.execPath, ["-e", script], {
    env: {},
    timeoutMs: 60_000,
    maxOutputBytes: 6,
    ...options,
  });

// The cap holds for stderr as well. A client ended by a signal has no exit code of its own and is
// reported with -1.
test.each([
  ["process.stdout.write('飞书')", { ending: "exited", exitCode: 0, stdout: "飞书" }],
  ["process.stderr.write('飞书!')", { ending: "overflow" }],
  ["for (;;) fs.writeSync(1, 'x')", { ending: "overflow" }],
  ["process.kill(process.pid, 'SIGKILL')", { ending: "exited", exitCode: -1 }],
])("the run of %s", async (script, outcome) => {
  expect(await run(script)).toMatchObject(outcome);
});

test("a client that hangs, or is missing, ends the run", async () => {
  expect(await run("setInterval(() => {}, 99)", { timeoutMs: 1 })).toEqual({ ending: "timeout" });
  expect(await programThread.runClient("/missing", [], { env: {}, timeoutMs: 60_000, maxOutputBytes: 1 })).toEqual({
    ending: "start",
  });
});

test("a cancelled client that ignores the signal is killed", async () => {
  const stop = new AbortController();
  let pid = 0;
  const outcome = await run(
    "process.on('SIGTERM', () => {}); console.log(String(process.pid)); setInterval(() => {}, 99)",
    {
      maxOutputBytes: 99,
      signal: stop.signal,
      // The pid is printed after the SIGTERM handler is set, so the abort meets a client that
      // already ignores that signal.
      onOutput(text) {
        pid = Number(text);
        stop.abort();
      },
    },
  );
  expect(outcome).toEqual({ ending: "cancelled" });
  // Signal 0 only asks whether the process exists, and the call throws once it is gone.
  await eventually(() => expect(() => process.kill(pid, 0)).toThrow());
});

test("a client ends with the host, however that ends", async () => {
  // The host has to be a process of its own, since it exits as soon as the client's pid arrives.
  // It passes that pid on through its stdout.
  const host = `
    import { programThread } from ${JSON.stringify(new URL("../program-thread.ts", import.meta.url))};
    const client = "process.on('SIGTERM', () => {}); console.log(String(process.pid)); setInterval(() => {}, 99)";
    programThread.runClient(process.execPath, ["-e", client], {
      env: {}, timeoutMs: 60_000, maxOutputBytes: 99,
      onOutput(pid) { process.stdout.write(pid); process.exit(); },
    });`;
  const pid = execFileSync(process.execPath, ["--input-type=module", "-e", host], { encoding: "utf8" });
  // Nobody may have reaped the orphan yet.
  const state = () => spawnSync("ps", ["-o", "stat=", "-p", pid.trim()], { encoding: "utf8" }).stdout;
  // `Z` marks a process that has ended but is not reaped; empty output means that the pid is gone.
  await eventually(() => expect(state()).toMatch(/^(Z|$)/));
});

test("a link is taken whole and once, whatever the other stream prints meanwhile", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const links: string[] = [];
  const watch = () =>
    watchForLink(
      (text) => /https:\S+/.exec(text)?.[0] ?? null,
      (link) => links.push(link),
    );
  const split = watch();
  // The link breaks off after `code=12`. The line break on stderr must not end it, since `34`
  // still follows on stdout, and the second link there is ignored.
  split.read("Open \u001b[4mhttps://a/?code=12", "stdout");
  split.read("waiting\n", "stderr");
  split.read("34\u001b[0m\nhttps://b/\n", "stdout");
  watch().read("https://last/", "stderr");
  expect(links).toEqual(["https://a/?code=1234"]);
  // Nothing follows the last link, so it could still grow, and it is only reported after a pause.
  vi.advanceTimersByTime(250);
  expect(links).toEqual(["https://a/?code=1234", "https://last/"]);
});

test("only paths below the archive's top are safe", () => {
  // The filter keeps an entry for which a path comes back, so an empty list means that each one
  // gave null.
  expect(["", "/a", "C:/a", "a//b", "a/../b", "./a"].filter(safeArchiveEntry)).toEqual([]);
  expect(safeArchiveEntry("bin\\client\\")).toBe("bin/client");
});

test("both forms of archive unpack, and a link in one is refused", { tags: "posix" }, async () => {
  const folder = createTestFolder();
  mkdirSync(join(folder, "bin"));
  writeFileSync(join(folder, "bin/client"), "program");
  const tar = () => execFileSync("tar", ["-czf", "-", "bin"], { cwd: folder });
  execFileSync("python3", ["-m", "zipfile", "-c", "client.zip", "bin"], { cwd: folder });
  for (const [form, archive] of [
    ["tar.gz", tar()],
    ["zip", readFileSync(join(folder, "client.zip"))],
  ] as const) {
    const target = createTestFolder();
    expect(await extractClientArchive(archive, form, target, "Test")).toEqual(["bin", "bin/client"]);
    expect(readFileSync(join(target, "bin/client"), "utf8")).toBe("program");
  }
  // The link's path is harmless; its entry type gets it refused.
  symlinkSync("client", join(folder, "bin/link"));
  await expect(extractClientArchive(tar(), "tar.gz", createTestFolder(), "Test")).rejects.toThrow("unsafe entry");
});

// Versions compare by number: 1.10.0 passes, though as text it would sort before the refused
// 1.2.9. The last row prints no version and passes too.
test.each([
  ["wecom-cli 1.2.9", false],
  ["wecom-cli version v1.3.0 (abc)", true],
  ["1.10.0", true],
  ["usage: …", true],
])("a client that calls itself “%s” is new enough: %s", async (printed, isNewEnough) => {
  const folder = createTestFolder();
  writeFileSync(join(folder, "client.mjs"), `console.log(${JSON.stringify(printed)})`);
  await writeLauncher(join(folder, "client"), join(folder, "client.mjs"));
  expect(await isClientNewEnough("wecom", join(folder, "client"), {})).toBe(isNewEnough);
});
