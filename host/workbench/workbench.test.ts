/*
 * Checks how the host keeps its workbench document: tests change a host in a folder, save it, then
 * read workbench-state.json or start a second host on the same folder. persist() and dispose()
 * have written the file when they return, so it can be read on the next line, while persistAsync()
 * finishes later and must give way to both. The tests on provider keys also cover
 * provider-settings.json, which holds the keys a second time.
 */
import { mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setImmediate, setTimeout } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { eventually } from "../../shared/eventually.fixture.ts";
import { executionContext } from "../core/call-contexts.ts";
import { createSecretBox } from "../core/storage/secret-box.ts";
import { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { openHost } from "../sessions/admission/working-host.fixture.ts";
import { createTestFolder } from "../test-folder.fixture.ts";
import { storedMembers } from "./document/members.ts";

const stateFile = (folder: string) => join(folder, "workbench-state.json");
/** Without the times that each start renews. */
const storedState = (folder: string) =>
  JSON.parse(readFileSync(stateFile(folder), "utf8"), (name, value) => (name === "updatedAt" ? undefined : value));

test("a first start writes the whole document", () => {
  const folder = createTestFolder();
  const host = new CorvantaBackendHost(folder);
  // Nothing has called persist() here: the constructor alone must have written the file, or this
  // read throws.
  const document = storedState(folder);
  expect(document).toMatchObject({ welcomeStateVersion: 1, sessions: [], activeSessionId: null });
  // JSON drops members that are undefined, so they are left out before the names are compared; the
  // comparison also holds the order of the members.
  const members = Object.entries(host.buildPersistedState()).filter(([, value]) => value !== undefined);
  expect(Object.keys(document)).toEqual(members.map(([name]) => name));
  // One that nobody writes would be lost with the next save.
  const written = host.subjects.flatMap(({ save, saveBySession }) => Object.keys({ ...save, ...saveBySession }));
  // Sorting keeps duplicates, so a member that two subjects write fails here just as one that none
  // of them writes.
  expect(written.sort()).toEqual(Object.keys(storedMembers).sort());
});

test("everything that was stored comes back", () => {
  const folder = createTestFolder();
  const host = new CorvantaBackendHost(folder);
  const session = host.createSessionDraft(folder);
  session.messages.push({ id: "question", role: "user", title: "You", content: "Hello", timestampLabel: "" });
  session.runtimeSummary = host.setRuntimeSummary("completed");
  host.workspaceMemory.append({
    receiptId: "receipt",
    workspacePath: folder,
    sessionId: session.id,
    operationId: "skill:1",
    kind: "skill",
    status: "succeeded",
    title: "",
    summary: "",
    facts: [],
    artifactRefs: [],
    evidenceRefs: [],
    semanticCandidate: false,
    confirmedAt: null,
    createdAt: "2026-01-01T00:00:00.000Z",
  });
  host.sideEffectActionLedger.set("action", { actionId: "action", fingerprint: "1", status: "claimed", record: null });
  // No session is called gone, so its 5 tokens must not reach the document, while the 12 of the
  // real session do.
  host.providerUsageTokensBySession.set(session.id, 12).set("gone", 5);
  host.persist();

  const document = storedState(folder);
  expect(document.providerUsageTokensBySession).toEqual({ [session.id]: 12 });
  // The second host gets its state from the folder alone, so whatever it fails to restore is
  // missing or different in the document it writes back.
  new CorvantaBackendHost(folder).persist();
  const skillRegistry = { ...document.skillRegistry, lastUpdatedAt: expect.any(String) };
  expect(storedState(folder)).toEqual({ ...document, skillRegistry, providerSettings: expect.anything() });
});

test("a save in the background that began before the end never replaces the last state", async () => {
  const folder = createTestFolder();
  const host = new CorvantaBackendHost(folder);
  // No await follows until dispose() has written, so this save can't get past its own first await
  // before then.
  const outdated = host.persistAsync();
  host.updateDesktopPreferences({ theme: "light" });
  host.defaultAccountWorkspacePath = "/last";
  host.dispose();
  expect(storedState(folder)).toMatchObject({ defaultWorkspacePath: "/last", preferences: { theme: "light" } });

  await outdated;
  // A disposed host still takes the change in memory, but a save asked for now must leave the file
  // as dispose() wrote it.
  host.defaultAccountWorkspacePath = "/too late";
  await host.persistAsync();
  expect(storedState(folder).defaultWorkspacePath).toBe("/last");
  expect(readdirSync(folder).filter((name) => name.endsWith(".tmp"))).toEqual([]);
});

test("a save outranks one in the background that is still collecting the sessions", async () => {
  const folder = createTestFolder();
  const host = new CorvantaBackendHost(folder);
  const threads = Array.from({ length: 40 }, (_, number) => host.createSessionDraft(`${folder}/${number}`));
  // Each summary has 250,000 characters, ten million over the 40 threads, which gives the
  // background save enough work to be still under way after one turn of the event loop.
  for (const thread of threads) thread.summary = "word ".repeat(50_000);
  const outdated = host.persistAsync();
  await setImmediate();
  threads[0]!.summary = "changed meanwhile";
  host.persist();
  await outdated;
  expect(storedState(folder).sessions[0].summary).toBe("changed meanwhile");
});

test("a save tells of the workbench, whichever thread asks for it, and outlives a log that can't be written", () => {
  const { host, folder } = openHost();
  const [mine, other] = [`${folder}/mine`, `${folder}/other`];
  const thread = host.createSessionDraft(other);
  host.selectWorkspace(mine);
  // The save runs in the context of a thread from the other folder, yet the active project must
  // stay the one selected in the workbench.
  executionContext.run(thread.id, () => host.persist());
  expect(storedState(folder).activeProject.path).toBe(mine);

  const warn = vi.spyOn(console, "warn").mockReturnValue();
  thread.messages.push({ id: "question", role: "user", title: "You", content: "Hello", timestampLabel: "" });
  const { path } = host.getSessionEventLog(thread.id);
  // A folder at the path of the log makes writing the log fail, while the document can still be
  // saved.
  mkdirSync(path, { recursive: true });
  host.persist();
  host.persist();
  expect(storedState(folder).sessions[0].messages.at(-1).content).toBe("Hello");
  expect(warn).toHaveBeenCalledOnce();
  rmdirSync(path);
  // The log never got the message, so the new host has to fill it from the stored document.
  new CorvantaBackendHost(folder).persist();
  expect(readFileSync(path, "utf8")).toContain("Hello");
});

test("after its end the host begins nothing more, and the next one finds the running prompt interrupted", async () => {
  const { host, folder, turns, ask, begun } = openHost();
  const { id } = host.createSessionDraft(folder);
  await ask(id, "running");
  await ask(id, "waiting");
  await eventually(() => expect(begun()).toEqual(["running"]));
  host.dispose();
  // Ending the turn would normally let the waiting prompt begin; the pause of 20 ms gives it the
  // time to show that it doesn't.
  turns[0]!.end();
  await setTimeout(20);
  expect(begun()).toEqual(["running"]);
  expect(openHost(folder).statuses(id)).toMatchObject({ running: "paused" });
});

test("provider keys are sealed in the document, and outlive a start that can't open them", () => {
  const folder = createTestFolder();
  const encrypt = vi.fn((text: string) => Buffer.from(text).reverse());
  const decrypt = vi.fn((bytes: Uint8Array) => Buffer.from(bytes).reverse().toString());
  const start = () =>
    new CorvantaBackendHost(folder, undefined, { secretBox: createSecretBox({ available: true, encrypt, decrypt }) });
  const host = start();
  const [anthropic, ...others] = host.providerSettings.providers;
  host.providerSettings = host.providerService.updateSettings({
    ...host.providerSettings,
    activeProviderId: anthropic!.id,
    providers: [{ ...anthropic!, enabled: true, apiKey: "secret key" }, ...others],
  });
  host.persist();
  host.persist();
  // The count covers the change of settings and both saves: saving unchanged settings must not
  // seal the key anew.
  expect(encrypt).toHaveBeenCalledTimes(2);
  expect(readFileSync(stateFile(folder), "utf8")).not.toContain("secret key");

  decrypt.mockImplementation(() => {
    throw new Error("The person refused.");
  });
  const refused = start();
  expect(refused.providerSettings).toMatchObject({ activeProviderId: anthropic!.id, providers: { 0: { apiKey: "" } } });
  // This host holds an empty key in memory, and saving must not put that in place of the sealed
  // one, which the next start still needs.
  refused.persist();

  decrypt.mockImplementation((bytes) => Buffer.from(bytes).reverse().toString());
  // The document alone brings the key back when the providers' own file is lost.
  writeFileSync(join(folder, "provider-settings.json"), "lost");
  vi.spyOn(console, "warn").mockImplementationOnce(() => {});
  const next = start();
  expect(next.providerSettings.providers[0]).toMatchObject({ apiKey: "secret key" });
  expect(next.providerService.getSettings().providers[0]).toMatchObject({ apiKey: "secret key" });
});

test("keys that an earlier release stored in the clear are sealed by the first start that can", () => {
  const folder = createTestFolder();
  const files = [stateFile(folder), join(folder, "provider-settings.json")];
  const encrypt = vi.fn((text: string) => Buffer.from(text).reverse());
  const decrypt = (bytes: Uint8Array) => Buffer.from(bytes).reverse().toString();
  const start = () =>
    new CorvantaBackendHost(folder, undefined, { secretBox: createSecretBox({ available: true, encrypt, decrypt }) });
  start();
  for (const file of files) {
    const stored = JSON.parse(readFileSync(file, "utf8"));
    // The document nests the settings under providerSettings, while the providers' own file has
    // them at the top level.
    const { providers } = stored.providerSettings ?? stored;
    providers[0].apiKey = "secret key";
    writeFileSync(file, JSON.stringify(stored));
  }

  encrypt.mockImplementation(() => {
    throw new Error("The person refused.");
  });
  // A start and a save that can't seal must still keep the key, or the next start would have
  // nothing to seal.
  start().persist();
  encrypt.mockImplementation((text) => Buffer.from(text).reverse());
  // No persist() follows this start: opening the host is enough to seal the key in both files.
  expect(start().providerSettings.providers[0]).toMatchObject({ apiKey: "secret key" });
  for (const file of files) expect(readFileSync(file, "utf8")).not.toContain("secret key");
});
