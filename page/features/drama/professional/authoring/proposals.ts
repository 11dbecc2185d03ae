import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import type { DramaAuthoringProposal, DramaShotCandidate } from "../../../../../shared/drama/authoring-records.ts";
import { shotNumber } from "../board/episode-shots.ts";
import { authoringControl, errorLine } from "./controls.ts";
import { refineEpisode, reviseShot } from "./requests.ts";
import { type AuthoringState, isStale, pendingProposal } from "./state.ts";
import { t } from "./texts.ts";

/** As long as the host takes a wish. */
const LONGEST_INSTRUCTION = 300;

/** New texts for shots, which the user edits and then uses or discards. */
function proposalView(state: AuthoringState, proposal: DramaAuthoringProposal): TemplateResult {
  const { canvas } = state;
  const { id } = proposal;
  const isOutdated = canvas.draft !== undefined && isStale(state, canvas.draft, proposal);
  const candidates = state.candidates.get(id) ?? proposal.shots;
  return html`<section class="drama-pro-proposal" data-professional-authoring-proposal=${id}>
    <p class="drama-pro-hint" data-professional-candidate-status=${id} role="status">
      ${t(isOutdated ? "candidateOutdated" : "candidateEditable")}
    </p>
    <div class="drama-pro-actions" data-professional-authoring-actions>
      <button
        type="button"
        class="button small"
        data-professional-authoring-discard=${id}
        ?disabled=${canvas.isBusy || !canvas.options.onResolveAuthoringProposal}
        @click=${() => canvas.action(() => resolve(state, proposal, "discard"))}
      >
        ${t("discardCandidate")}
      </button>
      <button
        type="button"
        class="button small primary"
        data-professional-authoring-apply=${id}
        ?disabled=${canvas.isBusy || isOutdated || !canvas.options.onResolveAuthoringProposal}
        @click=${() => canvas.action(() => resolve(state, proposal, "apply"))}
      >
        ${t("useCandidate")}
      </button>
    </div>
    ${repeat(
      candidates,
      ({ shotId }) => shotId,
      (candidate) => candidateView(state, proposal, candidate),
    )}
  </section>`;
}

function candidateView(
  state: AuthoringState,
  { id, shots }: DramaAuthoringProposal,
  { shotId, prompt, subtitle }: DramaShotCandidate,
): TemplateResult {
  const number = shotNumber(state.canvas.episode(), shotId);
  function write(change: Partial<DramaShotCandidate>): void {
    const candidates = state.candidates.get(id) ?? shots;
    state.candidates.set(
      id,
      candidates.map((candidate) => (candidate.shotId === shotId ? { ...candidate, ...change } : candidate)),
    );
    state.canvas.update();
  }
  const textOf = (event: Event) => (event.target as HTMLTextAreaElement).value;
  return html`<div class="drama-pro-candidate">
    <h4>${number ? t("shot", { number }) : t("candidate")}</h4>
    <textarea
      class="input"
      rows="3"
      data-professional-candidate-prompt=${shotId}
      aria-label=${t("candidatePrompt", { number })}
      .value=${live(prompt)}
      @input=${(event: Event) => write({ prompt: textOf(event) })}
    ></textarea>
    ${
      subtitle === undefined
        ? ""
        : html`<textarea
            class="input"
            rows="2"
            data-professional-candidate-subtitle=${shotId}
            aria-label=${t("candidateSubtitle", { number })}
            .value=${live(subtitle)}
            @input=${(event: Event) => write({ subtitle: textOf(event) })}
          ></textarea>`
    }
  </div>`;
}

async function resolve(
  state: AuthoringState,
  proposal: DramaAuthoringProposal,
  decision: "apply" | "discard",
): Promise<void> {
  const { canvas } = state;
  const { onResolveAuthoringProposal } = canvas.options;
  if (!onResolveAuthoringProposal || !canvas.draft) return;
  if (decision === "apply" && isStale(state, canvas.draft, proposal)) return;
  const texts = decision === "apply" ? structuredClone(state.candidates.get(proposal.id) ?? proposal.shots) : undefined;
  const isTaken = await canvas.replaceDraft((saved) => onResolveAuthoringProposal(saved, proposal.id, decision, texts));
  if (!isTaken) return;
  state.candidates.delete(proposal.id);
  if (proposal.shotId !== undefined) canvas.select(proposal.shotId);
  else canvas.rooms.authoring.showRefinement();
  if (decision === "apply") canvas.guide.dismiss();
}

/** The part of a shot's inspector that is about its revision. */
export function revisionView(state: AuthoringState, shotId: string): TemplateResult {
  const { canvas, instructions } = state;
  const proposal = pendingProposal(state, shotId);
  const request = () => html`<label class="field">
      <span>${t("instruction")}</span>
      <input
        class="input"
        maxlength=${LONGEST_INSTRUCTION}
        data-professional-revision-instruction
        placeholder=${t("instructionHint")}
        .value=${live(instructions.get(shotId) ?? "")}
        @input=${(event: Event) => {
          instructions.set(shotId, (event.target as HTMLInputElement).value);
          canvas.update();
        }}
      />
    </label>
    ${authoringControl(state, {
      kind: "shot",
      target: shotId,
      label: t("revise"),
      icon: "sparkles",
      name: "data-professional-revise-shot",
      run: () => reviseShot(state, shotId),
    })}
    ${errorLine(state, "shot", shotId)}`;
  return html`${proposal ? proposalView(state, proposal) : ""}${canvas.options.onReviseShot ? request() : ""}`;
}

/** New texts for all shots of the open episode. */
export function refinementView(state: AuthoringState): TemplateResult {
  const proposal = pendingProposal(state);
  return html`<div data-professional-refinement>
    ${proposal ? proposalView(state, proposal) : ""}
    ${authoringControl(state, {
      kind: "script",
      label: t(proposal ? "makeCandidatesAgain" : "makeCandidates"),
      icon: "sparkles",
      name: "data-professional-refine-start",
      isPrimary: !proposal,
      run: () => refineEpisode(state, state.canvas.rooms.authoring.showRefinement),
    })}
    ${errorLine(state, "script")}
  </div>`;
}
