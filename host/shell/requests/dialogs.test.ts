/*
 * Runs the pickers, the skill dialog and the opening of the sources folder against small fakes of
 * the desktop. One table of chosen paths goes through all four ways of picking, and a temporary
 * folder on the disk shows that the sources folder exists by the time it is opened.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Dialogs } from "../../../desktop/desktop-runtime.ts";
import { createTestFolder } from "../../test-host.fixture.ts";
import { createKnowledgeSourcePickers, createSkillDialogs, openKnowledgeSourcesFolder } from "./dialogs.ts";

const mainWindow = { window: undefined };

test.each([
  [
    { files: ["/a.md", "/b.pdf"], folder: ["/notes"] },
    { files: ["/a.md", "/b.pdf"], folder: "/notes", directory: "/notes", zip: "/a.md" },
  ],
  [
    { files: [], folder: [] },
    { files: [], folder: null, directory: null, zip: null },
  ],
])("the chosen paths %j are answered", async (chosen, answered) => {
  // Answers by the `select` of the options alone, so picking a ZIP, which asks for files, gets the
  // same two files and keeps the first, "/a.md".
  const dialogs = { open: async ({ select }) => chosen[select] } as Partial<Dialogs> as Dialogs;
  const pickers = createKnowledgeSourcePickers(dialogs, mainWindow);
  const pickSkillSource = createSkillDialogs(dialogs, mainWindow).select;
  expect({
    files: await pickers.pickLlmWikiSourceFiles(),
    folder: await pickers.pickLlmWikiSourceFolder(),
    directory: await pickSkillSource("directory"),
    zip: await pickSkillSource("zip"),
  }).toEqual(answered);
});

test("the folder of the knowledge sources is made before it is shown", async () => {
  const vaultPath = createTestFolder();
  // An empty text means success, so this succeeds only if the folder is already on the disk when
  // it is called.
  const openPath = async (path: string) => (existsSync(path) ? "" : "There is no such folder.");
  await expect(openKnowledgeSourcesFolder({ openPath }, { sourcesPath: null, vaultPath })).resolves.toBe(true);
  expect(existsSync(join(vaultPath, ".sources"))).toBe(true);
  const failing = { openPath: async () => "No file manager" };
  await expect(openKnowledgeSourcesFolder(failing, { vaultPath })).resolves.toBe(false);
});
