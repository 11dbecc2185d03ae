/*
 * Draws the tab that lists apps and skills together in one grid, apps first. The kind, the scope
 * and the search text come from the hub's view; the controls above the grid change the first two,
 * and the toolbar's search box the third. Both sorts of entry end up in the same catalog card,
 * where opening an app or using a skill goes through the hub's `run`, and a skill's title leads to
 * its own page.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import { isAppIncluded } from "../../../shared/skills/apps-not-included.ts";
import { isConversationSkill } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { filterChip } from "../../controls/content/badges.ts";
import { emptyState } from "../../controls/content/empty-state.ts";
import { helpButton } from "../../controls/panels/panel-head.ts";
import { catalogCard, statusLabel } from "../catalog/card.ts";
import { notIncludedLabel } from "../catalog/not-included.ts";
import {
  CLOUDFLARE_AUTH_PLUGIN_ID,
  pluginCatalogIcon,
  prioritizePluginCatalog,
} from "../catalog/plugin-presentation.ts";
import { filterSkillCatalog, type ScopeFilter, scopeFilters } from "../skills/skill-filter.ts";
import { skillCatalogIcon } from "../skills/skill-icon.ts";
import { type Hub, matchesSearch } from "./hub-state.ts";
import { t } from "./texts.ts";

export function skillsView(hub: Hub): TemplateResult {
  const { skillKind, scope, searchByTab } = hub.view;
  const apps = shownApps(hub);
  // Chosen by kind here, while shownApps does the matching check for apps itself. If both lists
  // come out empty, the grid shows the empty state instead.
  const skills = skillKind === "app" ? [] : filterSkillCatalog(hub.catalog.skills, scope, searchByTab.skills);
  return html`${controls(hub)}
    <div class="capability-hub-content panel-body" data-hub-scroll="skills">
      <div class="catalog-grid">
        ${repeat(
          apps,
          ({ id }) => id,
          (app) => appCard(hub, app),
        )}
        ${repeat(
          skills,
          ({ id }) => id,
          (skill) => skillCard(hub, skill),
        )}
        ${apps.length + skills.length > 0 ? nothing : emptyState("ti ti-zoom-question", t("noEntries"))}
      </div>
    </div>`;
}

function shownApps({ catalog, view: { skillKind, scope, searchByTab } }: Hub): PluginEntry[] {
  // Apps have no scope of their own and count as part of the system. Any scope other than "all"
  // and "system" therefore hides them, even when the kind is "app".
  if (skillKind === "skill" || (scope !== "all" && scope !== "system")) return [];
  // Filtering after the ordering keeps the prioritized order. The search reads the name, the
  // description and the capabilities, and uses the text of the skills tab, since apps share its
  // search box.
  return prioritizePluginCatalog(catalog.plugins).filter(
    ({ id, name, description, capabilities }) =>
      id !== CLOUDFLARE_AUTH_PLUGIN_ID && matchesSearch(searchByTab.skills, [name, description, ...capabilities]),
  );
}

function controls({ view, change }: Hub): TemplateResult {
  // The cast holds because the options below are drawn from `scopeFilters` and nothing else.
  const chooseScope = ({ target }: Event) => change({ scope: (target as HTMLSelectElement).value as ScopeFilter });
  return html`<div class="capability-hub-skill-controls catalog-heading">
    <h1>${t("appsAndSkills")}</h1>
    ${helpButton("skills")}
    <div class="filter-chips end" role="group" aria-label=${t("kinds")}>
      ${(["all", "app", "skill"] as const).map((skillKind) =>
        filterChip(t(`kind.${skillKind}`), view.skillKind === skillKind, () => change({ skillKind })),
      )}
    </div>
    <select class="input" aria-label=${t("scope")} @change=${chooseScope}>
      ${scopeFilters.map((scope) => html`<option value=${scope} .selected=${scope === view.scope}>${t(`scope.${scope}`)}</option>`)}
    </select>
  </div>`;
}

/**
 * A status other than "available" decides the label by itself. Only an available entry is then
 * checked for being included, and skills, which don't pass the second argument, count as included.
 */
function availability(status: "available" | "disabled" | "comingSoon" | "unusable", isIncluded = true): TemplateResult {
  if (status !== "available") return statusLabel(t(status), "neutral");
  return isIncluded ? statusLabel(t(status), "positive") : statusLabel(notIncludedLabel(), "neutral");
}

/**
 * Turns the status of a plugin record into the key of its text, for example "coming_soon" into
 * "comingSoon". A new status needs an entry here before `availability` can label it.
 */
const appStatusTexts = { enabled: "available", disabled: "disabled", coming_soon: "comingSoon" } as const;

function appCard({ run, callbacks }: Hub, { id, name, description, status }: PluginEntry): TemplateResult {
  const isAvailable = status === "enabled";
  // Shared by the title and the button at the foot, which are both disabled unless the app is
  // enabled. An enabled app that isn't included can still be opened, although its label says so.
  const open = () => run("open", () => callbacks.onOpenPlugin(id));
  return catalogCard({
    mark: pluginCatalogIcon(id),
    title: html`<button type="button" ?disabled=${!isAvailable} @click=${open}>${name}</button>`,
    subtitle: t("app"),
    text: description,
    foot: html`${availability(appStatusTexts[status], isAppIncluded(id))}
      <button type="button" class="button small" data-hub-open-plugin=${id} ?disabled=${!isAvailable} @click=${open}>${t("open")}</button>`,
  });
}

function skillCard({ run, callbacks, openDetail }: Hub, skill: SkillRegistryEntry): TemplateResult {
  const { id, name, summary, description, scope, status } = skill;
  const isUsable = isConversationSkill(skill);
  // Being usable in a conversation comes first. A skill that fails this reads "disabled" if its
  // status is that, and otherwise "unusable", for example one that is enabled but not meant for
  // conversations.
  const statusText = isUsable ? "available" : status === "disabled" ? "disabled" : "unusable";
  // The title stays active for an unusable skill, so its page can be reached; just the use button
  // is disabled. The `skill:` mark on the title is what the hub's `closeDetail` looks for to give
  // the focus back.
  return catalogCard({
    mark: skillCatalogIcon(skill),
    title: html`<button type="button" data-hub-detail="skill:${id}" @click=${() => openDetail(id)}>${name}</button>`,
    subtitle: t(`origin.${scope}`),
    text: summary,
    introduction: description || summary,
    foot: html`${availability(statusText)}
      <button
        type="button"
        class="button small"
        data-hub-use=${id}
        ?disabled=${!isUsable}
        @click=${() => run("use", () => callbacks.onUseSkill(id))}
      >
        ${t("use")}
      </button>`,
  });
}
