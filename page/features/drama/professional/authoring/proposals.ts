/*
 * Draws the AI's pending texts for one shot or for the whole episode, lets the user edit them, and
 * settles them by applying or discarding. `revisionView` and `refinementView` each look up the
 * pending proposal and share `proposalView` for it. Typing keeps an edited copy in
 * `state.candidates` under the proposal's id, while the proposal's own texts stay as they came.
 * `resolve` reads that copy, passes it to the host inside `canvas.replaceDraft`, and drops it once
 * the change was taken.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import type { DramaAuthoringProposal, DramaShotCandidate } from "../../../../../shared/drama/authoring-records.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaField } from "../../look/canvas.ts";
import { shotNumber } from "../board/episode-shots.ts";
import { authoringControl, errorLine } from "./controls.ts";
import { refineEpisode, reviseShot } from "./requests.ts";
import { type AuthoringState, instructionFor, isStale, pendingProposal } from "./state.ts";
import { t } from "./texts.ts";

/**
 * Limits what the user can type. A longer text that is set from the state isn't cut by the input.
 */
const LONGEST_INSTRUCTION = 300;

/** New texts for shots, which the user edits and then uses or discards. */
function proposalView(state: AuthoringState, proposal: DramaAuthoringProposal): TemplateResult {
  const { canvas } = state;
  const { id } = proposal;
  const cannotResolve = !canvas.options.onResolveAuthoringProposal;
  // Worked out anew at each drawing, so undoing the edit makes the texts usable again. Being
  // outdated blocks only applying: the texts can still be edited and discarded.
  const isOutdated = canvas.draft !== undefined && isStale(state, canvas.draft, proposal);
  return html`<section class="drama-part" data-professional-authoring-proposal=${id}>
    <p class="muted" data-professional-candidate-status=${id} role="status">
      ${t(isOutdated ? "candidateOutdated" : "candidateEditable")}
    </p>
    <div class="drama-buttons" data-professional-authoring-actions>
      ${dramaAction({
        label: t("useCandidate"),
        icon: "check",
        kind: "primary",
        disabled: isOutdated || cannotResolve,
        marks: { "data-professional-authoring-apply": id },
        run: () => canvas.action(() => resolve(state, proposal, "apply")),
      })}
      ${dramaAction({
        label: t("discardCandidate"),
        kind: "quiet",
        disabled: cannotResolve,
        marks: { "data-professional-authoring-discard": id },
        run: () => canvas.action(() => resolve(state, proposal, "discard")),
      })}
    </div>
    <div class="drama-entries">
      ${repeat(
        state.candidates.get(id) ?? proposal.shots,
        ({ shotId }) => shotId,
        (candidate) => candidateView(state, proposal, candidate),
      )}
    </div>
  </section>`;
}

function candidateView(
  state: AuthoringState,
  { id, shots }: DramaAuthoringProposal,
  { shotId, prompt, subtitle }: DramaShotCandidate,
): TemplateResult {
  const number = shotNumber(state.canvas.episode(), shotId);
  function write(change: Partial<DramaShotCandidate>): void {
    // Read at the time of the input, not taken from the drawing, so that what was typed into the
    // other fields since then isn't lost.
    const candidates = state.candidates.get(id) ?? shots;
    // Builds a new list instead of changing the old one, which may be the proposal's own. With
    // shots a and b, typing a prompt for b replaces only b's entry: a's stays, and so does b's
    // subtitle.
    state.candidates.set(
      id,
      candidates.map((candidate) => (candidate.shotId === shotId ? { ...candidate, ...change } : candidate)),
    );
    state.canvas.update();
  }
  const textOf = (event: Event) => (event.target as HTMLTextAreaElement).value;
  // A candidate without a subtitle gets no field for one, but an empty subtitle does. `live`
  // compares with what the textarea holds now instead of what was last drawn, so typed text and
  // state can't drift apart.
  return html`<section class="drama-field">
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
        ? nothing
        : html`<textarea
            class="input"
            rows="2"
            data-professional-candidate-subtitle=${shotId}
            aria-label=${t("candidateSubtitle", { number })}
            .value=${live(subtitle)}
            @input=${(event: Event) => write({ subtitle: textOf(event) })}
          ></textarea>`
    }
  </section>`;
}

async function resolve(
  state: AuthoringState,
  proposal: DramaAuthoringProposal,
  decision: "apply" | "discard",
): Promise<void> {
  const { canvas } = state;
  const { onResolveAuthoringProposal } = canvas.options;
  if (!onResolveAuthoringProposal || !canvas.draft) return;
  // The draft or the wish may have changed since the button was drawn. A discard goes on, since it
  // writes no texts.
  if (decision === "apply" && isStale(state, canvas.draft, proposal)) return;
  // The host gets a copy, so nothing it does to the texts can reach the stored candidates or the
  // proposal. Texts that the user never edited come from the proposal itself, and a discard sends
  // none.
  const texts = decision === "apply" ? structuredClone(state.candidates.get(proposal.id) ?? proposal.shots) : undefined;
  const isTaken = await canvas.replaceDraft((saved) => onResolveAuthoringProposal(saved, proposal.id, decision, texts));
  // The edited texts stay when the change wasn't taken, so the user can try again without typing
  // them anew.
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
  // Each input redraws because the wish counts in `isStale`. If the waiting texts were made from
  // "darker", typing "brighter" outdates them, and typing "darker" again makes them usable,
  // provided that the draft still matches.
  const wish = html`<input
    class="input"
    maxlength=${LONGEST_INSTRUCTION}
    data-professional-revision-instruction
    placeholder=${t("instructionHint")}
    .value=${live(instructionFor(state, shotId))}
    @input=${(event: Event) => {
      instructions.set(shotId, (event.target as HTMLInputElement).value);
      canvas.update();
    }}
  />`;
  const request = () => html`${dramaField(t("instruction"), wish)}
  ${authoringControl(state, {
    kind: "shot",
    target: shotId,
    label: t("revise"),
    icon: "wand",
    name: "data-professional-revise-shot",
    run: () => reviseShot(state, shotId),
  })}
  ${errorLine(state, "shot", shotId)}`;
  // A waiting proposal is shown even if the host offers no revisions; only the wish and the button
  // to ask depend on `onReviseShot`.
  return html`${proposal ? proposalView(state, proposal) : nothing}${canvas.options.onReviseShot ? request() : nothing}`;
}

/** New texts for all shots of the open episode. */
export function refinementView(state: AuthoringState): TemplateResult {
  const proposal = pendingProposal(state);
  return html`${proposal ? proposalView(state, proposal) : html`<p class="muted">${t("polishHint")}</p>`}
  ${authoringControl(state, {
    kind: "script",
    label: t(proposal ? "makeCandidatesAgain" : "makeCandidates"),
    icon: "sparkles",
    name: "data-professional-refine-start",
    look: proposal ? "plain" : "primary",
    run: () => refineEpisode(state, state.canvas.rooms.authoring.showRefinement),
  })}
  ${errorLine(state, "script")}`;
}
