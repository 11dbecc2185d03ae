/*
 * Draws the page of a single skill: a bar that leads back, the skill's document and a rail of
 * actions. It keeps no state of its own; the busy and failed marks come from the hub's view, and
 * the buttons in the rail report through the hub's `run`. The document is rendered to a real
 * element, which is kept across redraws while its text stays the same.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { isConversationSkill } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { oneLine } from "../../../shared/text/one-line.ts";
import { icon } from "../../controls/icon.ts";
import { closeButton } from "../../controls/panels/panel-head.ts";
import { renderMarkdownInto } from "../../conversation/text/markdown/render-markdown.ts";
import { invocationMode } from "../skills/invocation-modes.ts";
import { packageName } from "../skills/package-name.ts";
import { skillCatalogIcon } from "../skills/skill-icon.ts";
import type { Hub, HubAction } from "./hub-state.ts";
import { t } from "./texts.ts";

/**
 * Matches only at the very start of the text and ends at the first closing line, as the middle
 * part is lazy; the `s` flag lets it span lines. "---\nname: x\n---\n# Title" leaves "# Title".
 * Without a line break after the closing dashes nothing matches and the text stays whole.
 */
const frontMatter = /^---\r?\n.*?\r?\n---\r?\n/s;

export function skillDetail(hub: Hub, skill: SkillRegistryEntry): TemplateResult {
  // An empty string falls through as well, so a skill without a document shows its description, or
  // failing that its summary.
  const markdown = skill.skillMarkdown || skill.description || skill.summary;
  // The callback gets the first say on a click in the document. If it reports the click as
  // handled, the browser's default, such as following a link, is cancelled and the click goes no
  // further up.
  const offerClick = (event: Event) => {
    if (hub.callbacks.onMarkdownInteraction(event.target as Element)) {
      event.preventDefault();
      event.stopPropagation();
    }
  };
  return html`<header class="panel-head skill-detail-bar">
      <button type="button" class="button small quiet" data-hub-back @click=${hub.closeDetail}>${icon("arrow-left")}${t("backToCatalog")}</button>
      ${closeButton(t("closeCatalog"), hub.callbacks.onClose)}
    </header>
    <div class="panel-body" data-hub-scroll="skill:${skill.id}">
      <div class="skill-detail">
        <article>
          <header class="dialog-head">
            ${skillCatalogIcon(skill)}
            <div><small>${t(`origin.${skill.scope}`)}${packageName(skill)}</small><h1 tabindex="-1">${oneLine(skill.name)}</h1></div>
          </header>
          <p>${oneLine(skill.description)}</p>
          <div class="skill-document" @click=${offerClick}>${guard([markdown], () => skillDocument(markdown))}</div>
        </article>
        ${actionRail(hub, skill)}
      </div>
    </div>`;
}

/** The front matter only repeats the name and the description that stand above it. */
function skillDocument(markdown: string): HTMLElement {
  // Called through `guard`, so it runs again only when the markdown string differs. Other changes
  // of the hub's view keep this element and what the reader has selected in it.
  const container = Object.assign(document.createElement("div"), { className: "rich" });
  renderMarkdownInto(container, markdown.replace(frontMatter, ""));
  return container;
}

function actionRail({ view, callbacks, run }: Hub, skill: SkillRegistryEntry): TemplateResult {
  const { id } = skill;
  // One running action disables all the buttons of the rail, not just the pressed one.
  const isBusy = view.busyAction !== null;
  const isImplicit = invocationMode(skill) === "implicit";
  // Leaving out `pressed` drops the attribute, so the button is no toggle to a screen reader. A
  // false value passes the `??` and is written as "false".
  const button = (label: string, action: HubAction, work: () => unknown, pressed?: boolean) =>
    html`<button type="button" class="button" aria-pressed=${pressed ?? nothing} ?disabled=${isBusy} @click=${() => run(action, work)}>
      ${label}
    </button>`;
  const implicitSwitch = () =>
    html`${button(t(isImplicit ? "autoOn" : "autoOff"), "implicit", () => callbacks.onToggleSkillImplicit(id), isImplicit)}
      <small>${t("autoHint")}</small>`;
  // Both kinds run under the same action name, "update"; the kind reaches only the callback.
  const updateButtons = () =>
    (["directory", "zip"] as const).map((kind) =>
      button(t(`update.${kind}`), "update", () => callbacks.onUpdateSkill(id, kind)),
    );
  return html`<aside>
    <button
      type="button"
      class="button primary"
      ?disabled=${isBusy || !isConversationSkill(skill)}
      @click=${() => run("use", () => callbacks.onUseSkill(id))}
    >
      ${t("useInConversation")}
    </button>
    ${button(t(skill.status === "enabled" ? "disable" : "enable"), "toggle", () => callbacks.onToggleSkill(id))}
    ${skill.kind === "skill" && skill.skillMarkdown ? implicitSwitch() : nothing}
    ${skill.management === "managed" ? updateButtons() : nothing}
    ${skill.removable ? button(t("uninstall"), "remove", () => callbacks.onRemoveSkill(id)) : nothing}
    ${view.actionFailed ? html`<p class="notice-line" role="alert">${t("actionFailed")}</p>` : nothing}
  </aside>`;
}
