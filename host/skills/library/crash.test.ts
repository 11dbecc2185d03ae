import { execFile } from "node:child_process";
import { cpSync, existsSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { expect, test, vi } from "vitest";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { findSkill } from "../registry/skill-entries.ts";
import { openSkillScreens, setSkillStatus, skillText } from "../skills.fixture.ts";
import { libraryPath } from "./library-files.ts";
import { readManifest } from "./manifest.ts";

// Each test starts a process for every step at which it can be killed.
vi.setConfig({ testTimeout: 300_000 });

const skillId = "personal-skill:report";
const version = (name: string) => folderWith({ "SKILL.md": skillText(name), "docs/notes.md": name });
const entriesOf = (folder: string) => (existsSync(folder) ? readdirSync(folder) : []);

async function createLibrary(installed: string | null) {
  const storage = createTestFolder();
  const root = createTestFolder();
  async function startOn(folder: string) {
    const host = createTestHost(folder, { skillLibraryRoot: root });
    await host.skillManagement.recovered;
    return host;
  }
  if (installed) {
    const host = await startOn(storage);
    await openSkillScreens(host).install(version(installed));
    await setSkillStatus(host, skillId, "disabled");
    await host.dispose();
  }
  return {
    root,
    /** Every start finds the workbench as it was before the change. */
    start: () => startOn(copy(storage, createTestFolder())),
    journals: () => entriesOf(libraryPath(root, "transactions")).filter((name) => name.endsWith(".json")),
    /** Returns what a kill before each step of the change would leave, and last what the whole change leaves. */
    async statesDuring(change: string): Promise<string[]> {
      const copies = createTestFolder();
      const program = join(import.meta.dirname, "recorded-change.fixture.ts");
      await promisify(execFile)(process.execPath, [program, root, copies, change, version("new")]);
      return entriesOf(copies).map((_, index) => join(copies, `${index + 1}`));
    },
    /** In its own place, since journals and receipts name their paths. */
    restore(state: string) {
      rmSync(root, { recursive: true });
      copy(state, root);
    },
  };
}

function copy(from: string, to: string): string {
  cpSync(from, to, { recursive: true });
  return to;
}

type Library = Awaited<ReturnType<typeof createLibrary>>;

/** Starts a host on the library, proves that the library is whole and usable, and returns the version that it held. */
async function versionAtNextStart(library: Library, state: string): Promise<string | null> {
  library.restore(state);
  const host = await library.start();
  const skill = findSkill(host.getBootstrapData().skillRegistry, skillId);
  const folder = join(library.root, "report");
  expect([library.journals(), entriesOf(libraryPath(library.root, "staging"))]).toEqual([[], []]);
  expect(existsSync(folder)).toBe(skill !== undefined);
  const found = skill ? readFileSync(join(folder, "docs/notes.md"), "utf8") : null;
  if (skill) {
    await readManifest(folder);
    expect(skill).toMatchObject({ management: "managed", skillMarkdown: skillText(found!) });
  }
  if (found === "old") expect(skill?.status).toBe("disabled");

  // A lock whose holder died before it wrote its name is free after a minute.
  for (const name of entriesOf(libraryPath(library.root, "locks")))
    utimesSync(libraryPath(library.root, "locks", name), 0, 0);
  const receipt = await openSkillScreens(host).install(version("next"), { replaceSkillId: skill?.id });
  expect(receipt.loaded).toBe(true);
  await host.dispose();
  return found;
}

test.each([
  ["install", null, "new"],
  ["update", "old", "new"],
  ["remove", "old", null],
])(
  "%s: killed before any of its steps, the next start finds the old state or the new",
  async (change, before, after) => {
    const found: (string | null)[] = [];
    const library = await createLibrary(before);
    for (const state of await library.statesDuring(change)) found.push(await versionAtNextStart(library, state));
    const commit = found.indexOf(after);
    expect(commit).toBeGreaterThan(6);
    expect(found).toEqual(found.map((_, step) => (step < commit ? before : after)));
  },
);

/** Kills an update when its new package is in place and nothing is committed. */
async function killAfterPromotion(): Promise<Library> {
  const library = await createLibrary("old");
  library.restore((await library.statesDuring("update"))[10]!);
  expect(readFileSync(join(library.root, "report/docs/notes.md"), "utf8")).toBe("new");
  return library;
}

test("a recovery that is killed itself is finished by the start after it", async () => {
  // From its second step on: before the first, its claim has no name yet and takes a minute to count as dead.
  const library = await killAfterPromotion();
  const states = (await library.statesDuring("recover")).slice(1);
  expect(states.length).toBeGreaterThan(3);
  for (const state of states) expect(await versionAtNextStart(library, state)).toBe("old");
});

test("recovery removes no folder that the user has changed since", async () => {
  const library = await killAfterPromotion();
  const edited = join(library.root, "report/docs/notes.md");
  writeFileSync(edited, "mine");
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  await library.start();
  expect(String(warn.mock.lastCall)).toContain("SKILL_RECOVERY_TARGET_CHANGED");
  expect([readFileSync(edited, "utf8"), library.journals().length]).toEqual(["mine", 1]);
});
