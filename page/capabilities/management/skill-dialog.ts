/*
 * Builds the detail dialog of one skill as a lit-html template: header with switch and menu,
 * summary, a place for a service's controls, the document and the closing buttons. It holds no
 * state; what is shown comes from the registry entry, and each control calls back into the actions
 * that the caller supplies. Name and summary pass through `oneLine`, while the document keeps its
 * line breaks in a `pre`.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { SkillSourceKind } from "../../../shared/skills/skill-install.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { oneLine } from "../../../shared/text/one-line.ts";
import { switchControl } from "../../controls/choice.ts";
import type { MenuEntry } from "../../controls/floating/menu.ts";
import { closeButton } from "../../controls/panels/panel-head.ts";
import { packageName } from "../skills/package-name.ts";
import { skillCatalogIcon } from "../skills/skill-icon.ts";
import { menuButton } from "./menu-button.ts";
import { t } from "./texts.ts";

/**
 * The dialog shows one skill, so these callbacks take no skill id; the caller ties them to the
 * skill. They are destructured or handed over as listeners, so an implementation can't rely on
 * `this` being this object.
 */
export interface SkillDialogActions {
  close(): void;
  use(): void;
  toggle(): void;
  remove(): void;
  update(kind: SkillSourceKind): void;
  reveal(sourcePath: string): void;
}

/** One skill with its document as it is written. `connection` is the place of a service's own controls. */
export function renderSkillDetail(
  skill: SkillRegistryEntry,
  actions: SkillDialogActions,
  connection: HTMLElement,
): TemplateResult {
  const { name, summary, description, scope, status, skillMarkdown } = skill;
  const isEnabled = status === "enabled";
  // The document falls back with `||`, so an empty `skillMarkdown` gives way to the description
  // and then to the summary. System skills get no uninstall button at all, whereas others may get
  // a disabled one.
  return html`${closeButton(t("close"), actions.close)}
    <header class="dialog-head">
      ${skillCatalogIcon(skill)}
      <div><h2 id="skill-dialog-title">${oneLine(name)}</h2><small>${t(`scope.${scope}`)}${packageName(skill)}</small></div>
      <small>${t(isEnabled ? "status.enabled" : "notEnabled")}</small>
      ${switchControl(t(status === "disabled" ? "enableSkill" : "disableSkill"), isEnabled, actions.toggle)}
      ${menuButton(t("skillActions", { name }), menuEntries(skill, actions))}
    </header>
    <p>${oneLine(summary)}</p>
    ${connection}
    <pre tabindex="0">${skillMarkdown || description || summary}</pre>
    <div class="actions">
      ${scope === "system" ? nothing : uninstallButton(skill, actions)}
      <button type="button" class="button primary" ?disabled=${!skill.useInConversation} @click=${actions.use}>${t("useInConversation")}</button>
    </div>`;
}

function menuEntries(
  { sourcePath, management }: SkillRegistryEntry,
  { reveal, update }: SkillDialogActions,
): MenuEntry[] {
  // `as const` keeps the two kinds as literal types, which both `update` and the text keys need.
  const updates = (["directory", "zip"] as const).map((kind) => ({
    label: t(`update.${kind}`),
    choose: () => update(kind),
  }));
  // Without a source path the entry is shown but disabled. The check inside `choose` also narrows
  // the type for `reveal`.
  const open = { label: t("open"), disabled: !sourcePath, choose: () => sourcePath && reveal(sourcePath) };
  // Updating from a directory or a zip is offered for managed skills only.
  return management === "managed" ? [open, ...updates] : [open];
}

function uninstallButton(
  { removable, management }: SkillRegistryEntry,
  { remove }: SkillDialogActions,
): TemplateResult {
  // The note for an external skill stands beside the button and doesn't disable it; `removable`
  // alone decides that.
  return html`${management === "external" ? html`<small>${t("external")}</small>` : nothing}
    <button type="button" class="button" ?disabled=${!removable} @click=${remove}>${t("uninstall")}</button>`;
}
