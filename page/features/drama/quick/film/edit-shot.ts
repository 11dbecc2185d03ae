/*
 * Shows a dialog with the prompt, the subtitle and the references of one shot, and hands the
 * result to the host as a single edit. The fields are read from the form by their `name` when the
 * user saves, so the names in the template and in `save` must agree. The host answers with a
 * project id, which is then opened.
 */
import { html, nothing } from "lit-html";
import type { DramaProjectDocument, DramaShot } from "../../../../../shared/drama/project-records.ts";
import { openDialog } from "../../../../controls/floating/dialog.ts";
import { assetImage } from "../../asset-image.ts";
import { dramaFailureOf } from "../../error-text.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { t } from "./texts.ts";

/** Changes what one shot shows and says, and which of its references it keeps. */
export function editShot(screen: QuickScreen, film: DramaProjectDocument, shot: DramaShot): void {
  const { images, whileShown, onSaveShotEdits } = screen.options;
  // Follows the order of the film's revisions, not that of the shot. An id that the film doesn't
  // hold gets no checkbox and so is absent from the saved list.
  const references = film.assetRevisions.filter(({ id }) => shot.assetRevisionIds.includes(id));
  const textIn = (values: FormData, name: string) => String(values.get(name));

  async function save(values: FormData): Promise<void> {
    // The prompt loses its outer blanks, while the subtitle is passed on as typed. A form leaves
    // out unchecked boxes, so `getAll` yields the references that were kept, and an empty list if
    // there are none.
    const edit = {
      shotId: shot.id,
      prompt: textIn(values, "prompt").trim(),
      subtitle: textIn(values, "subtitle"),
      assetRevisionIds: values.getAll("reference").map(String),
    };
    // The assertion relies on the save button, which is disabled while the host offers no
    // `onSaveShotEdits`.
    const { id } = await screen.options.onSaveShotEdits!(film, [edit]);
    screen.options.onOpenProject?.(id);
  }

  openDialog({
    title: t("edit.title"),
    signal: whileShown?.(),
    content: html`<label class="field">
        <span class="label">${t("edit.prompt")}</span>
        <textarea class="input" name="prompt" rows="5" data-drama-quick-edit-prompt .value=${shot.prompt}></textarea>
      </label>
      <label class="field">
        <span class="label">${t("edit.subtitle")}</span>
        <textarea
          class="input"
          name="subtitle"
          rows="2"
          placeholder=${t("edit.subtitle.hint")}
          .value=${shot.subtitle ?? ""}
        ></textarea>
      </label>
      ${
        references.length > 0
          ? html`<div class="field" role="group" aria-label=${t("edit.references")}>
              <span class="label">${t("edit.references")}</span>
              <div class="drama-reference-choices">
                ${references.map(
                  (reference) =>
                    html`<label class="drama-reference-choice">
                      <span class="drama-frame">${assetImage(images, reference)}</span>
                      <input type="checkbox" name="reference" value=${reference.id} checked />
                      <span>${reference.name}</span>
                    </label>`,
                )}
              </div>
            </div>`
          : nothing
      }`,
    actions: [
      { answer: "cancel", label: t("cancel") },
      {
        answer: "save",
        label: t("edit.save"),
        // Trimmed as in `save`, so a prompt of nothing but blanks can't be saved.
        disabled: (values) => !onSaveShotEdits || !textIn(values, "prompt").trim(),
        run: (values) => dramaFailureOf(save(values)),
      },
    ],
  });
}
