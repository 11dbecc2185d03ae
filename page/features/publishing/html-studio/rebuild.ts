/*
 * Sends the edits made on the page to the project that builds it, and shows what came of it.
 * saveIntoProject turns the edits into pairs of old and new text, changeProject hands them to the
 * host and may send them a second time after a question, and settle picks the message or the new
 * preview for the result. The studio object carries the state between these steps: the building
 * flag, the preview token and the edits, which stay in place until a preview is loaded again.
 */
import { RUN_STOPPED } from "../../../../shared/publishing/runs.ts";
import type {
  HtmlStudioChanges,
  HtmlStudioRebuild,
  SourceChange,
} from "../../../../shared/publishing/source-changes.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { showEdits } from "./editing.ts";
import type { StudioPage } from "./editor/preview-document.ts";
import type { SourceChanges } from "./editor/source-records.ts";
import { loadPreview } from "./preview.ts";
import type { Studio } from "./studio.ts";
import { type TextKey, t } from "./texts.ts";

/** Changes the source of a page that its scripts draw again, and builds it. The edits stay on the page if that fails. */
export async function saveIntoProject(studio: Studio, page: StudioPage): Promise<void> {
  // Both are read before the build is awaited, because the user may have another page in the
  // preview by the time it ends.
  const { activeSourcePath: sourceHtmlPath, previewToken } = studio;
  // Reads the edits before editing is switched off, as pairs that can be looked up in source
  // files.
  const changes = changesOf(page, studio.edits.changes);
  // Each edit may have been undone.
  if (changes.texts.length + changes.pictures.length === 0) return loadPreview(studio);
  // What was typed during the build would be lost with it.
  studio.postEditorCommand({ type: "set-editing", editing: false });
  // Without a selected image canReplace is false, so the floating button goes at the next render,
  // which changeProject starts.
  Object.assign(studio, { editing: false, selectedImageId: "" } satisfies Partial<Studio>);
  try {
    const result = await changeProject(studio, { sourceHtmlPath, ...changes });
    // A different token means that a newer load has begun, so the result belongs to a page that is
    // no longer in the preview and is dropped.
    if (previewToken === studio.previewToken) settle(studio, sourceHtmlPath, result);
  } catch (error) {
    const reason = errorReason(error);
    // A stopped run is no failure. Everything else goes up to saveHtmlStudioEdit, which words it
    // as a failed save.
    if (reason !== RUN_STOPPED) throw error;
    studio.say("buildStopped");
  }
}

/** Asks first where more would change on the page than was edited. */
async function changeProject(studio: Studio, changes: HtmlStudioChanges): Promise<HtmlStudioRebuild> {
  // Set and rendered before the request starts. The finally below clears it on failure too, and
  // before the question appears, so the panel doesn't show a build while it waits for an answer.
  studio.isBuilding = true;
  studio.render();
  const result = await studio.api.changeHtmlStudioProject(changes).finally(() => {
    studio.isBuilding = false;
    studio.render();
  });
  if (result.status !== "shown-again") return result;
  const answer = await askInDialog({
    title: t("alikeTitle", result),
    text: t("alike", result),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "change", label: t("changeAll") },
    ],
  });
  // The second request carries changesAlike, the user's consent. With another answer the
  // "shown-again" result is returned as it is, and settle then shows the edits again.
  return answer === "change" ? changeProject(studio, { ...changes, changesAlike: true }) : result;
}

/**
 * Refusals leave the preview alone, so the edits survive them. Only the last branch, a finished
 * build, loads the page anew.
 */
function settle(studio: Studio, sourceHtmlPath: string, result: HtmlStudioRebuild): void {
  if (result.status === "unplaced") refuse(studio, "unplaced", result.text);
  else if (result.status === "build-failed") refuse(studio, "buildFailed", result.output);
  else if (result.status === "page-unchanged") refuse(studio, "pageUnchanged");
  else if (result.status === "shown-again") showEdits(studio);
  else {
    // The build wrote to the page's own path, so that path counts as the saved file, and
    // activeSourcePath needs no change.
    studio.lastSaved = { editableHtmlPath: sourceHtmlPath };
    showToast(t("builtFrom", { name: result.changedFiles.join(", ") }));
    // Not awaited: the save ends while the new preview is still loading.
    void loadPreview(studio);
  }
}

/** A page that isn't redrawn can still be saved as a copy, or the user is asked again at the next edit. */
function refuse(studio: Studio, key: TextKey, reason = ""): void {
  if (studio.isRedrawn) studio.say(key, reason);
  else {
    // With isRedrawn false, clearing prefersProject makes savesIntoProject false, so the next save
    // writes a copy.
    Object.assign(studio, { prefersProject: false, isWarned: false } satisfies Partial<Studio>);
    studio.say("notIntoProject", t(key, { reason }));
  }
}

/**
 * Describes each edit by its old text and its place among equal ones. With the texts "Buy",
 * "Home", "Buy", changing index 2 to "Order" gives from "Buy", to "Order", position 1 and count 2.
 */
function changesOf({ numbered, title }: StudioPage, { texts, pictures }: SourceChanges) {
  const readings = numbered.texts.map(({ text }) => text.trim());
  const addresses = numbered.pictures.map(({ address }) => address);
  // The map's keys are indexes into originals, so that list must keep the page's order and its
  // blanks. Filtering it beforehand would shift the places.
  function changesAmong(originals: string[], changed: Map<number, string>): SourceChange[] {
    // An index without an original, or one whose text is empty after trimming, yields no change,
    // as there would be nothing to look for in the source.
    return [...changed].flatMap(([index, to]) => {
      const from = originals[index];
      if (!from) return [];
      const alike = originals.flatMap((original, place) => (original === from ? place : []));
      return { from, to, position: alike.indexOf(index), count: alike.length, isTitle: title.trim() === from };
    });
  }
  return {
    texts: changesAmong(readings, texts),
    pictures: changesAmong(addresses, pictures),
  } satisfies Partial<HtmlStudioChanges>;
}
