// The skills of the management dialog, as rows or as cards.

import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { isConversationSkill } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { icon } from "../../controls/icon.ts";
import { catalogCard } from "../catalog/card.ts";
import { type InvocationMode, invocationMode } from "../skills/invocation-modes.ts";
import { skillCatalogIcon } from "../skills/skill-icon.ts";
import { menuButton } from "./menu-button.ts";
import { t } from "./texts.ts";

/**
 * One object serves both layouts: rows use `openDetail`, `setMode` and `remove`, cards use
 * `openDetail` and `use`. Each callback takes the skill's id, since many skills share the object.
 */
export interface SkillActions {
  selectedId: string | null;
  openDetail(skillId: string): void;
  use(skillId: string): void;
  setMode(skillId: string, mode: InvocationMode): void;
  remove(skillId: string): void;
}

/**
 * Keyed by id, so a row keeps its elements, and with them the focus of its buttons, when other
 * skills come or go around it. The ids must be unique.
 */
export function renderSkillManagementRows(
  skills: readonly SkillRegistryEntry[],
  actions: SkillActions,
): TemplateResult {
  return html`<div class="management-rows">${repeat(
    skills,
    ({ id }) => id,
    (skill) => skillRow(skill, actions),
  )}</div>`;
}

export function renderSkillGrid(skills: readonly SkillRegistryEntry[], actions: SkillActions): TemplateResult {
  return html`<div class="catalog-grid">${repeat(
    skills,
    ({ id }) => id,
    (skill) => skillCard(skill, actions),
  )}</div>`;
}

/**
 * The uninstall button and the mode buttons depend on different fields. A system skill of kind
 * "skill" can't be uninstalled here but still has its modes; an entry of another kind and scope
 * has only the uninstall button.
 */
function skillRow(skill: SkillRegistryEntry, actions: SkillActions): TemplateResult {
  const { id, name, summary, description, scope, status, kind } = skill;
  // Only "disabled" gives the disabled text, and other statuses read as enabled. The exact status
  // still reaches the row's class.
  const facts = [t(`scope.${scope}`), t(status === "disabled" ? "status.disabled" : "status.enabled")];
  return html`<article class="skills-management-row catalog-row status-${status} ${id === actions.selectedId ? "active" : ""}" data-skill-id=${id}>
    ${skillCatalogIcon(skill)}
    <div>
      <h3><button type="button" @click=${() => actions.openDetail(id)}>${name}</button></h3>
      <p>${summary || description}</p>
      <small>${facts.join(" · ")}</small>
    </div>
    ${scope === "system" ? nothing : uninstallButton(skill, actions)} ${kind === "skill" ? modeButtons(skill, actions) : nothing}
  </article>`;
}

/**
 * The pressed button follows from the skill itself, not from the last click, so a click shows only
 * once the list is rendered again with a changed skill.
 */
function modeButtons(skill: SkillRegistryEntry, { setMode }: SkillActions): TemplateResult {
  // `aria-pressed` is a plain attribute binding, which writes "true" or "false". A boolean binding
  // with `?` would drop the attribute when false, and the button would no longer count as a
  // toggle.
  const button = (mode: InvocationMode) =>
    html`<button
      type="button"
      class="filter-chip"
      aria-pressed=${invocationMode(skill) === mode}
      data-tooltip=${t(`${mode}.hint`)}
      @click=${() => setMode(skill.id, mode)}
    >
      ${t(mode)}
    </button>`;
  return html`<span class="segments" role="group" aria-label=${t("modes", { name: skill.name })}>${button("implicit")}${button("explicit")}</span>`;
}

/** The tooltip stands on a wrapper, since a disabled button takes no pointer. */
function uninstallButton({ id, name, removable }: SkillRegistryEntry, { remove }: SkillActions): TemplateResult {
  // The tooltip gives the reason when the skill can't be removed. The label carries the skill's
  // name because the visible text is the same in each row, which a screen reader couldn't tell
  // apart.
  return html`<span data-tooltip=${t(removable ? "uninstall" : "notRemovable")}>
    <button type="button" class="button small quiet" aria-label="${t("uninstall")} ${name}" ?disabled=${!removable} @click=${() => remove(id)}>
      ${icon("trash")}${t("uninstall")}
    </button>
  </span>`;
}

/**
 * A card has one main action, using the skill in a conversation; the details are reached through
 * the corner menu.
 */
function skillCard(skill: SkillRegistryEntry, { selectedId, openDetail, use }: SkillActions): TemplateResult {
  const { id, name, summary, scope, status } = skill;
  // This one answer both enables the button and picks its text. When it is false, a disabled skill
  // says "notEnabled" and any other says "unusable", so the user learns whether enabling could
  // help.
  const isUsable = isConversationSkill(skill);
  return catalogCard({
    mark: skillCatalogIcon(skill),
    title: name,
    subtitle: t(`scope.${scope}`),
    corner: menuButton(t("skillActions", { name }), [{ label: t("details"), choose: () => openDetail(id) }]),
    text: summary,
    active: id === selectedId,
    foot: html`<button type="button" class="button small" ?disabled=${!isUsable} @click=${() => use(id)}>
      ${t(isUsable ? "use" : status === "disabled" ? "notEnabled" : "unusable")}
    </button>`,
  });
}
