import { displayNameForPath } from "../../../../shared/paths.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import type { EditorMessage } from "./editor/protocol.ts";
import { loadPreview } from "./preview.ts";
import { saveIntoProject } from "./rebuild.ts";
import type { Studio } from "./studio.ts";
import { t } from "./texts.ts";

const serializationTimeoutMs = 10_000;

export async function saveHtmlStudioEdit(studio: Studio): Promise<void> {
  if (!studio.hasUnsavedChanges || studio.saving) return;
  studio.saving = true;
  studio.say();
  try {
    const message = await requestSerializedHtml(studio);
    if (studio.savesIntoProject) return await saveIntoProject(studio, message);
    const { html } = message;
    const savedChanges = studio.changeCount;
    studio.lastSaved = await studio.api.saveHtmlStudioEdit({ sourceHtmlPath: studio.editSourcePath, html });
    const { editableHtmlPath, earlierHtmlPath } = studio.lastSaved;
    studio.activeSourcePath = editableHtmlPath;
    if (earlierHtmlPath) showToast(t("earlierKept", { name: displayNameForPath(earlierHtmlPath) }));
    // What was typed while the host wrote exists only in the frame.
    if (studio.changeCount === savedChanges) void loadPreview(studio);
  } catch (error) {
    studio.say("saveFailed", errorReason(error));
  } finally {
    studio.saving = false;
    studio.render();
  }
}

async function requestSerializedHtml(studio: Studio): Promise<EditorMessage & { html: string }> {
  if (studio.pendingSerialization) throw new Error("HTML Studio is already preparing a save.");
  const { source = "" } = studio.page ?? {};
  if (!studio.postEditorCommand({ type: "serialize", source })) throw new Error("Unable to reach the current preview.");
  const answer = Promise.withResolvers<EditorMessage>();
  const giveUp = () => answer.reject(new Error("HTML Studio save timed out."));
  const timer = setTimeout(giveUp, serializationTimeoutMs * studio.patience);
  studio.pendingSerialization = answer.resolve;
  try {
    const message = await answer.promise;
    const { html } = message;
    if (typeof html !== "string" || !html.trim()) throw new Error("The preview returned empty HTML.");
    return { ...message, html };
  } finally {
    clearTimeout(timer);
    studio.pendingSerialization = null;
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
