/*
 * Checks the dialogs for choosing documents, the opening of the sources folder and the notice that
 * a running import holds back an update. The test desktop hands out the answers queued in it and
 * keeps the dialogs and opened paths for comparison.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestDesktop } from "../../../test-desktop.fixture.ts";
import { folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { openLlmWikiSourcesFolder, pickLlmWikiSourceFiles, pickLlmWikiSourceFolder } from "./pickers.ts";

test("the pickers follow the page's language", async () => {
  const desktop = createTestDesktop();
  const host = createTestHost(undefined, { desktop });
  // Only the file picker has an answer waiting, so the folder picker comes back with null.
  desktop.answers.push(["/a.md", "/b.pdf"]);
  await expect(pickLlmWikiSourceFiles(host)).resolves.toEqual(["/a.md", "/b.pdf"]);
  // The language changes between two calls on one host, which shows that the texts are chosen at
  // each call.
  await host.updateDesktopPreferences({ language: "en-US" });
  await expect(pickLlmWikiSourceFolder(host)).resolves.toBeNull();
  expect(desktop.dialogs).toMatchObject([{ buttonLabel: "导入资料" }, { buttonLabel: "Import folder" }]);
});

test("the folder of the sources is made before it is shown", async () => {
  const desktop = createTestDesktop();
  const host = createTestHost(undefined, { desktop });
  await expect(openLlmWikiSourcesFolder(host)).resolves.toBe(true);
  expect(desktop.opened).toEqual([join(host.knowledgeBaseVaultDir, ".sources")]);
});

test("an update waits for a running import", async () => {
  const host = createTestHost();
  const waitsFor = () => host.getDesktopUpdateInstallActivity().unsafeBackgroundTasks;
  // Not awaited yet, because the activity has to be read while the import is still running.
  const imported = host.normalizeLlmWikiSources({ paths: [folderWith({ "a.md": "# A" })] });
  expect(waitsFor()).toEqual(["知识库正在导入资料"]);
  await imported;
  expect(waitsFor()).toEqual([]);
});
