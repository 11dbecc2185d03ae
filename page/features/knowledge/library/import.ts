// Taking files into the import folder, looking into it, and clearing its records.
import { isPromotable } from "../../../../shared/knowledge/sources.ts";
import type { Workspace } from "../workspace.ts";
import { setFilter, whileBusy } from "./library-state.ts";
import { countSources } from "./source-counts.ts";

/**
 * Both tables have the same four keys, so importChosen can work with either one.
 */
const fromFiles = {
  choose: "chooseFiles",
  none: "noFilesChosen",
  working: "normalizingFiles",
  failed: "filesFailed",
} as const;
const fromFolder = {
  choose: "chooseFolder",
  none: "noFolderChosen",
  working: "normalizingFolder",
  failed: "folderFailed",
} as const;

export function importLlmWikiSources(workspace: Workspace): Promise<void> {
  return importChosen(workspace, fromFiles, () => workspace.page.api.pickLlmWikiSourceFiles());
}

export function importLlmWikiSourceFolder(workspace: Workspace): Promise<void> {
  // The folder picker yields one path or nothing, while importChosen wants a list. An empty list
  // stands for nothing chosen, as it does for files.
  return importChosen(workspace, fromFolder, async () => {
    const folder = await workspace.page.api.pickLlmWikiSourceFolder();
    return folder ? [folder] : [];
  });
}

function importChosen(
  workspace: Workspace,
  texts: typeof fromFiles | typeof fromFolder,
  choose: () => Promise<string[]>,
) {
  // The sources count as busy from the moment the picker opens, so a second import can't be
  // started from a disabled button meanwhile.
  return whileBusy(workspace, [texts.choose], async (work) => {
    try {
      const paths = await choose();
      if (paths.length === 0) return workspace.say(texts.none);
      // The label is changed on the same object that whileBusy stored. Putting a new object into
      // the library would break its identity check at the end, and the sources would stay busy.
      work.label = [texts.working, { count: paths.length }];
      await normalizeSelectedLlmWikiSources(workspace, paths);
    } catch (error) {
      workspace.fail(texts.failed, error);
    }
  });
}

async function normalizeSelectedLlmWikiSources(workspace: Workspace, paths: string[]): Promise<void> {
  workspace.say("normalizing", { count: paths.length });
  const imported = await workspace.page.api.normalizeLlmWikiSources({ paths });
  workspace.sourceSnapshot = imported;
  const promotable = imported.sources.filter(isPromotable).length;
  // Going to "all" also ends batch mode, while going to "promotable" keeps it and its ticks.
  setFilter(workspace.library, promotable > 0 ? "promotable" : "all");
  const counts = countSources(imported);
  const { processed, remaining } = imported;
  // One message wins, in this order: stopped early, files skipped, issues, plain success. With 40
  // processed, 10 remaining and 3 skipped, only the 40 and the 10 are reported.
  if (remaining > 0) workspace.succeed("importStopped", { processed, remaining });
  else if (imported.skipped > 0) workspace.succeed("unchanged", { ...counts, skipped: imported.skipped, promotable });
  else workspace.succeed(counts.issues > 0 ? "normalizedWithIssues" : "normalized", counts);
}

export async function requestLlmWikiFeishuImport(workspace: Workspace): Promise<void> {
  const { page } = workspace;
  const restore = () => workspace.focus("#knowledge-import");
  try {
    const isConnected = await page.requestFeishuAccount("doz-ariz.feishu-import", restore, () => workspace.isOpen);
    if (isConnected) page.startWithSkill("feishu-doc");
  } catch (error) {
    workspace.fail("feishuFailed", error);
  }
}

export async function openLlmWikiSourcesFolder(workspace: Workspace): Promise<void> {
  try {
    workspace.say((await workspace.page.api.openLlmWikiSourcesFolder()) ? "sourcesOpened" : "sourcesNotOpened");
  } catch (error) {
    workspace.fail("sourcesFolderFailed", error);
  }
}

export function clearInactiveLlmWikiSources(workspace: Workspace, sourceIds: string[]): Promise<void> {
  return whileBusy(workspace, ["clearing", { count: sourceIds.length }], async () => {
    try {
      const snapshot = await workspace.page.api.clearLlmWikiSourceRecords({ sourceIds });
      workspace.sourceSnapshot = snapshot;
      // Empties the set but keeps it, so batch mode goes on without ticks for records that may be
      // gone. After a failure this line isn't reached, and both the ticks and the old snapshot
      // stay.
      workspace.library.batch?.clear();
      // Counts what the host says it cleared, which may differ from the number asked for in the
      // busy label.
      workspace.succeed(snapshot.cleared > 0 ? "cleared" : "nothingToClear", { count: snapshot.cleared });
    } catch (error) {
      workspace.fail("clearFailed", error);
    }
  });
}
