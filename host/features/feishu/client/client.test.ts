/*
 * Tests the client from the words of its command lines to its processes and its installation. The
 * first tests need no process: one table holds the exact command line of each command, another the
 * arguments that must be refused. The later ones start a test Feishu, then either run its client
 * as a process of its own or install its artifact into new folders, and look at what remains after
 * a failure.
 */
import { appendFileSync, readdirSync, readFileSync, realpathSync } from "node:fs";
import { homedir } from "node:os";
import { expect, test, vi } from "vitest";
import { ACCESS_TOKEN } from "../../../../dev/feishu/stand-in-feishu.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { startTestFeishu } from "../feishu.fixture.ts";
import type { LarkCommand, LarkCommandSpec } from "./command-table.ts";
import { sanitizeLarkFailure } from "./failure.ts";
import { commandLine, LarkCliCommandRunner } from "./runner.ts";
import { VerifiedLarkRuntimeManager } from "./runtime-manager.ts";

const profile = { profileId: "corvanta-agenda", configRoot: "/config" };
const lifetime = new AbortController().signal;
/**
 * The cast lets a case pass commands and arguments that the types forbid, so that the check at run
 * time is what refuses them.
 */
const line = (command: string, args: object, timeoutMs = 1) =>
  commandLine({ command, args, timeoutMs } as LarkCommandSpec, profile).join(" ");
/**
 * `more` can add a member that the payload schema doesn't know, such as `attendees`. The payload
 * is JSON text, since that is what the commands take.
 */
const event = (start_time: object, end_time: object, more = {}) => ({
  calendarId: "c",
  idempotencyKey: "k",
  data: JSON.stringify({ summary: "s", start_time, end_time, ...more }),
});

/**
 * Lasts 3600 seconds, one hour.
 */
const lasting = event({ timestamp: "1900000000" }, { timestamp: "1900003600" });
const existing = { calendarId: "c", eventId: "e" };
/**
 * The Record type demands a row for each command, so a new one doesn't compile without its
 * expected words. The rows also pin some edges: 3456000 seconds is exactly the longest window, a
 * search without a page size asks for 15, and an absent page token leaves no trace in `--params`.
 * The data of "task.create" is written anew, without its blanks, while "task.update" passes its
 * text on.
 */
const commandLines: Record<LarkCommand, [args: object, words: string]> = {
  "auth.status": [{ verify: true }, "auth status --verify"],
  "auth.login": [{ domain: "task", noWait: true }, "auth login --domain task --no-wait"],
  "calendar.list": [{ pageSize: 100, pageToken: "p" }, "calendar calendars list --page-size 100 --page-token p"],
  "calendar.events": [
    { calendarId: "c", startTime: "0", endTime: "3456000" },
    'calendar events instance_view --params {"calendar_id":"c","start_time":"0","end_time":"3456000"}',
  ],
  "calendar.create": [lasting, `calendar events create --calendar-id c --idempotency-key k --data ${lasting.data}`],
  "calendar.update": [
    { ...existing, data: lasting.data },
    `calendar events patch --params {"calendar_id":"c","event_id":"e"} --data ${lasting.data}`,
  ],
  "calendar.delete": [existing, 'calendar events delete --params {"calendar_id":"c","event_id":"e"} --yes'],
  "task.list": [{ pageSize: 100 }, 'task tasks list --params {"type":"my_tasks","page_size":100}'],
  "task.create": [
    { taskListGuid: "l", data: '{ "summary": "s" }' },
    'task tasks create --data {"summary":"s","tasklists":[{"tasklist_guid":"l"}]}',
  ],
  "task.update": [
    { taskGuid: "t", data: '{"task":{},"update_fields":[]}' },
    'task tasks patch --params {"task_guid":"t"} --data {"task":{},"update_fields":[]}',
  ],
  "task.delete": [{ taskGuid: "t", confirmed: true }, 'task tasks delete --params {"task_guid":"t"} --yes'],
  "docs.search": [{ query: "计划" }, "docs +search --query 计划 --page-size 15"],
  "docs.fetch": [
    { doc: "https://a.feishu.cn/docx/a" },
    "docs +fetch --doc https://a.feishu.cn/docx/a --doc-format markdown",
  ],
  "docs.create": [
    { contentFile: "content.xml", docFormat: "xml", parentPosition: "my_library" },
    "docs +create --content @content.xml --doc-format xml --parent-position my_library",
  ],
};

test.each(Object.entries(commandLines))("the command line of %s", (command, [args, words]) => {
  // The `auth` commands carry no `--as user`, and ask for JSON with a flag of their own.
  const [identity, flag] = command.startsWith("auth.") ? ["", "--json"] : [" --as user", "--format json"];
  expect(line(command, args)).toBe(`${words}${identity} --profile corvanta-agenda ${flag}`);
});

// Several cases lie just past a limit: a page of 49 where 50 is the least, a window of 3456001
// seconds where 3456000 is the most. "toString" is a name that every plain object inherits, so
// looking it up in the table must not count as finding a command. Others break a single rule: a
// deletion without `confirmed`, a day that February doesn't have, a start by date with an end by
// timestamp, a file name with a path in it.
test.each([
  ["im.send", {}],
  ["toString", {}],
  ["task.list", { type: "all" }],
  ["task.list", { as: "bot" }],
  ["task.delete", { taskGuid: "t" }],
  ["task.create", { data: '{"tasklists":[]}' }],
  ["auth.login", { noWait: true, deviceCode: "d" }],
  ["calendar.list", { pageSize: 49 }],
  ["calendar.events", { calendarId: "c", startTime: "0", endTime: "3456001" }],
  ["calendar.create", event({ date: "2025-02-30" }, { date: "2025-03-05" })],
  ["calendar.create", event({ date: "2025-03-01" }, { timestamp: "1900000000" })],
  ["calendar.create", event({ timestamp: "1" }, { timestamp: "2" }, { attendees: [] })],
  ["docs.create", { contentFile: "../key", docFormat: "xml", parentPosition: "my_library" }],
  ["docs.fetch", { doc: "https://a.feishu.cn:8443/docx/a" }],
  ["docs.fetch", { doc: "https://a.feishu.cn/x/../docx/a" }],
  ["docs.fetch", { doc: "https://a.feishu.cn.example.com/docx/a" }],
])("%s is refused with %j", (command, args) => {
  expect(() => line(command, args)).toThrow("agenda.invalidLarkCommand");
});

test("only the wait for the user may take minutes", () => {
  // 300,000 ms are five minutes. They pass with a device code, and are refused below for a login
  // that is told not to wait.
  expect(line("auth.login", { deviceCode: "d" }, 300_000)).toContain("--device-code d");
  expect(() => line("auth.login", { noWait: true }, 300_000)).toThrow("AGENDA_INVALID_INPUT");
});

test("a failure's id depends only on the command, its limit and its ending", () => {
  // The literal pins the id, so any change in how it is derived fails here.
  expect(sanitizeLarkFailure("task.delete", 15_000, "nonzero").envelope.diagnosticsId).toBe("lark-c8796186");
});

test.each([
  ["hangs", "AGENDA_RUNTIME_CANCELLED"],
  ["floods", "AGENDA_SOURCE_OFFLINE"],
  ["nonsense", "AGENDA_PROVIDER_SCHEMA_INVALID"],
  ["dies", "AGENDA_SOURCE_OFFLINE"],
] as const)("a client that %s leaves no process and no output behind", async (fault, code) => {
  const { feishu } = await startTestFeishu();
  feishu.behaviour.faults.set("task tasks list", fault);
  const stop = new AbortController();
  const configRoot = createTestFolder();
  vi.stubEnv("https_proxy", "http://proxy.example:3128");
  const client = { profile: { ...profile, configRoot }, executable: async () => feishu.client };
  const runner = new LarkCliCommandRunner(client, stop.signal);
  // The catch is attached at once and turns the error into a value. Otherwise the rejection could
  // come while the test still waits below, and count as unhandled.
  const failure = runner.run({ command: "task.list", args: {}, timeoutMs: 60_000 }).catch((error) => error);
  // Wait for the call to arrive, so that the abort hits a running client and not one that hasn't
  // started.
  await eventually(() => expect(feishu.calls).toHaveLength(1));
  if (fault === "hangs") stop.abort();
  expect((await failure).envelope.code).toBe(code);
  // JSON.stringify leaves out an error's stack, so it is searched separately.
  expect(JSON.stringify(await failure) + (await failure).stack).not.toContain(ACCESS_TOKEN);
  const { pid, env, cwd } = feishu.calls[0]!;
  // Signal 0 delivers nothing. It throws if there is no such process, which shows that the client
  // has ended.
  expect(() => process.kill(pid, 0)).toThrow();
  // The proxy was set in lower case above and has to arrive in upper case.
  const given = { HOME: homedir(), HTTPS_PROXY: "http://proxy.example:3128", LARKSUITE_CLI_CONFIG_DIR: configRoot };
  // The test folder may lie behind a symbolic link, so its real path is what gets compared.
  expect({ ...env, cwd }).toMatchObject({ ...given, cwd: realpathSync(configRoot) });
  expect(env.PATH).toBeUndefined();
});

test("a changed executable is fetched anew, and a build with other digests is never installed", async () => {
  const { artifact } = await startTestFeishu();
  // Makes a new manager each time, so only what lies in the folder can carry over from one
  // installation to the next.
  const install = (runtimeRoot: string, changes = {}) =>
    new VerifiedLarkRuntimeManager({
      runtimeRoot,
      lifetime,
      artifact: async () => ({ ...artifact, ...changes }),
    }).ensureInstalled();
  const root = createTestFolder();
  const executable = await install(root);
  const original = readFileSync(executable, "utf8");
  // Nothing is expected to answer at this address, so success means that the installed file was
  // used without a download.
  expect(await install(root, { archiveUrl: "http://127.0.0.1:1/" })).toBe(executable);
  // One more character changes the file's digest. The next installation must bring back the
  // original content.
  appendFileSync(executable, "#");
  expect(readFileSync(await install(root), "utf8")).toBe(original);

  // Each case fails at a different step, which its diagnostics id tells: the download, the
  // archive's digest, the extraction, the digest of the extracted file.
  for (const [changes, diagnosticsId] of [
    [{ archiveUrl: "http://127.0.0.1:1/" }, "lark-runtime-download"],
    [{ archiveSha256: "0".repeat(64) }, "lark-runtime-archive"],
    [{ entrypointRelativePath: "other" }, "lark-runtime-extraction"],
    [{ entrypointSha256: "0".repeat(64) }, "lark-runtime-entrypoint"],
  ] as const) {
    const empty = createTestFolder();
    await expect(install(empty, changes)).rejects.toMatchObject({ envelope: { diagnosticsId } });
    // Nothing may stay in the folder, not even a partial download.
    expect(readdirSync(empty)).toEqual([]);
  }
});
