import { render as draw, html } from "lit-html";
import { icon } from "../../controls/icon.ts";
import { el } from "../../shell/elements.ts";
import { generations } from "../../shell/guards.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { shownExpert } from "../../texts/catalog-texts.ts";
import { defineTexts } from "../../texts/texts.ts";
import { expertPortrait } from "../drawings/expert-portrait.ts";

const t = defineTexts({ remove: { "zh-CN": "移除专家", "en-US": "Remove expert" } });

/** Shows in the composer's lower edge whom the next prompt goes to. */
export function renderComposerExpert(): void {
  const expertId = state.activeComposerExpert?.expertId;
  const expert = state.bootstrap?.expertCatalog?.map(shownExpert).find(({ id }) => id === expertId);
  el.composerExpert.hidden = !expertId;
  draw(
    expertId &&
      html`<button type="button" data-composer-expert-remove aria-label=${t("remove")} data-tooltip=${t("remove")} @click=${clearComposerExpert}>
          ${expertPortrait(expertId)}${icon("x")}
        </button>
        <span>${expert?.profession || expert?.name || expertId}</span>`,
    el.composerExpert,
  );
}

function clearComposerExpert(): void {
  generations.composerDraftRevision++;
  state.activeComposerExpert = null;
  render();
  el.composer.focus();
}
