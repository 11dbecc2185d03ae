import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestFolder, createTestHost, folderWith } from "../../test-host.fixture.ts";
import { findSkill } from "../registry/skill-entries.ts";
import { openSkillScreens, setSkillStatus, skillText } from "../skills.fixture.ts";
import { libraryPath } from "./library-files.ts";
import { readManifest } from "./manifest.ts";

vi.setConfig({ testTimeout: 240_000 });

const skillId = "personal-skill:report";
const version = (name: string) => folderWith({ "SKILL.md": skillText(name), "docs/notes.md": name });
const entriesOf = (folder: string) => (existsSync(folder) ? readdirSync(folder) : []);

async function createLibrary(installed: string | null) {
  const storage = createTestFolder();
  const root = createTestFolder();
  async function start() {
    const host = createTestHost(storage, { skillLibraryRoot: root });
    await host.skillManagement.recovered;
    return host;
  }
  if (installed) {
    const host = await start();
    await openSkillScreens(host).install(version(installed));
    await setSkillStatus(host, skillId, "disabled");
    await host.dispose();
  }
  return {
    root,
    start,
    journals: () => entriesOf(libraryPath(root, "transactions")).filter((name) => name.endsWith(".json")),
    /** Returns false when the change ended before it reached that step. */
    async killAt(step: number, change: string) {
      const program = join(import.meta.dirname, "killed-change.fixture.ts");
      const child = spawn(process.execPath, [program, root, `${step}`, change, version("new")], {
        stdio: "inherit",
      });
      const [code, signal] = await once(child, "exit");
      expect(signal ?? code).toBeOneOf(["SIGKILL", 0]);
      return signal !== null;
    },
  };
}

type Library = Awaited<ReturnType<typeof createLibrary>>;

/** Starts a host on the library, proves that the library is whole and usable, and returns the version that it held. */
async function versionAtNextStart(library: Library): Promise<string | null> {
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
    for (let wasKilled = true; wasKilled; ) {
      const library = await createLibrary(before);
      wasKilled = await library.killAt(found.length + 1, change);
      found.push(await versionAtNextStart(library));
    }
    const commit = found.indexOf(after);
    expect(commit).toBeGreaterThan(6);
    expect(found).toEqual(found.map((_, step) => (step < commit ? before : after)));
  },
);

/** Kills an update when its new package is in place and nothing is committed. */
async function killAfterPromotion(): Promise<Library> {
  const library = await createLibrary("old");
  await library.killAt(11, "update");
  expect(readFileSync(join(library.root, "report/docs/notes.md"), "utf8")).toBe("new");
  return library;
}

test("a recovery that is killed itself is finished by the start after it", async () => {
  // From its second step on: before the first, its claim has no name yet and takes a minute to count as dead.
  for (let step = 2, wasKilled = true; wasKilled; step++) {
    const library = await killAfterPromotion();
    wasKilled = await library.killAt(step, "recover");
    expect(await versionAtNextStart(library)).toBe("old");
  }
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
