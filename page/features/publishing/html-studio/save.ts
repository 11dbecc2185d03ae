import { displayNameForPath } from "../../../../shared/paths.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { applySplices, splicesFor } from "./editor/serialize.ts";
import { loadPreview } from "./preview.ts";
import { saveIntoProject } from "./rebuild.ts";
import type { Studio } from "./studio.ts";
import { t } from "./texts.ts";

/** The preview stays as it is, so that the user goes on in the same place. */
export async function saveHtmlStudioEdit(studio: Studio): Promise<void> {
  const { edits, page } = studio;
  if (!page || !edits.isUnsaved || studio.saving) return;
  studio.saving = true;
  studio.say();
  try {
    if (studio.savesIntoProject) return await saveIntoProject(studio, page);
    const { last } = edits;
    const html = applySplices(page.source, splicesFor(page.numbered, edits.changes));
    const saved = await studio.api.saveHtmlStudioEdit({ sourceHtmlPath: studio.activeSourcePath, html });
    edits.noteSaved(last);
    const { editableHtmlPath, digest, earlierHtmlPath, isOriginalChanged } = saved;
    Object.assign(studio, { lastSaved: saved, activeSourcePath: editableHtmlPath, digest } satisfies Partial<Studio>);
    // Another place for the edits no longer comes into question.
    studio.isWarned = true;
    if (earlierHtmlPath) showToast(t("earlierKept", { name: displayNameForPath(earlierHtmlPath) }));
    if (isOriginalChanged) showToast(t("originalChanged"), "warning");
  } catch (error) {
    studio.say("saveFailed", errorReason(error));
  } finally {
    studio.saving = false;
    studio.render();
  }
}

/** Unsaved changes disable everything that leads to another page, also when they can't be saved. */
export async function discardChanges(studio: Studio): Promise<void> {
  const answer = await askInDialog({
    title: t("discardQuestion"),
    actions: [
      { answer: "keep", label: t("keep") },
      { answer: "discard", label: t("discard"), danger: true },
    ],
  });
  if (answer === "discard") await loadPreview(studio);
}
