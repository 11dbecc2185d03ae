import { html, nothing } from "lit-html";
import { icon } from "../../../../controls/icon.ts";
import type { ClipCustomizationDraft } from "../../clip/draft.ts";
import { videoReelmarkProviderGenerationGate, videoReelmarkRuntimeGenerationGate } from "../../clip/gates.ts";
import { t as handOffText } from "../../hand-off/texts.ts";
import { renewEvidence } from "../envelope-edits.ts";
import type { Workbench } from "../panel-state.ts";
import { smallButton } from "../small-button.ts";
import { generateSelection } from "./actions.ts";
import { contentProblem } from "./text-problems.ts";
import { t } from "./texts.ts";

export function generationBar(workbench: Workbench, draft: ClipCustomizationDraft): unknown {
  const { state, callbacks } = workbench;
  const provider = videoReelmarkProviderGenerationGate(callbacks.getProviderStatus?.());
  const engine = videoReelmarkRuntimeGenerationGate(callbacks.getRuntimeStatus?.());
  const obstacle =
    contentProblem(draft) ??
    [provider, engine].find((gate) => !gate.allowed)?.message ??
    (state.contextEnvelope?.uncertainties.length ? handOffText("openQuestions") : undefined) ??
    (state.reconfirmationRequired ? t("contextChanged") : undefined);
  const problem = state.failure || obstacle;
  function back(): void {
    state.preflight = false;
    workbench.draw();
  }
  function keepStyle(): void {
    renewEvidence(state);
    workbench.draw();
  }
  return html`<button type="button" class="button quiet" ?disabled=${state.generating} @click=${back}>
      ${icon("arrow-left")}${t("otherStyle")}
    </button>
    <div role="status">
      <p class=${problem ? "reelmark-problem" : "reelmark-note"}>${problem ?? `${provider.message} ${engine.message}`}</p>
    </div>
    ${engine.allowed ? nothing : smallButton(t("retry"), () => callbacks.retryRuntime?.())}
    ${state.reconfirmationRequired ? smallButton(t("keepStyle"), keepStyle) : nothing}
    <button
      type="button"
      class="button primary"
      aria-busy=${state.generating}
      ?disabled=${obstacle !== undefined || state.generating}
      @click=${() => generateSelection(workbench)}
    >
      ${t("generate")}
    </button>`;
}
