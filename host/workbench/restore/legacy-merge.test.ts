/*
 * Runs the merge of two workbench states on real files in a new folder for each test, and checks
 * both what it returns and what then lies on disk. One test follows a full merge and a second
 * call, the next the cases that must change nothing, and another a merge whose marker has gone.
 * The last checks the matching by key alone, without files.
 */
import { copyFileSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { type LegacyMergeOptions, mergeByKey, recoverLegacyWorkbenchState } from "./legacy-merge.ts";

let folder: string;
let options: LegacyMergeOptions;

beforeEach(() => {
  folder = createTestFolder();
  const file = (...names: string[]) => join(folder, ...names);
  mkdirSync(file("old"));
  options = {
    canonicalFile: file("state", "workbench-state.json"),
    legacyFile: file("old", "workbench-state.json"),
    markerFile: file("state", "legacy-merge.json"),
    canonicalBackupFile: file("state", "before-merge.json"),
  };
});

const legacy = {
  activeProject: { name: "old", path: "/old" },
  preferences: { theme: "light" },
  recentProjects: [{ name: "old", path: "/old" }],
  sessions: [
    { id: "both", title: "As it was" },
    { id: "legacy", title: "Older" },
  ],
};
const canonical = {
  activeProject: { name: "new", path: "/new" },
  preferences: { theme: "dark" },
  recentProjects: [
    { name: "new", path: "/new" },
    { name: "old", path: "/old/", hasSession: true },
  ],
  sessions: [
    { id: "canonical", title: "Newer" },
    { id: "both", title: "As it is" },
  ],
  velmoraMediaReceipts: { schemaVersion: 1, receipts: [] },
};

const store = (file: string, content: unknown) => {
  mkdirSync(join(file, ".."), { recursive: true });
  writeFileSync(file, typeof content === "string" ? content : JSON.stringify(content));
};
const stored = (file: string) => JSON.parse(readFileSync(file, "utf8"));

test("the threads of both are kept, the present ones winning, and only once", () => {
  store(options.legacyFile, legacy);
  store(options.canonicalFile, canonical);
  const counts = { legacySessionCount: 2, canonicalSessionCount: 2, mergedSessionCount: 3 };
  expect(recoverLegacyWorkbenchState(options)).toEqual({ status: "completed", ...counts });
  // The older active project wins, as it is not among the members taken from the present state.
  // "/old" and "/old/" give the same key, so the present entry takes the first place in the
  // projects.
  expect(stored(options.canonicalFile)).toEqual({
    activeProject: legacy.activeProject,
    preferences: canonical.preferences,
    recentProjects: [canonical.recentProjects[1], canonical.recentProjects[0]],
    recentSessions: [],
    sessions: [canonical.sessions[1], legacy.sessions[1], canonical.sessions[0]],
  });
  expect(stored(options.canonicalBackupFile)).toEqual(canonical);
  expect(stored(options.markerFile)).toEqual({ version: 1, completedAt: expect.any(String), ...counts });
  expect(stored(options.legacyFile)).toEqual(legacy);

  // The marker stops this call before the new older file is read, so "third" is not added and the
  // merged count is that of the 3 present threads.
  store(options.legacyFile, { sessions: [{ id: "third" }] });
  expect(recoverLegacyWorkbenchState(options)).toMatchObject({ status: "already-completed", mergedSessionCount: 3 });
});

test.for([
  ["same-path", () => Object.assign(options, { legacyFile: options.canonicalFile })],
  ["legacy-missing", () => rmSync(options.legacyFile)],
  ["legacy-invalid", () => store(options.legacyFile, "[]")],
] as const)("%s leaves everything as it is", ([status, prepare]) => {
  store(options.legacyFile, legacy);
  store(options.canonicalFile, canonical);
  prepare();
  expect(recoverLegacyWorkbenchState(options)).toMatchObject({ status, canonicalSessionCount: 2 });
  expect(readdirSync(join(folder, "state"))).toEqual(["workbench-state.json"]);
  expect(stored(options.canonicalFile)).toEqual(canonical);
});

test("a merge that has to be repeated backs up what is there by then, beside the first backup", () => {
  store(options.legacyFile, legacy);
  store(options.canonicalFile, "unreadable");
  recoverLegacyWorkbenchState(options);
  rmSync(options.markerFile);
  // Puts the damaged content back, so that the second merge finds a backup equal to it and makes
  // no other: the folder holds the state, the marker and one backup.
  copyFileSync(options.canonicalBackupFile, options.canonicalFile);
  recoverLegacyWorkbenchState(options);
  expect(readdirSync(join(folder, "state"))).toHaveLength(3);

  // By now the state is the merged one, which differs from the first backup, so its copy goes to
  // the name with "-2".
  rmSync(options.markerFile);
  recoverLegacyWorkbenchState(options);
  expect(readFileSync(options.canonicalBackupFile, "utf8")).toBe("unreadable");
  expect(stored(join(folder, "state", "before-merge-2.json")).sessions).toHaveLength(2);
});

test("items are matched by their keys and keep the older order", () => {
  // The key is the first letter: "b2" takes the place of "b1", and "c2", which only the present
  // list has, comes last though it stood first there.
  expect(mergeByKey(["a1", "b1"], ["c2", "b2"], (item) => item[0])).toEqual(["a1", "b2", "c2"]);
});
