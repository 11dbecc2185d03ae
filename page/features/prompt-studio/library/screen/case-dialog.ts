// A case in full: its picture or film, what it says of itself, and the way into a studio.
import { html, nothing, render, type TemplateResult } from "lit-html";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { tagList } from "../../../../controls/content/badges.ts";
import { createModal } from "../../../../controls/floating/modal.ts";
import { closeButton } from "../../../../controls/panels/panel-head.ts";
import { characterFromFavorite } from "../../characters/character-catalogue.ts";
import type { ImageStudio } from "../../studio/image-studio.ts";
import { favouriteButton } from "../favourite-button.ts";
import { promptLibraryTaxonomyLabels } from "../model/taxonomy.ts";
import { authorLabel, openSourcePage, sourceAddress } from "./case-facts.ts";
import { closePromptCorvantaExploreDialog } from "./expanded-case.ts";
import { remixButton } from "./explore-card.ts";
import { t } from "./texts.ts";

/**
 * `render` is meant to be called after a change of state: whether the dialog opens, changes its
 * content or closes follows from `expandedSlug` alone.
 */
export interface CaseDialog {
  /** Shows the case that the state names, or nothing. */
  render(): void;
  /** For a library that goes out of sight. */
  hide(): void;
}

/**
 * Makes one modal and uses it for case after case. Both the callback given to the modal and the
 * close button in `details` only clear the slug and ask the studio to draw; the element itself is
 * closed by `hide`, once `render` finds no case.
 */
export function createCaseDialog(studio: ImageStudio, host: HTMLElement): CaseDialog {
  const dialog = createModal("dialog case-dialog", () => closePromptCorvantaExploreDialog(studio));
  host.append(dialog);

  function shownCase(): PromptLibraryCase | undefined {
    const { expandedSlug } = studio.panelState.library;
    // A character's detail has its own dialog.
    if (expandedSlug === null || characterFromFavorite(expandedSlug)) return;
    // Undefined for a slug whose case isn't among the known ones yet. The dialog then stays closed
    // until a later drawing finds it, as when a case is opened by slug alone and has to be
    // resolved first.
    return studio.library.promptLibraryCases.get(expandedSlug);
  }

  function hide(): void {
    // `render` comes here at each drawing without a case, so a closed dialog must cost nothing.
    if (!dialog.open) return;
    dialog.close();
    // Its film stops with it.
    render(nothing, dialog);
  }

  return {
    hide,
    render() {
      const item = shownCase();
      if (!item) return hide();
      dialog.ariaLabel = item.title;
      render(details(studio, item), dialog);
      // An open dialog has its new content by now. Going on would pull the focus back to the close
      // button whenever the studio draws.
      if (dialog.open) return;
      dialog.showModal();
      // `showModal` picks a focus of its own, so this has to come after it. `preventScroll` keeps
      // the content from jumping to the button.
      dialog.querySelector<HTMLElement>(".close")?.focus({ preventScroll: true });
    },
  };
}

function details(studio: ImageStudio, item: PromptLibraryCase): TemplateResult {
  const { slug, title, summary, categoryLabel, mediaType, mediaUrl, posterUrl, recommendedModels } = item;
  // At most three parts: the category and the first two labels. A category "Video" with the labels
  // "A", "B" and "C" gives "Video · A · B".
  const kicker = [categoryLabel, ...promptLibraryTaxonomyLabels(item).slice(0, 2)].join(" · ");
  // `nothing` as the poster leaves the attribute out altogether, so a film without one doesn't ask
  // for an empty or "undefined" address.
  return html`<div class="case-media">
      ${
        mediaType === "video"
          ? html`<video controls playsinline preload="metadata" src=${mediaUrl} poster=${posterUrl ?? nothing}></video>`
          : html`<img src=${mediaUrl} alt=${title} referrerpolicy="no-referrer" />`
      }
    </div>
    <div class="case-text">
      <header>
        <small>${kicker}</small>
        ${closeButton(t("closePreview"), () => closePromptCorvantaExploreDialog(studio))}
      </header>
      <h2>${title}</h2>
      <p>${summary}</p>
      ${recommendedModels.length > 0 ? tagList(recommendedModels) : nothing}
      <p class="case-author">
        ${authorLabel(item)}
        ${
          sourceAddress(item)
            ? html`<button type="button" class="text-action" @click=${() => openSourcePage(studio, item)}>
                ${t("source")}
              </button>`
            : nothing
        }
      </p>
      <div class="case-actions">${favouriteButton(studio, slug, true)} ${remixButton(studio, item, true)}</div>
    </div>`;
}
