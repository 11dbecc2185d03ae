/*
 * Saves a copy of a picture through the desktop's interface and tells how that went. Saving writes
 * its progress into the studio's maps, keyed by the picture's path, and draws again; the status
 * line reads those same maps.
 */
import { html, type TemplateResult } from "lit-html";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { t } from "./texts.ts";

/** What became of saving a picture, by the picture's path. A copy that was made counts more than a later attempt. */
export interface SaveAttempt {
  isRunning: boolean;
  message: string;
}

export async function savePromptCorvantaResult(studio: ImageStudio, { path, promptCorvanta }: ImageResultItem) {
  if (studio.saveAttempts.get(path)?.isRunning) return;
  const account = studio.imageAccountGeneration;
  const report = (attempt: SaveAttempt) => {
    // After a change of account the outcome is dropped, so it can't show up among another
    // account's results.
    if (account !== studio.imageAccountGeneration) return;
    studio.saveAttempts.set(path, attempt);
    studio.render(false);
  };
  report({ isRunning: true, message: "" });
  // Only the last dot splits the name: "a.b.png" gives "a.b" and ".png". With a task id of "t1"
  // the suggestion is "t1.png".
  const [, stem = "image", extension = ""] = /^(.*?)(\.[^.]*)?$/.exec(displayNameForPath(path)) ?? [];
  const suggestedName = `${promptCorvanta?.taskId ?? stem}${extension}`;
  try {
    const saved = await studio.page.api.savePromptCorvantaImage({ sourcePath: path, suggestedName });
    const isSaved = saved.filePath !== null && !saved.cancelled;
    // The copy's path is stored before the report, because the report draws the line that reads
    // it.
    if (isSaved && account === studio.imageAccountGeneration) {
      studio.promptCorvantaSavedPaths.set(path, saved.filePath!);
    }
    report({ isRunning: false, message: isSaved ? "" : t("saveCancelled") });
  } catch {
    report({ isRunning: false, message: t("saveFailed") });
  }
}

/** The line below a picture that tells where its copy lies. */
export function renderPromptCorvantaSavedStatus(studio: ImageStudio, path: string): TemplateResult | undefined {
  const message = studio.saveAttempts.get(path)?.message;
  if (message) return html`<span role="status">${message}</span>`;
  const saved = studio.promptCorvantaSavedPaths.get(path);
  if (!saved) return undefined;
  return html`<span role="status">
    <span data-tooltip=${saved}>${t("saved", { name: displayNameForPath(saved) })}</span>
    <button type="button" class="text-action" data-prompt-reveal-saved @click=${() => studio.page.reveal(saved)}>
      ${t("reveal")}
    </button>
  </span>`;
}
