/*
 * Draws the controls that lead from a filled-in draft to its generation, and a status line that
 * tells how things stand. Obstacles are worked out anew at each drawing from the draft, the gates
 * and the state, and the first one found is shown. When sample texts remain, the same bar turns
 * into a question, offering to replace them or to go on with them. The buttons change the shared
 * state and have the workbench draw again, and generateSelection does the rest.
 */
import { html, nothing } from "lit-html";
import { icon } from "../../../../controls/icon.ts";
import { currentLanguage } from "../../../../texts/texts.ts";
import type { ClipCustomizationDraft } from "../../clip/draft.ts";
import { videoReelmarkProviderGenerationGate, videoReelmarkRuntimeGenerationGate } from "../../clip/gates.ts";
import { remainingSamples, samplesOf } from "../../clip/samples/samples.ts";
import { t as handOffText } from "../../hand-off/texts.ts";
import { renewEvidence } from "../envelope-edits.ts";
import type { Workbench } from "../panel-state.ts";
import { schemaOf, type VideoReelmarkPanelStyle } from "../panel-styles.ts";
import { smallButton } from "../small-button.ts";
import { generateSelection } from "./actions.ts";
import { contentProblem } from "./text-problems.ts";
import { t } from "./texts.ts";

/**
 * How many samples are quoted in the question. Further ones are only counted.
 */
const NAMED_SAMPLES = 3;

export function generationBar(
  workbench: Workbench,
  style: VideoReelmarkPanelStyle,
  draft: ClipCustomizationDraft,
): unknown {
  const { state, callbacks } = workbench;
  const provider = videoReelmarkProviderGenerationGate(callbacks.getProviderStatus?.());
  const engine = videoReelmarkRuntimeGenerationGate(callbacks.getRuntimeStatus?.());
  // The order decides which message is seen: content first, then provider, engine, open questions
  // and changed context. A single obstacle is enough to disable the button.
  const obstacle =
    contentProblem(draft) ??
    [provider, engine].find((gate) => !gate.allowed)?.message ??
    (state.contextEnvelope?.uncertainties.length ? handOffText("openQuestions") : undefined) ??
    (state.reconfirmationRequired ? t("contextChanged") : undefined);
  // A failure takes the place of the obstacle in the text, but it does not disable the button, so
  // the user can try again.
  const problem = state.failure || obstacle;
  // A problem goes before the question about samples, and the question returns once the problem is
  // gone.
  const asks = state.asksAboutSamples && !problem;
  // Clearing preflight is what brings the gallery back. The draft stays in the state until another
  // customization begins.
  function back(): void {
    const rules = schemaOf(style).fields;
    // The texts of a clip that is gone on with, or changed, go along to another shot like those typed just now.
    for (const [index, field] of state.lastClip ? draft.fields.entries() : [])
      if (field.kind === "text" && !samplesOf(rules[index]!).has(field.value))
        state.editedFields.set(field.fieldId, field);
    state.preflight = false;
    workbench.draw();
  }
  function keepStyle(): void {
    renewEvidence(state);
    workbench.draw();
  }
  // Drawn first, so that the search runs on the present inputs. It takes the first text whose note
  // is not hidden and selects it, so that typing replaces the sample.
  function replaceSamples(): void {
    state.asksAboutSamples = false;
    workbench.draw();
    const input = workbench.elements.content.querySelector<HTMLInputElement>(
      ".reelmark-text:has(small:not([hidden])) input",
    );
    input?.focus();
    input?.select();
  }
  // The second half of a double click was meant for the button that asked.
  const generate = ({ detail }: MouseEvent) => (asks && detail > 1 ? undefined : generateSelection(workbench));
  // With neither a question nor a problem, the line joins what the two gates report.
  const message = asks
    ? t("samplesRemain", { samples: named(remainingSamples(draft.fields, schemaOf(style))) })
    : problem || `${provider.message} ${engine.message}`;
  return html`<button type="button" class="button quiet" ?disabled=${state.generating} @click=${back}>
      ${icon("arrow-left")}${t("otherStyle")}
    </button>
    <div role="status">
      <p class=${problem ? "reelmark-problem" : asks ? nothing : "reelmark-note"}>${message}</p>
    </div>
    ${engine.allowed ? nothing : smallButton(t("retry"), () => callbacks.retryRuntime?.())}
    ${state.reconfirmationRequired ? smallButton(t("keepStyle"), keepStyle) : nothing}
    ${asks ? html`<button type="button" class="button" @click=${replaceSamples}>${t("replaceSamples")}</button>` : nothing}
    <button
      type="button"
      class="button primary"
      aria-busy=${state.generating}
      ?disabled=${obstacle !== undefined || state.generating}
      @click=${generate}
    >
      ${t(asks ? "keepSamples" : "generate")}
    </button>`;
}

/**
 * Five samples give three quoted ones and a count. In en-US the count is the rest, 2; in the other
 * languages it is the total, 5. Up to three samples are listed without a count.
 */
function named(samples: string[]): string {
  const [open, close, between] = currentLanguage() === "en-US" ? ["“", "”", ", "] : ["「", "」", ""];
  const shown = samples.slice(0, NAMED_SAMPLES).map((sample) => open + sample.trim() + close);
  const rest = samples.length - shown.length;
  if (rest === 0) return shown.join(between);
  const count = currentLanguage() === "en-US" ? rest : samples.length;
  return `${shown.join(between)} ${t("moreSamples", { count })}`;
}
