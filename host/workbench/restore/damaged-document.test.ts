/*
 * Starts real hosts on a folder whose stored document is damaged and checks what comes back, what
 * is blocked and which copy is kept. The constructor does the restore, so the usual path is to
 * write the files, construct a host and look at both the host and the folder. The name of a copy
 * tells the outcome: `.before-repair-` is a document that was applied with parts left out or
 * replaced, `.corrupt-` one that could not be used and was recovered from elsewhere.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, type MockInstance, test, vi } from "vitest";
import { WorkbenchStateWriter } from "../../core/storage/workbench-state-writer.ts";
import { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { compilePromptCorvantaDramaProject } from "../../features/drama/projects/compile-project.ts";
import { SessionExecutionRuntime } from "../../sessions/runtime/session-runtime.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import type { PersistedWorkbenchState } from "../document/persisted-state.ts";

let folder: string;
let warn: MockInstance;

beforeEach(() => {
  folder = createTestFolder();
  // Keeps expected warnings out of the test output and lets a test count them.
  warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => warn.mockRestore();
});

const stateFile = () => join(folder, "workbench-state.json");
/**
 * Reads the file anew at each call, so it shows the latest save and not what a host holds in
 * memory.
 */
const storedState = () => JSON.parse(readFileSync(stateFile(), "utf8"));
const filesNamed = (part: string) => readdirSync(folder).filter((name) => name.includes(part));

/** Stores the document of a host with one used thread, with some of its members replaced. */
function storeDocument(replaced: (document: PersistedWorkbenchState) => object): void {
  const host = new CorvantaBackendHost(folder);
  const session = host.createSessionDraft(folder);
  // "Hello" is the text by which later tests recognize this thread in documents, copies and logs.
  session.messages.push({ id: "question", role: "user", title: "You", content: "Hello", timestampLabel: "" });
  const document = host.buildPersistedState();
  // The replaced members win over the built ones. One set to undefined is dropped by
  // JSON.stringify, which is how a test stores a document that lacks a member.
  writeFileSync(stateFile(), JSON.stringify({ ...document, ...replaced(document) }));
  // A save that it still has scheduled would replace the document.
  host.disposed = true;
}

// The last two contents are valid JSON, but not an object with named members, so parsing alone
// would not reveal the damage.
test.for(["", '{"sessions": [', "[]", "null"])(
  "a state file that holds %j is set aside, and costs no provider",
  (content) => {
    const { providerService } = new CorvantaBackendHost(folder);
    const settings = providerService.getSettings();
    // The renamed provider is stored beside the document, so it has to survive although the
    // document is about to be overwritten.
    providerService.updateSettings({ ...settings, providers: [{ ...settings.providers[0]!, name: "Mine" }] });
    writeFileSync(stateFile(), content);

    const host = new CorvantaBackendHost(folder);
    expect(host.sessions.size).toBe(0);
    expect(host.providerSettings.providers[0]).toMatchObject({ name: "Mine" });
    // The start has already saved a fresh document in place of the damaged one. Media receipts are
    // blocked because what the lost document knew of them is gone.
    expect(storedState()).toMatchObject({ sessions: [], velmoraMediaReceiptsBlocked: true });
    const [aside] = filesNamed(".corrupt-");
    expect(readFileSync(join(folder, aside!), "utf8")).toBe(content);
  },
);

test("records of paid media that are broken block new ones and cost no thread", () => {
  storeDocument(() => ({ velmoraMediaReceipts: { schemaVersion: 1, receipts: ["broken"] } }));
  const host = new CorvantaBackendHost(folder);
  expect(host.sessions.size).toBe(1);
  host.persist();
  expect(storedState()).toMatchObject({
    velmoraMediaReceipts: { schemaVersion: 1, receipts: [] },
    velmoraMediaReceiptsBlocked: true,
  });
  // Only the receipts were broken, so the draft owners must not be marked as blocked along with
  // them.
  expect(storedState()).not.toHaveProperty("velmoraMediaDraftOwnersBlocked");
  const [copy] = filesNamed(".before-repair-");
  expect(JSON.parse(readFileSync(join(folder, copy!), "utf8")).velmoraMediaReceipts.receipts).toEqual(["broken"]);

  // The first start has saved a repaired document, so the second finds nothing to mend and must
  // not add another copy.
  new CorvantaBackendHost(folder);
  expect(filesNamed(".before-repair-")).toHaveLength(1);
});

test("broken owners of media drafts block the drafts until the next start, and not for good", () => {
  storeDocument(() => ({ velmoraMediaDraftOwners: { broken: "owner" } }));
  // Each call is a start of its own, and the pair holds the flags for draft owners and receipts,
  // in this order.
  const blocked = () => {
    const { velmoraMediaDraftOwnersBlocked, velmoraMediaReceiptsBlocked } = new CorvantaBackendHost(folder);
    return [velmoraMediaDraftOwnersBlocked, velmoraMediaReceiptsBlocked];
  };
  expect(blocked()).toEqual([true, false]);
  // The first start saves the flag as true, yet the next one judges by the records, which are
  // whole by then, and comes up unblocked.
  expect(storedState().velmoraMediaDraftOwnersBlocked).toBe(true);
  expect(blocked()).toEqual([false, false]);
});

test("a broken record costs itself alone, and one of another kind than expected gives way to the default", () => {
  // One good thread stands beside two broken ones, which gives "2 of sessions" in the warning. The
  // queue is text instead of a list and counts as one refusal, while the missing outline is not a
  // refusal at all.
  storeDocument(({ sessions }) => ({
    sessions: [...(sessions as unknown[]), { id: "no messages" }, null],
    sessionRuntimeSnapshots: { "a thread": { state: "unheard of" } },
    sideEffectActionLedger: { action: { status: "unheard of" } },
    automationQueue: "none",
    activeSessionId: "gone",
    executionOutline: undefined,
  }));
  const host = new CorvantaBackendHost(folder);
  expect(host.sessions.size).toBe(1);
  // The stored id names no restored session, so it must not stay active.
  expect(host.activeSessionId).toBeNull();
  // These three tasks, like the two checkpoints below, come from the initial state and not from
  // the stored document.
  expect(host.automationQueue).toHaveLength(3);
  expect(host.executionOutline.checkpoints).toHaveLength(2);
  expect(host.sideEffectActionLedger.size).toBe(0);
  // All refusals are joined into a single warning, so a second call would mean that a start had
  // warned piecemeal.
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining(
      "2 of sessions, 1 of sessionRuntimeSnapshots, 1 of automationQueue, 1 of sideEffectActionLedger",
    ),
  );
});

test("a file beside the document that can't be read keeps the workbench neither from opening nor from being saved", async () => {
  storeDocument(() => ({}));
  // This host writes the thread's log and the provider settings, so that there are files to spoil.
  // It is disposed before they are replaced.
  const earlier = new CorvantaBackendHost(folder);
  earlier.persist();
  earlier.dispose();
  const [log] = readdirSync(join(folder, "session-events"));
  for (const file of [join("session-events", log!), "provider-settings.json"]) {
    rmSync(join(folder, file));
    // A directory in the place of a file exists but fails to be read as one, unlike a missing
    // file, which could pass for a first start.
    mkdirSync(join(folder, file));
  }
  const host = new CorvantaBackendHost(folder);
  expect(host.sessions.size).toBe(1);
  await host.updateDesktopPreferences({ theme: "light" });
  expect(storedState().preferences.theme).toBe("light");
  // This read works only if the directory has given way to a file again. The old log was removed,
  // so "Hello" must have been written from the thread in the document.
  expect(readFileSync(join(folder, "session-events", log!), "utf8")).toContain("Hello");
});

test("provider settings that can't be read for a moment are not lost with the next start", () => {
  const host = new CorvantaBackendHost(folder);
  const [first, ...others] = host.providerSettings.providers;
  host.updateProviderSettings({ ...host.providerSettings, providers: [{ ...first!, name: "Mine" }, ...others] });
  const file = join(folder, "provider-settings.json");
  renameSync(file, `${file}.meanwhile`);
  // The settings are moved aside intact and a directory takes their name, which makes reading fail
  // for a while without harming the content.
  mkdirSync(file);
  expect(host.getBootstrapData().providerSettings.providers[0]).toMatchObject({ name: "Mine" });
  // A save during the failure is the risky moment: it must neither drop the provider nor write
  // defaults in its place.
  host.persist();
  // Works only on an empty directory, so it also shows that the save has put nothing under this
  // name.
  rmdirSync(file);
  renameSync(`${file}.meanwhile`, file);
  expect(new CorvantaBackendHost(folder).providerService.getSettings().providers[0]).toMatchObject({ name: "Mine" });
});

/**
 * The broken entry goes first, so a restore that gave up at it would lose the good ones behind it.
 */
const withNull = (list: unknown) => [null, ...(list as unknown[])];
const firstSession = ({ sessions }: PersistedWorkbenchState) => (sessions as { messages: unknown[] }[])[0]!;

// The number is how many threads are listed after opening. A broken part beside a good thread
// leaves 1; the last two rows spoil the only thread itself and leave 0.
test.each<[string, number, (document: PersistedWorkbenchState) => object]>([
  ["null among the rows", 1, ({ recentSessions }) => ({ recentSessions: withNull(recentSessions) })],
  ["null among the projects", 1, ({ recentProjects }) => ({ recentProjects: withNull(recentProjects) })],
  [
    "null among the messages",
    1,
    (all) => ({ sessions: [{ ...firstSession(all), messages: withNull(firstSession(all).messages) }] }),
  ],
  [
    "a message without its text",
    1,
    (all) => ({ sessions: [{ ...firstSession(all), messages: [{}, ...firstSession(all).messages] }] }),
  ],
  ["a run without its members", 1, (all) => ({ sessions: [{ ...firstSession(all), executionHistory: [{}] }] })],
  ["evidence that is no list", 1, (all) => ({ sessions: [{ ...firstSession(all), evidenceSnapshots: {} }] })],
  ["a member of a newer release", 1, () => ({ comingSoon: ["precious"] })],
  ["a thread without messages", 0, (all) => ({ sessions: [{ ...firstSession(all), messages: null }] })],
  ["threads that are no list", 0, (all) => ({ sessions: { first: firstSession(all) } })],
])("a document with %s opens, and is copied before anything of it is lost", (_, threads, replaced) => {
  storeDocument(replaced);
  const content = readFileSync(stateFile(), "utf8");
  const host = new CorvantaBackendHost(folder);
  expect(host.getBootstrapData().recentSessions).toHaveLength(threads);
  // A second start must not make a second copy. The comparison below therefore checks two things:
  // that there is exactly one copy, and that it equals the text from before the first start.
  new CorvantaBackendHost(folder);
  expect(filesNamed(".before-repair-").map((name) => readFileSync(join(folder, name), "utf8"))).toEqual([content]);
});

test("a registry that lacks its members gets the default ones", () => {
  // An empty object is of the right kind, so the check for the kind alone would let it through;
  // creating a thread then shows whether the registry is usable.
  storeDocument(() => ({ mcpRegistry: {} }));
  expect(new CorvantaBackendHost(folder).createSessionDraft().id).toBeTruthy();
});

test("a document on which the restore fails counts as damaged", () => {
  storeDocument(() => ({}));
  // Throws once only: the first attempt to apply the document fails, and the recovery after it
  // runs the real method. The error has no `syscall`, so it counts against the document and not
  // against the disk.
  vi.spyOn(SessionExecutionRuntime.prototype, "restore").mockImplementationOnce(() => {
    throw new TypeError("Something that no rule foresaw");
  });
  expect(readFileSync(new CorvantaBackendHost(folder).unreadableFile!, "utf8")).toContain("Hello");
});

test("an error of the disk fails the start and touches nothing", () => {
  // The document exists but reading it fails with an error that carries a `syscall`. Such an error
  // is passed on instead of starting a recovery, so nothing may be renamed or copied.
  mkdirSync(stateFile());
  expect(() => new CorvantaBackendHost(folder)).toThrow("EISDIR");
  expect(filesNamed("workbench-state")).toEqual(["workbench-state.json"]);
});

const dramas = () => {
  const project = compilePromptCorvantaDramaProject({ brief: "A lighthouse", mode: "quick" });
  return { projects: [project], templates: [], staleShotIdsByProject: {} };
};
/**
 * Reduces a host to its number of threads and of dramas, so [1, 1] means that both came back.
 */
const shown = ({ sessions, promptCorvantaDramaProjects }: CorvantaBackendHost) => [
  sessions.size,
  promptCorvantaDramaProjects.projects.length,
];

// Each row is valid JSON that has lost something. Only the comparison with the previous document,
// or the kind of a member, can tell it from a document that never held more.
test.each<[string, (document: PersistedWorkbenchState) => object]>([
  ["nothing", () => ({})],
  ["only a version", () => ({ version: 1 })],
  ["no threads", ({ sessions, ...others }) => others],
  ["null for threads", (all) => ({ ...all, sessions: null })],
  ["a list for dramas", (all) => ({ ...all, promptCorvantaDramaProjects: [] })],
  ["a number for dramas", (all) => ({ ...all, promptCorvantaDramaProjects: 5 })],
  ["dramas without their list", (all) => ({ ...all, promptCorvantaDramaProjects: {} })],
  ["text for settings", (all) => ({ ...all, preferences: "dark" })],
])("a document that holds %s counts as damaged where the one before holds more", (_, damage) => {
  storeDocument(() => ({ promptCorvantaDramaProjects: dramas() }));
  const whole = readFileSync(stateFile(), "utf8");
  writeFileSync(`${stateFile()}.previous`, whole);
  writeFileSync(stateFile(), JSON.stringify(damage(JSON.parse(whole))));
  const host = new CorvantaBackendHost(folder);
  expect(shown(host)).toEqual([1, 1]);
  expect(host).toMatchObject({ restoredFrom: "previous", unreadableFile: expect.stringContaining(".corrupt-") });
});

test("what an older release never wrote, and what the user has deleted, is not taken for damage", () => {
  // Both documents lack the dramas, so there is nothing to show that any were lost, and the thread
  // is restored as usual.
  storeDocument(() => ({ promptCorvantaDramaProjects: undefined }));
  const older = readFileSync(stateFile(), "utf8");
  writeFileSync(`${stateFile()}.previous`, older);
  const host = new CorvantaBackendHost(folder);
  expect(shown(host)).toEqual([1, 0]);
  // Stops a save this host may still have scheduled from replacing the two files written next.
  host.disposed = true;
  writeFileSync(`${stateFile()}.previous`, older);
  // An empty list is a statement that no threads are left, unlike null or a missing member. The
  // one thread in the previous document must therefore not come back.
  writeFileSync(stateFile(), JSON.stringify({ ...storedState(), sessions: [] }));
  const next = new CorvantaBackendHost(folder);
  expect(shown(next)).toEqual([0, 0]);
  for (const one of [host, next]) expect(one).toMatchObject({ restoredFrom: null, unreadableFile: null });
});

test("a full disk neither keeps a damaged workbench from opening nor costs the damaged file", () => {
  storeDocument(() => ({}));
  // The writer is built only to learn the name of the previous file.
  const { previousFile } = new WorkbenchStateWriter(stateFile());
  renameSync(stateFile(), previousFile);
  writeFileSync(stateFile(), "{ damaged");
  const startWithoutRoom = () => {
    // Only the next write fails, which is the save at the end of the start; later saves have room
    // again.
    vi.spyOn(WorkbenchStateWriter.prototype, "write").mockImplementationOnce(() => {
      throw Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" });
    });
    return new CorvantaBackendHost(folder);
  };
  // The first host is disposed so that it can't save later. The second start then meets the same
  // files, which shows that a failed start has left them as they were.
  startWithoutRoom().disposed = true;
  const host = startWithoutRoom();
  // The damaged file has not been moved yet, so the host names its original path and not that of a
  // copy.
  expect(host).toMatchObject({
    restoredFrom: "previous",
    unreadableFile: stateFile(),
    velmoraMediaReceiptsBlocked: true,
  });
  expect(host.sessions.size).toBe(1);
  expect(filesNamed(".corrupt-")).toEqual([]);
  // The first save with room sets the damaged file aside before it writes. The previous document
  // must stay whole, as it is what the thread was recovered from.
  host.persist();
  expect(filesNamed(".corrupt-").map((name) => readFileSync(join(folder, name), "utf8"))).toEqual(["{ damaged"]);
  expect(storedState().sessions).toHaveLength(1);
  expect(readFileSync(previousFile, "utf8")).toContain("Hello");
});
