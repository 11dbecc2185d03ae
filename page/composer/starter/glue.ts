/*
 * Connects the starter guide to the composer, the shared state and the page's render passes.
 * `startThreadStarter` creates the guide, offers its functions to the composer's other parts and
 * registers two render steps: one syncs the skill binding and the poster route, the other works
 * out visibility and redraws. `state.threadStarterPosterSessionId` is the shared mark of a poster
 * destination; leaving the thread or pressing the cancel button resets it to null, and the
 * destination row is hidden while it is null.
 */
import { render as draw, html } from "lit-html";
import { icon } from "../../controls/icon.ts";
import { hasShownMessages } from "../../conversation/turn/viewed-turns.ts";
import { hasActiveTaskDockRuntime } from "../../shell/chrome/rail/task-dock.ts";
import { el } from "../../shell/elements.ts";
import { joinRender, render } from "../../shell/render.ts";
import { threadLeft } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { isComposerBusy, isComposerStopMode } from "../../shell/turns/composer-mode.ts";
import { hasWaitingPrompts } from "../../shell/turns/queue/queue-card.ts";
import { joinComposer } from "../neighbours.ts";
import {
  applyThreadStarterAction,
  submitThreadStarterPoster,
  syncThreadStarterPosterRoute,
} from "./starter-actions.ts";
import {
  creativeStarterDraftSnapshot,
  replaceCreativeStarterDraft,
  restoreCreativeStarterDraft,
  syncThreadStarterSkillBinding,
} from "./starter-draft.ts";
import { canShowGuide, createThreadStarterGuide } from "./starter-guide.ts";
import { t } from "./texts.ts";

/**
 * Registers listeners and render steps and returns nothing to undo them with, so it is meant to
 * run once, after the elements in `el` exist.
 */
export function startThreadStarter(): void {
  const guide = createThreadStarterGuide({
    root: el.threadStarterGuide,
    examples: el.threadStarterExamples,
    controls: el.threadStarterControls,
    composer: el.composer,
    getSnapshot: creativeStarterDraftSnapshot,
    replaceText: replaceCreativeStarterDraft,
    restoreText: restoreCreativeStarterDraft,
    onAction: applyThreadStarterAction,
    // The arrow function keeps `focus` attached to its element; passed on its own, the method
    // would lose its receiver and throw when called.
    focusComposer: () => el.composer.focus(),
  });
  joinComposer({
    threadStarterIsVisible,
    // The wrapper hands over the guide's `clearSelection`, because the guide exists only inside
    // this function and the imported submit function can't reach it otherwise.
    submitThreadStarterPoster: () => submitThreadStarterPoster(guide.clearSelection),
    syncDraft: guide.syncDraft,
    snapshotSelection: guide.snapshotSelection,
    restoreSelection: guide.restoreSelection,
  });
  // The poster destination and the chosen card belong to the thread being left. Both are dropped
  // together, so the next thread doesn't start with a destination or selection that was made
  // elsewhere.
  threadLeft.on(() => {
    state.threadStarterPosterSessionId = null;
    guide.clearSelection();
  });
  joinRender("starterBinding", () => {
    syncThreadStarterSkillBinding();
    syncThreadStarterPosterRoute();
  });
  joinRender("starterGuide", () => {
    // Worked out once per pass, so the class on the workbench and the guide itself can't disagree.
    const visible = threadStarterIsVisible();
    el.viewWorkbench.classList.toggle("thread-starter-active", visible);
    // Runs whether or not the guide is visible, since the destination row depends on the poster
    // mark alone.
    drawDestination();
    guide.render({ sessionId: state.session?.id ?? null, visible, disabled: isComposerBusy() });
  });
}

function threadStarterIsVisible(): boolean {
  const { session } = state;
  // Without a session there is no thread to start, and the fields read below would not exist.
  if (!session) return false;
  // `runtimeSteps` and `toolActionResults` may be absent and then count as empty.
  // `executionHistory` has no default, so a session must bring it.
  const { executionHistory, runtimeSteps = [], toolActionResults = [] } = session;
  // Gathers three facts and leaves the verdict to `canShowGuide`. A pending welcome thread counts
  // as ready even without a project path, but only in the workbench view. A runtime step counts as
  // content only if it has a `turnMessageId`; with two steps that both lack one and nothing else
  // in the thread, `hasContent` stays false.
  return canShowGuide({
    ready: state.activeView === "workbench" && (state.welcomeThreadPending || !!state.bootstrap?.activeProject.path),
    hasContent:
      hasShownMessages() ||
      hasWaitingPrompts() ||
      executionHistory.length + toolActionResults.length > 0 ||
      runtimeSteps.some(({ turnMessageId }) => turnMessageId),
    busy: state.pendingUserMessage !== null || hasActiveTaskDockRuntime() || isComposerStopMode(),
  });
}

function drawDestination(): void {
  // The mark is cleared before `render` is called, so the pass that this asks for finds null and
  // hides the row. Focus goes back to the composer because the button just pressed disappears with
  // that row.
  const cancel = () => {
    state.threadStarterPosterSessionId = null;
    el.composer.focus();
    render();
  };
  el.threadStarterDestination.hidden = state.threadStarterPosterSessionId === null;
  // The content is drawn even while the row is hidden. lit-html updates the same container in
  // place, and both texts are fetched again with each draw.
  draw(
    html`${icon("photo")}${t("destination")}
      <button type="button" class="icon-button small" aria-label=${t("cancelDestination")} data-tooltip=${t("cancelDestination")} @click=${cancel}>
        ${icon("x")}
      </button>`,
    el.threadStarterDestination,
  );
}
