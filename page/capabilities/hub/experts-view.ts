/*
 * Draws the experts tab: the scene carousel, the category chips and a grid of the experts that
 * pass all filters at once. Each call derives everything from the hub's catalog and view, and
 * clicks go back as changes to that view or as a summon. The favorites are also stored, so that
 * they outlast a reload.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { ExpertCatalogEntry } from "../../../shared/skills/expert-catalog.ts";
import { filterChip, tagList } from "../../controls/content/badges.ts";
import { emptyState } from "../../controls/content/empty-state.ts";
import { helpButton } from "../../controls/panels/panel-head.ts";
import { catalogCard } from "../catalog/card.ts";
import { expertPortrait } from "../drawings/expert-portrait.ts";
import { canSummon, summon } from "./expert-dialog.ts";
import { saveFavoriteExperts } from "./favorite-experts.ts";
import { capabilityHubScenes } from "./featured-scenes.ts";
import { type Hub, matchesSearch } from "./hub-state.ts";
import { sceneCarousel } from "./scene-carousel.ts";
import { t } from "./texts.ts";

export function expertsView(hub: Hub): TemplateResult {
  const experts = hub.catalog.experts.filter((expert) => isShown(hub, expert));
  // Drawn ahead of the template because the heading depends on it: without a carousel the heading
  // gets the help button.
  const scenes = sceneCarousel(hub);
  return html`<div class="capability-hub-content panel-body" data-hub-scroll="experts">
    ${scenes}
    <div class="capability-hub-heading catalog-heading">
      <h2>${t(hub.view.favoritesOnly ? "myExperts" : "tab.experts")}</h2>
      ${scenes ? nothing : helpButton("overview")}
    </div>
    ${categoryFilter(hub)}
    <div class="catalog-grid">
      ${repeat(
        experts,
        ({ id }) => id,
        (expert) => expertCard(hub, expert),
      )}
      ${experts.length > 0 ? nothing : emptyState("ti ti-user-search", emptyText(hub))}
    </div>
  </div>`;
}

/**
 * An empty search lets all experts through, as any text includes the empty string. The scene is an
 * index and 0 is a valid one, so it is compared with null. Scene 0 lists "data-analyst" and
 * "product-manager", so an expert with another slug drops out.
 */
function isShown({ view }: Hub, expert: ExpertCatalogEntry): boolean {
  const { id, name, profession, summary, category, tags, sourceSlug } = expert;
  return (
    matchesSearch(view.searchByTab.experts, [name, profession, summary, category, ...tags, sourceSlug]) &&
    (view.expertCategory === "all" || view.expertCategory === category) &&
    (view.expertScene === null || capabilityHubScenes[view.expertScene]!.slugs.includes(sourceSlug)) &&
    (!view.favoritesOnly || view.favoriteExpertIds.includes(id))
  );
}

function emptyText({ catalog, view }: Hub): string {
  // Comes first, or a search would be blamed for a catalog that has nothing to find.
  if (catalog.experts.length === 0) return t("noExperts");
  return t(view.searchByTab.experts.trim() || view.expertCategory !== "all" ? "noMatchingExperts" : "noFavorites");
}

function categoryFilter({ catalog, view, change }: Hub): TemplateResult {
  // The set drops repeats and keeps the order of first appearance: categories A, B, A give the
  // chips A and B.
  const categories = new Set(catalog.experts.map(({ category }) => category));
  // A chip clears the scene, and while a scene is chosen no chip is pressed, not even the one for
  // all.
  const chip = (label: string, expertCategory: string) =>
    filterChip(label, view.expertCategory === expertCategory && view.expertScene === null, () =>
      change({ expertCategory, expertScene: null }),
    );
  return html`<div class="filter-chips" role="group" aria-label=${t("categories")}>
    ${chip(t("all"), "all")} ${[...categories].map((category) => chip(category, category))}
  </div>`;
}

function expertCard(hub: Hub, expert: ExpertCatalogEntry): TemplateResult {
  // The title opens the dialog, while the button in the foot summons at once with the first prompt
  // that isn't blank.
  const { id, name, profession, summary, tags } = expert;
  return catalogCard({
    mark: expertPortrait(id),
    title: html`<button type="button" data-hub-expert=${id} @click=${() => hub.change({ dialogExpertId: id })}>${profession}</button>`,
    subtitle: name,
    corner: favoriteButton(hub, id),
    text: summary,
    foot: html`${tagList(tags)}
      <button
        type="button"
        class="button small"
        data-hub-expert-quick=${id}
        ?disabled=${!canSummon(hub, expert)}
        @click=${() => summon(hub, expert)}
      >
        ${t("summon")}
      </button>`,
  });
}

function favoriteButton({ view: { favoriteExpertIds: ids }, change }: Hub, id: string): TemplateResult {
  const isFavorite = ids.includes(id);
  const toggle = () => {
    // Builds a new list and leaves the old one as it is: starring b turns [a] into [a, b], and a
    // click after the next draw gives [a] again.
    const favoriteExpertIds = isFavorite ? ids.filter((other) => other !== id) : [...ids, id];
    // The result of the save isn't used, so the star changes in the view whatever it is.
    saveFavoriteExperts(favoriteExpertIds);
    change({ favoriteExpertIds });
  };
  return html`<button
    type="button"
    class="icon-button small favorite"
    data-hub-favorite=${id}
    aria-label=${t("favorite")}
    data-tooltip=${t("favorite")}
    aria-pressed=${isFavorite}
    @click=${toggle}
  >
    <i class=${isFavorite ? "ri-star-fill" : "ri-star-line"} aria-hidden="true"></i>
  </button>`;
}
