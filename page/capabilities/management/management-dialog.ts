/*
 * Draws the dialog in which skills and apps are managed. The owner passes in what there is to
 * manage, and the choices of subject, scope, search and layout stay in here, so they survive
 * closing and reopening. A control changes the view, and the dialog redraws itself from the last
 * data it was given, without going through the owner. Actions on single entries are handed on to
 * the lists, and creating, importing and reviewing go to the installer.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import { skillMatchesSearch } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { segmentedChoice } from "../../controls/choice.ts";
import { filterChip } from "../../controls/content/badges.ts";
import { emptyState } from "../../controls/content/empty-state.ts";
import { bindModalDismiss, showModalWhile } from "../../controls/floating/modal.ts";
import { icon } from "../../controls/icon.ts";
import { closeButton } from "../../controls/panels/panel-head.ts";
import { searchBox } from "../catalog/search-box.ts";
import type { SkillManagementUi } from "../skills/install-dialog.ts";
import { isInScope, type ScopeFilter, scopeFilters } from "../skills/skill-filter.ts";
import { menuButton } from "./menu-button.ts";
import { filteredPlugins, type PluginActions, renderPluginGrid, renderPluginList } from "./plugin-views.ts";
import { renderSkillGrid, renderSkillManagementRows, type SkillActions } from "./skill-views.ts";
import { t } from "./texts.ts";

/**
 * What the owner supplies for one drawing. The lists are read here and never changed; filtering
 * makes new ones.
 */
export interface Managed {
  /** The viewed thread. */
  sessionId: string | null;
  skills: readonly SkillRegistryEntry[];
  plugins: readonly PluginEntry[];
  skillActions: SkillActions;
  pluginActions: PluginActions;
}

/** Returns the function that draws the dialog; null closes it. */
export function createManagementDialog(
  dialog: HTMLDialogElement,
  installer: SkillManagementUi,
  close: () => void,
): (managed: Managed | null) => void {
  const view = { subject: "skills" as "skills" | "apps", scope: "all" as ScopeFilter, search: "", asCards: false };
  // The data of the last drawing, or null while closed. It lets `change` redraw without asking the
  // owner, and a change that arrives after closing draws nothing.
  let shown: Managed | null = null;
  // True while an input method is composing in the search box. The search handler sets it before
  // it calls `change`, so that very redraw is already held back, and the one at the end of the
  // composition catches up.
  let isComposing = false;

  function change(changes: Partial<typeof view>): void {
    Object.assign(view, changes);
    renderSkillManagement(shown);
  }

  function renderSkillManagement(managed: Managed | null): void {
    shown = managed;
    dialog.ariaLabel = t("title");
    // On null the old content stays in the dialog and is merely hidden; the next opening draws
    // over it.
    if (managed && !isComposing) draw(content(managed), dialog);
    showModalWhile(dialog, managed !== null);
  }

  function content(managed: Managed): TemplateResult {
    const { subject, search, asCards } = view;
    const imports = (["directory", "zip"] as const).map((kind) => ({
      label: t(`import.${kind}`),
      choose: () => installer.import(kind),
    }));
    // `installer.create` is passed on as a bare function, so it must not rely on `this` being the
    // installer. Changing the subject empties the search but keeps the scope. The key at the end
    // joins subject and scope: a change of either builds a new list body, which starts at its top,
    // while typing in the search keeps the body and its position.
    return html`<header class="panel-head">
        <h2>${t("title")}</h2>
        <button type="button" class="button small quiet" @click=${() => installer.review(managed.sessionId)}>${t("review")}</button>
        ${menuButton(t("import"), imports, html`${t("import")}${icon("chevron-down")}`)}
        <button id="skills-create" type="button" class="button small primary" @click=${installer.create}>${icon("plus")}${t("create")}</button>
        ${closeButton(t("close"), close)}
      </header>
      <div class="management-filters">
        ${segmentedChoice({
          label: t("subject"),
          value: subject,
          options: [
            { value: "skills", label: t("skills", { count: managed.skills.length }) },
            { value: "apps", label: t("apps", { count: managed.plugins.length }) },
          ],
          choose: (chosen) => change({ subject: chosen, search: "" }),
        })}
        ${subject === "skills" ? scopeChips(managed) : nothing}
        ${searchBox({
          label: t(`search.${subject}`),
          text: search,
          change(text, composing) {
            isComposing = composing;
            change({ search: text });
          },
        })}
        <button
          type="button"
          class="icon-button small"
          aria-label=${t("asCards")}
          data-tooltip=${t("asCards")}
          aria-pressed=${asCards}
          @click=${() => change({ asCards: !asCards })}
        >
          ${icon(asCards ? "list" : "layout-grid")}
        </button>
      </div>
      ${keyed(`${subject} ${view.scope}`, html`<div class="panel-body">${subject === "skills" ? skillList(managed) : pluginList(managed)}</div>`)}`;
  }

  function scopeChips({ skills }: Managed): TemplateResult {
    const chip = (scope: ScopeFilter) => {
      // Counts the scope alone and ignores the search. With 10 skills, 4 of them in the scope and
      // 1 of those matching the search, the chip says 4 while the list shows 1.
      const count = skills.filter((skill) => isInScope(skill, scope)).length;
      return filterChip(html`${t(`scope.${scope}`)} <small>${count}</small>`, scope === view.scope, () =>
        change({ scope }),
      );
    };
    return html`<div class="filter-chips" role="group" aria-label=${t("scope")}>${scopeFilters.map(chip)}</div>`;
  }

  function skillList({ skills, skillActions }: Managed): TemplateResult {
    // A skill has to pass both the scope and the search. An empty result offers to create a skill,
    // whichever of the two has ruled the others out.
    const found = skills.filter((skill) => isInScope(skill, view.scope) && skillMatchesSearch(skill, view.search));
    if (found.length === 0)
      return emptyState("ti ti-sparkles", t("noSkillsInScope"), { label: t("create"), run: installer.create });
    // The two renderers take the same arguments, so the layout can be chosen before the call.
    return (view.asCards ? renderSkillGrid : renderSkillManagementRows)(found, skillActions);
  }

  function pluginList({ plugins, pluginActions }: Managed): TemplateResult {
    // Apps are narrowed by the search alone, as the scope chips are drawn just for skills. A scope
    // chosen there is kept for the way back.
    const found = filteredPlugins(plugins, view.search);
    if (found.length === 0) return emptyState("ti ti-apps", t("noPluginCatalogEntries"));
    return (view.asCards ? renderPluginGrid : renderPluginList)(found, pluginActions);
  }

  // Bound once here, because the returned function runs at every update and would add the handler
  // again each time.
  bindModalDismiss(dialog, close);
  return renderSkillManagement;
}
