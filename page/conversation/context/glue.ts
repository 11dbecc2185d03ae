import { render as draw, nothing } from "lit-html";
import { el } from "../../shell/elements.ts";
import { state } from "../../shell/state.ts";
import { sessionRuntimeProjectionStore } from "../../shell/stores.ts";
import { confirmSessionMemoryCandidate, retrySessionCompaction } from "../../shell/turns/compaction.ts";
import { setAttribute, setText } from "../element.ts";
import { contextMeter } from "./budget-view.ts";
import { renderCompactionControls } from "./compaction-panel.ts";
import { renderSemanticMemoryCandidates } from "./memory-candidates.ts";

/** Draws the panels above the composer. The meter is kept current, but stays hidden. */
export function renderContextBudget(): void {
  const sessionId = state.session?.id ?? "";
  const bootstrap = state.bootstrap?.activeSessionId === sessionId ? state.bootstrap : null;
  const compaction = sessionRuntimeProjectionStore.get(sessionId)?.compaction ?? null;
  const panels = [
    renderSemanticMemoryCandidates(sessionId, bootstrap?.semanticMemoryCandidates ?? [], confirmSessionMemoryCandidate),
    renderCompactionControls(sessionId, compaction ?? bootstrap?.compaction ?? null, retrySessionCompaction),
  ];
  draw(panels, el.composerContextPanels);
  setAttribute(
    el.composerContextPanels,
    "hidden",
    panels.every((panel) => panel === nothing),
  );

  const { text, tooltip, warning } = contextMeter(state.contextBudget, compaction);
  setText(el.composerContextBudget, text);
  setAttribute(el.composerContextBudget, "title", tooltip);
  el.composerContextBudget.classList.toggle("warning", warning);
}
