/*
 * Draws the heading that the review, progress and delivered screens share, with the actions for
 * the whole film. Renaming goes through a dialog of its own, whose `save` calls the host and opens
 * the project id it returns. Deleting and starting anew are passed straight to the host.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaProjectDocument } from "../../../../../shared/drama/project-records.ts";
import { dramaRatio } from "../../../../../shared/drama/reading-rules.ts";
import { quickShots } from "../../../../../shared/drama/shots-to-generate.ts";
import { openDialog } from "../../../../controls/floating/dialog.ts";
import { dramaFailureOf } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaHeading } from "../../look/screen.ts";
import { markDialog } from "../mark-dialog.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { t } from "./texts.ts";

/** Name, length and shape of a film, and what can be done with it as a whole. */
export function filmHead(screen: QuickScreen, film: DramaProjectDocument): TemplateResult {
  // The buttons for renaming and deleting appear only if the host supplies their callbacks. The
  // one for a new film is drawn regardless and does nothing without its callback.
  const { onRenameProject, onDeleteProject, onNewDraft } = screen.options;
  // Added up from the shots in milliseconds, then shown in seconds: three shots of 4000 ms give
  // 12. Without shots the sum is 0.
  const seconds = quickShots(film).reduce((sum, { durationMs }) => sum + durationMs, 0) / 1000;
  return html`<header class="drama-heading">
    ${dramaHeading({
      title: film.title,
      beside: onRenameProject
        ? dramaAction({
            ...{ label: t("rename"), icon: "pencil", iconOnly: true, marks: { "data-drama-quick-rename": "" } },
            run: () => openRenaming(screen, film),
          })
        : nothing,
      detail: t("facts", { seconds, ratio: dramaRatio(film) }),
      tools: html`${dramaAction({
        ...{ label: t("newFilm"), icon: "plus", kind: "quiet", marks: { "data-drama-quick-new": "" } },
        run: () => onNewDraft?.(),
      })}
      ${
        onDeleteProject
          ? dramaAction({
              ...{
                label: t("deleteFilm"),
                icon: "trash",
                iconOnly: true,
                marks: { "data-drama-project-delete": film.id },
              },
              run: () => onDeleteProject(film),
            })
          : nothing
      }`,
    })}
  </header>`;
}

function openRenaming(screen: QuickScreen, film: DramaProjectDocument): void {
  // Used both for the check and for saving, so the name that enables the button is exactly the one
  // that is sent.
  const nameIn = (values: FormData) => String(values.get("name")).trim();

  async function save(name: string): Promise<void> {
    // `filmHead` offers the renaming only when this callback exists, which is what the assertion
    // rests on.
    const { id } = await screen.options.onRenameProject!(film, name);
    screen.options.onOpenProject?.(id);
  }

  const dialog = openDialog({
    title: t("rename"),
    signal: screen.options.whileShown?.(),
    content: html`<input class="input" name="name" maxlength="120" aria-label=${t("name")} .value=${film.title} />`,
    actions: [
      { answer: "cancel", label: t("cancel") },
      {
        answer: "save",
        label: t("save"),
        // A name that is empty after trimming can't be saved.
        disabled: (values) => !nameIn(values),
        run: (values) => dramaFailureOf(save(nameIn(values))),
      },
    ],
  });
  markDialog(dialog, "rename-dialog", "rename-save");
  // Selects the old name, so that typing replaces it at once. The input can be found because the
  // dialog has already been built.
  dialog.form.querySelector("input")?.select();
}
