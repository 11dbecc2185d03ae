/*
 * Draws the strip in the composer that names the expert chosen for the next prompt, or else offers
 * the expert of the latest prompt again. Both come from the shared state: the choice from
 * activeComposerExpert, the offer from the session's messages and the expert catalog. The buttons
 * change that state, through clearComposerExpert or the hand-off, and don't touch the strip
 * directly. Lit's render is imported as draw because the shell's own render is used here too.
 */
import { render as draw, html } from "lit-html";
import { canStartExpert, type ExpertCatalogEntry } from "../../../shared/skills/expert-catalog.ts";
import { icon } from "../../controls/icon.ts";
import { el } from "../../shell/elements.ts";
import { generations } from "../../shell/guards.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { isComposerStopMode } from "../../shell/turns/composer-mode.ts";
import { shownExpert } from "../../texts/catalog-texts.ts";
import { defineTexts } from "../../texts/texts.ts";
import { expertPortrait } from "../drawings/expert-portrait.ts";
import { useCapabilityHubExpert } from "./hand-off.ts";

const t = defineTexts({
  remove: { "zh-CN": "移除专家", "en-US": "Remove expert" },
  again: { "zh-CN": "继续问{name}", "en-US": "Ask {name} again" },
});

/** Shows in the composer's lower edge whom the next prompt goes to. */
export function renderComposerExpert(): void {
  const chosenId = state.activeComposerExpert?.expertId;
  // A chosen expert takes precedence, and in stop mode there is no offer to ask again.
  const earlier = chosenId || isComposerStopMode() ? undefined : earlierExpert();
  el.composerExpert.hidden = !chosenId && !earlier;
  // With neither expert the value is undefined, which makes lit empty the strip that is being
  // hidden.
  draw(chosenId ? marker(chosenId) : earlier && againButton(earlier), el.composerExpert);
}

function marker(expertId: string) {
  // The id comes from the state, not from the catalog, so the expert may be missing there. The
  // label then falls back to the id, as it also does when profession and name are both empty.
  const expert = state.bootstrap?.expertCatalog?.map(shownExpert).find(({ id }) => id === expertId);
  return html`<button type="button" data-composer-expert-remove aria-label=${t("remove")} data-tooltip=${t("remove")} @click=${clearComposerExpert}>
      ${expertPortrait(expertId)}${icon("x")}
    </button>
    <span>${expert?.profession || expert?.name || expertId}</span>`;
}

/** An expert answers one prompt. Whom the latest one went to may be asked again. */
function earlierExpert(): ExpertCatalogEntry | undefined {
  // Looks at the latest user message alone. If an expert was asked first and a plain prompt
  // followed, the id is undefined, no catalog entry matches, and nothing is offered.
  const expertId = state.session?.messages.findLast(({ role }) => role === "user")?.expertContext?.expertId;
  return state.bootstrap?.expertCatalog?.find((expert) => expert.id === expertId && canStartExpert(expert));
}

function againButton(expert: ExpertCatalogEntry) {
  const { id, profession, name } = shownExpert(expert);
  // No prompt is passed along, so the draft stays as the user wrote it.
  return html`<button type="button" class="button quiet small" data-composer-expert-again @click=${() => useCapabilityHubExpert(id)}>
    ${expertPortrait(id)}${t("again", { name: profession || name })}
  </button>`;
}

function clearComposerExpert(): void {
  // Removing the expert counts as a change of the draft, just as choosing one does in
  // useCapabilityHubExpert.
  generations.composerDraftRevision++;
  state.activeComposerExpert = null;
  render();
  // The button that was clicked goes away with the marker, so the focus needs a new place once the
  // page is drawn.
  el.composer.focus();
}
