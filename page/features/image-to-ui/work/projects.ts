/*
 * Carries out what the user does with projects and versions, from opening the panel to saving,
 * exporting and previewing. Entering runs in a fixed order: the environment is checked, the
 * projects are listed, and then an interrupted order or job is taken up. Actions that would
 * replace the page in the editor first ask whether unsaved changes may be lost. Reading,
 * importing, saving, exporting and previewing run under the busy flag, so that they can't overlap,
 * and if such a call fails, the workbench has already told the user and the function simply stops.
 */
import type { ImageToUiRevision } from "../../../../shared/image-to-ui/documents.ts";
import { t } from "../texts.ts";
import { followInterruptedJob } from "./generation.ts";
import { forgetCode } from "./kept-code.ts";
import { refillForm } from "./last-order.ts";
import type { Workbench } from "./workbench.ts";

/** Checks whether everything is in place, then lists the projects. */
export async function openWorkbench(workbench: Workbench): Promise<void> {
  const visit = workbench.environment.begin();
  if (await workbench.environment.load(visit)) await enterWorkbench(workbench, visit);
}

export async function installRuntime(workbench: Workbench): Promise<void> {
  if (await workbench.environment.install()) await enterWorkbench(workbench, workbench.environment.begin());
}

async function enterWorkbench(workbench: Workbench, visit: number): Promise<void> {
  // Once the visit is no longer current, its answer is dropped and a failure goes unmentioned.
  const isWanted = () => workbench.environment.isCurrent(visit);
  const listed = await workbench.ask(() => workbench.api.list(), "listFailed", isWanted);
  if (!isWanted()) return;
  // A failed listing leaves the earlier list in place and doesn't stop the steps below.
  if (listed) workbench.projects = listed.value;
  workbench.changed();
  const order = workbench.document ? undefined : workbench.tools.interruptedAssetOrder;
  if (order?.documentId) await showResult(workbench, order);
  else await followInterruptedJob(workbench, isWanted);
  void workbench.tools.findAsset();
}

export async function readDocument(workbench: Workbench, documentId: string): Promise<void> {
  if (workbench.isBusy || !(await workbench.mayLoseChanges("loseBySwitchingProject"))) return;
  await workbench.whileBusy(async () => {
    const read = await workbench.ask(() => workbench.api.read({ documentId }), "readFailed");
    if (!read) return;
    workbench.status = { text: "", tone: "neutral" };
    workbench.showDocument(read.value);
  });
}

export async function chooseRevision(workbench: Workbench, revision: ImageToUiRevision): Promise<void> {
  if (workbench.isBusy || revision === workbench.revision) return;
  if (!(await workbench.mayLoseChanges("loseBySwitchingVersion"))) return;
  workbench.showRevision(revision);
  workbench.say(t("versionShown"));
}

export async function startProject(workbench: Workbench): Promise<void> {
  if (workbench.isBusy || !(await workbench.mayLoseChanges("loseByNewProject"))) return;
  // Read before the version is cleared below, so a new project starts with the stack of the one
  // just left.
  workbench.stack = workbench.revision?.generation?.stack ?? workbench.stack;
  workbench.document = null;
  workbench.tab = "preview";
  workbench.status = { text: "", tone: "neutral" };
  workbench.dropInputs();
  // The document is already null here, so the texts typed for a new project are restored, not
  // those of the one just left. refillForm has to follow, since it leaves a form alone that holds
  // any text but the last order's.
  workbench.showRevision(null, true);
  refillForm(workbench);
}

export async function importProject(workbench: Workbench): Promise<void> {
  if (workbench.isBusy || !(await workbench.mayLoseChanges("loseByImport"))) return;
  await workbench.whileBusy(async () => {
    const imported = await workbench.ask(() => workbench.api.importHtml(), "importFailed");
    if (!imported?.value) return;
    workbench.status = { text: "", tone: "neutral" };
    workbench.showDocument(imported.value);
  });
}

export async function saveRevision(workbench: Workbench): Promise<void> {
  const { document, revision, html, tab } = workbench;
  if (!document || !revision || !workbench.isDirty) return workbench.say(t("nothingToSave"));
  await workbench.whileBusy(async () => {
    const request = { documentId: document.id, parentRevisionId: revision.id, html };
    const saved = await workbench.ask(() => workbench.api.saveRevision(request), "saveFailed");
    if (!saved) return;
    // The kept edits are stored under the version still shown; once showDocument has moved on to
    // the newest one, the key would name another.
    forgetCode(workbench);
    workbench.showDocument(saved.value, tab);
    workbench.say(t("versionSaved"), "success");
  });
}

export async function exportHtml(workbench: Workbench): Promise<void> {
  const { document, revision } = workbench;
  if (!document || !revision) return;
  // The request names only ids, so the host would not be given the unsaved edits.
  if (workbench.isDirty) return workbench.say(t("saveBeforeExport"));
  await workbench.whileBusy(async () => {
    const request = { documentId: document.id, revisionId: revision.id };
    const exported = await workbench.ask(() => workbench.api.exportHtml(request), "exportFailed");
    if (exported?.value) workbench.say(t("htmlExported"), "success");
    else if (exported) workbench.say(t("htmlNotExported"));
  });
}

export async function openInteractivePreview(workbench: Workbench): Promise<void> {
  const { document, revision, revisionKey } = workbench;
  if (!document || !revision || workbench.isDirty) return;
  await workbench.whileBusy(async () => {
    const request = { documentId: document.id, revisionId: revision.id };
    const opened = await workbench.ask(() => workbench.api.openPreview(request), "previewFailed");
    if (!opened) return;
    // Uses the key read before the call, so the mark goes to the version that was opened even if
    // another is shown by now.
    if (opened.value) workbench.previewed.add(revisionKey);
    workbench.say(t(opened.value ? "previewOpened" : "previewNotOpened"));
  });
}

/** Resolves to false if exactly this version can't be shown. */
export async function showResult(
  workbench: Workbench,
  { documentId, revisionId }: { documentId: string | null; revisionId?: string | null },
): Promise<boolean> {
  if (!documentId) return true;
  // Without a version id, the comparison fails for any shown version, so the project is read
  // afresh.
  if (workbench.document?.id !== documentId || workbench.revision?.id !== revisionId) {
    await readDocument(workbench, documentId);
  }
  // The read may have been refused, declined by the user or failed, so what is really shown
  // decides.
  if (workbench.document?.id !== documentId) return false;
  if (!revisionId) return true;
  const revision = workbench.document.revisions.find(({ id }) => id === revisionId);
  if (!revision) {
    workbench.say(t("resultGone"), "error");
    return false;
  }
  if (revision !== workbench.revision) workbench.showRevision(revision);
  return true;
}

/** Asked before the user closes the panel or goes elsewhere. A generation goes on without it. */
export function mayClose(workbench: Workbench): boolean | Promise<boolean> {
  if (workbench.isBusy && !workbench.job) {
    workbench.say(t("waitToClose"));
    return false;
  }
  if (!workbench.isDirty) return true;
  return workbench.mayLoseChanges("loseByClosing").then((mayClose) => {
    // The discarded edits are already forgotten, so showing the same version again puts the saved
    // page back and clears the dirty flag.
    if (mayClose) workbench.showRevision(workbench.revision);
    return mayClose;
  });
}
