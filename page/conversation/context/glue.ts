/*
 * Joins the context views to the page: it gathers the session's state, draws the memory and
 * compaction panels and updates the meter's text. startContextBudget has to run first, because it
 * creates the function that each render calls to report which candidates are showing. After that,
 * renders come through the shared render registry. Answers to a memory go out to the session's
 * actions, and focus returns to the composer.
 */
import { render as draw, nothing } from "lit-html";
import { holdEarlyPresses } from "../../controls/floating/early-press.ts";
import { el } from "../../shell/elements.ts";
import { joinRender } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { sessionRuntimeProjectionStore } from "../../shell/stores.ts";
import {
  confirmSessionMemoryCandidate,
  declineSessionMemoryCandidate,
  retrySessionCompaction,
} from "../../shell/turns/compaction.ts";
import { setAttribute, setText } from "../element.ts";
import { contextMeter } from "./budget-view.ts";
import { renderCompactionControls } from "./compaction-panel.ts";
import { renderSemanticMemoryCandidates, unconfirmedMemory } from "./memory-candidates.ts";

/**
 * Assigned at start, not at import, since it is bound to the panels' container.
 */
let showsNow: ReturnType<typeof holdEarlyPresses>;

export function startContextBudget(): () => void {
  showsNow = holdEarlyPresses(el.composerContextPanels);
  return joinRender("contextBudget", renderContextBudget);
}

/** Draws the panels above the composer. The meter is kept current, but stays hidden. */
export function renderContextBudget(): void {
  const sessionId = state.session?.id ?? "";
  // A bootstrap that describes another session is treated as absent, so its memories and its
  // compaction can't show under the viewed thread.
  const bootstrap = state.bootstrap?.activeSessionId === sessionId ? state.bootstrap : null;
  const compaction = sessionRuntimeProjectionStore.get(sessionId)?.compaction ?? null;
  const candidates = unconfirmedMemory(sessionId, bootstrap?.semanticMemoryCandidates ?? []);
  const panels = [
    renderSemanticMemoryCandidates(candidates, confirmMemory, declineMemory),
    renderCompactionControls(sessionId, compaction ?? bootstrap?.compaction ?? null, retrySessionCompaction),
  ];
  draw(panels, el.composerContextPanels);
  // The container hides only when both renderers returned the nothing marker, which is compared by
  // identity.
  setAttribute(
    el.composerContextPanels,
    "hidden",
    panels.every((panel) => panel === nothing),
  );
  // The joined ids tell one set of candidates from another, such as "1,2" from "1". With no
  // candidates the empty string becomes null.
  showsNow(candidates.map(({ receiptId }) => receiptId).join() || null);

  // The meter takes its compaction from the projection store alone; the bootstrap's copy is a
  // fallback for the panel.
  const { text, tooltip, warning } = contextMeter(state.contextBudget, compaction);
  setText(el.composerContextBudget, text);
  setAttribute(el.composerContextBudget, "title", tooltip);
  el.composerContextBudget.classList.toggle("warning", warning);
}

function confirmMemory(sessionId: string, receiptId: string): void {
  // The request isn't awaited, so focus moves at once and doesn't depend on the outcome.
  void confirmSessionMemoryCandidate(sessionId, receiptId);
  el.composer.focus();
}

function declineMemory(sessionId: string, receiptId: string): void {
  void declineSessionMemoryCandidate(sessionId, receiptId);
  el.composer.focus();
}
