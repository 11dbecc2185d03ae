/*
 * Draws the newest films and drafts below the composer, and a dialog with all films when there are
 * more than fit. The host's lists have the newest item last, so both places turn them round. They
 * share one film button and differ in what a click does: the dialog has to close itself before the
 * host opens the film.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaProjectDocument } from "../../../../../shared/drama/project-records.ts";
import { openDialog } from "../../../../controls/floating/dialog.ts";
import { assetImage } from "../../asset-image.ts";
import { dramaAction } from "../../look/action.ts";
import { filmCard } from "../../look/shot-frame.ts";
import { dramaStatusLabel } from "../../status-labels.ts";
import { active } from "../../studio/workspace.ts";
import { clipPicture } from "../film/local-film.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { t } from "./texts.ts";

/**
 * Counts for films and drafts separately, so up to six cards can appear. Only the number of films
 * decides whether the button for all is shown.
 */
const SHOWN = 3;

/** The newest films, also those of the professional canvas, and the newest drafts. */
export function recentFilms(screen: QuickScreen): TemplateResult {
  const { projects, drafts, onOpenProject, onOpenDraft } = screen.options;
  const isEmpty = projects.length === 0 && drafts.length === 0;
  return html`<section class="drama-group">
    <header>
      <h2>${t("films")}</h2>
      ${
        projects.length > SHOWN
          ? dramaAction({ label: t("films.all"), kind: "quiet", run: () => openAllFilms(screen) })
          : nothing
      }
    </header>
    ${isEmpty ? html`<p class="nothing">${t("films.none")}</p>` : nothing}
    <div class="drama-films">
      ${newest(projects, SHOWN).map((film) => filmButton(screen, film, () => onOpenProject?.(film.id)))}
      ${newest(drafts, SHOWN).map(
        (draft) =>
          html`<button type="button" class="drama-film" @click=${() => onOpenDraft?.(draft)}>
            ${filmCard({ icon: "file-text", title: draft.brief.slice(0, 20) || t("untitled"), detail: t("draft") })}
          </button>`,
      )}
    </div>
  </section>`;
}

function openAllFilms(screen: QuickScreen): void {
  // This may name the dialog before it is declared below, because it runs only on a click, when
  // the dialog exists.
  const open = ({ id }: DramaProjectDocument) => {
    dialog.close();
    screen.options.onOpenProject?.(id);
  };
  // The list is built once, on opening. toReversed makes a copy, so the host's own order stays as
  // it is.
  const dialog = openDialog({
    title: t("films"),
    className: "drama-wide",
    signal: screen.options.whileShown?.(),
    content: html`<div class="drama-films">
      ${screen.options.projects.toReversed().map((film) => filmButton(screen, film, () => open(film)))}
    </div>`,
    actions: [{ answer: "close", label: t("close") }],
  });
}

/**
 * slice copies the end of the list, so reverse can't disturb the host's array: 一, 二, 三, 四 with a
 * count of 3 gives 四, 三, 二. A shorter list comes back whole.
 */
const newest = <Item>(items: readonly Item[], count: number): Item[] => items.slice(-count).reverse();

function filmButton(screen: QuickScreen, film: DramaProjectDocument, open: () => void): TemplateResult {
  const { title, timeline, delivery, generationAttempts, assetRevisions } = film;
  // The delivered film comes first, then the first attempt that has an output.
  const made = delivery.outputUri ?? generationAttempts.find(({ outputUri }) => outputUri)?.outputUri;
  const picture = assetRevisions.find(({ mimeType }) => mimeType.startsWith("image/"));
  // Without a clip the first image among the film's assets is used. With neither, the card gets no
  // media.
  const media = made ? clipPicture(screen, made) : picture && assetImage(screen.options.images, picture);
  // Rounded to whole seconds, so 14_600 ms reads as 15.
  const length = t("seconds", { seconds: Math.round(timeline.durationMs / 1000) });
  const detail = active(film) ? `${length} · ${dramaStatusLabel("running")}` : length;
  return html`<button type="button" class="drama-film" @click=${open}>${filmCard({ media, title, detail })}</button>`;
}
