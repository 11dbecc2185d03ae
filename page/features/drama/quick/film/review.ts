/*
 * Shows the written shots with an edit button each, before anything is ordered. The footer has two
 * forms, chosen by whether `failure` is undefined: either the count, a hint and the way into
 * `confirmGeneration`, or the reason and a button that plans the same film again. Going back to
 * the idea is possible in both, provided the host supports it.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaProjectDocument } from "../../../../../shared/drama/project-records.ts";
import { quickShots, shotsToGenerate } from "../../../../../shared/drama/shots-to-generate.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaNote } from "../../look/screen.ts";
import { hint } from "../hints.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { confirmGeneration } from "./confirm-generation.ts";
import { editButton } from "./edit-button.ts";
import { filmStyle } from "./film-style.ts";
import { filmHead } from "./head.ts";
import { retryPlanning } from "./planning.ts";
import { filmShot } from "./shot-card.ts";
import { t } from "./texts.ts";

/** The three shots before they are paid for. `failure` is why the AI hasn't written them. */
export function reviewScreen(screen: QuickScreen, film: DramaProjectDocument, failure?: string): TemplateResult {
  const { onEditIdea } = screen.options;
  // Comes from the same function, again without `retry`, as the list in `confirmGeneration`, so
  // the number on the button matches the one in the dialog as long as the film is the same.
  const count = shotsToGenerate(film).length;
  return html`<section class="drama-quick-review">
    ${filmHead(screen, film)}
    ${film.brief === film.title ? nothing : html`<p class="drama-story">${film.brief}</p>`}
    <div class="drama-shots" style=${filmStyle(film)}>
      ${quickShots(film).map((shot, index) => {
        return filmShot(screen, film, { shot, index, actions: editButton(screen, film, shot) });
      })}
    </div>
    <footer class="drama-next">
      ${
        failure === undefined
          ? html`<p><b>${t("review.title")}</b><small>${t("review.count", { count })}</small></p>
              ${hint(screen, "confirm")}`
          : dramaNote(dramaAuthoringErrorMessage(failure), "danger")
      }
      ${
        onEditIdea
          ? dramaAction({
              ...{ label: t("review.idea"), icon: "arrow-left", kind: "quiet", large: true },
              run: () => onEditIdea(film),
            })
          : nothing
      }
      ${
        failure === undefined
          ? dramaAction({
              ...{ label: t("review.confirm", { count }), kind: "primary", large: true },
              marks: { "data-drama-quick-confirm-open": "" },
              run: () => confirmGeneration(screen, film),
            })
          : retryPlanning(screen, film)
      }
    </footer>
  </section>`;
}
