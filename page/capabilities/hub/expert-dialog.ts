/*
 * Draws the dialog of one expert and holds the rule for summoning, which the catalog's cards
 * share. A summon closes the dialog through the hub's view and then hands the expert and a prompt
 * to the callback.
 */
import { html, type TemplateResult } from "lit-html";
import { canStartExpert, type ExpertCatalogEntry } from "../../../shared/skills/expert-catalog.ts";
import { tagList } from "../../controls/content/badges.ts";
import { icon } from "../../controls/icon.ts";
import { closeButton } from "../../controls/panels/panel-head.ts";
import { expertPortrait } from "../drawings/expert-portrait.ts";
import type { Hub } from "./hub-state.ts";
import { t } from "./texts.ts";

/**
 * Limits the list alone: the main button's default searches all prompts, so after three blank ones
 * it can still send the fourth.
 */
const SHOWN_STARTERS = 3;

/**
 * Buttons have to be disabled by this, since summon looks at nothing but the prompt.
 */
export function canSummon({ callbacks }: Hub, expert: ExpertCatalogEntry): boolean {
  return callbacks.onSelectExpert !== undefined && canStartExpert(expert);
}

export function summon(
  hub: Hub,
  expert: ExpertCatalogEntry,
  prompt = expert.starterPrompts.find((text) => text.trim()),
): void {
  // Without a usable prompt nothing happens, and an open dialog stays open.
  if (!prompt) return;
  hub.change({ dialogExpertId: null });
  hub.callbacks.onSelectExpert?.(expert.id, prompt);
}

export function expertDialog(hub: Hub, expert: ExpertCatalogEntry): TemplateResult {
  const isBlocked = !canSummon(hub, expert);
  // A prompt of spaces is disabled here, because summon stops at an empty one only.
  const starter = (prompt: string) =>
    html`<button type="button" class="prompt-button" ?disabled=${isBlocked || !prompt.trim()} @click=${() => summon(hub, expert, prompt)}>
      <span>${prompt}</span>${icon("arrow-up-right")}
    </button>`;
  return html`${closeButton(t("close"), () => hub.change({ dialogExpertId: null }))}
    <header class="dialog-head">
      ${expertPortrait(expert.id)}
      <div><h2 id="expert-dialog-title">${expert.profession}</h2><small>${expert.name}</small></div>
      <button type="button" class="button primary" autofocus ?disabled=${isBlocked} @click=${() => summon(hub, expert)}>
        ${t("summonExpert")}
      </button>
    </header>
    <p>${expert.summary}</p>
    ${tagList(expert.tags)}
    <section class="prompt-list">
      <h3>${t("starters")}</h3>
      ${expert.starterPrompts.slice(0, SHOWN_STARTERS).map(starter)}
    </section>`;
}
