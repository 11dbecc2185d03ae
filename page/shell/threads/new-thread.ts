/*
 * Moves the page to a new chat, represented by a placeholder session until the host has a thread.
 * Opening one first leaves any panel, then picks the folder, swaps the drafts, resets the state
 * tied to the previous thread and renders. The swap reads the old state, so it has to precede the
 * resets.
 */
import { isDefaultWorkspacePath } from "../../../shared/paths.ts";
import type { Session } from "../../../shared/session/session.ts";
import { getComposerText, setComposerCaret } from "../../composer/editing/composer-text.ts";
import { closeMenu } from "../../controls/floating/menu.ts";
import { afterLeavingPanel } from "../chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../chrome/surfaces.ts";
import { setActiveView } from "../chrome/views.ts";
import { generations, sessionOpenGuard } from "../guards.ts";
import { clearRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { threadLeft } from "../signals.ts";
import { state } from "../state.ts";
import { newChatDraft, showDraftOf } from "./drafts.ts";
import { hydrateTaskTimeline, resetTurnRuntimeProjection, resetWelcomeRuntimeProjection } from "./turn-state.ts";

/** Stands for a thread that the host doesn't know yet: it creates one with the first prompt. */
export function createWelcomeSession(workspacePath: string): Session {
  const now = new Date().toISOString();
  return {
    id: `welcome-${now}-${crypto.randomUUID()}`,
    title: "",
    summary: "",
    workspacePath,
    messages: [],
    attachmentMemory: [],
    executionHistory: [],
    runtimeSteps: [],
    toolActionResults: [],
    checkpoints: [],
    turnElapsedMs: {},
    turnEnds: {},
    lifecycleState: "draft",
    rewindCount: 0,
    lastVerificationSummary: null,
    pendingIntent: null,
    runtimeSummary: {
      state: "draft",
      currentPhase: "Ready",
      nextStep: "Describe the first task.",
      blockingReason: null,
      verificationStatus: "idle",
      updatedAt: now,
    },
  };
}

/**
 * Relies on the prefix that createWelcomeSession gives; refreshBootstrap uses it to avoid asking
 * the host for such an id.
 */
export const isWelcomeSession = ({ id }: Session): boolean => id.startsWith("welcome-");

/** Shows the place where a thread starts, for a workspace or for the default one. The caller renders. */
export function enterWelcomeSurface(workspacePath = ""): void {
  generations.mediaContinuationNavigationRevision++;
  // A refresh under way finds its number outdated and returns false instead of moving the view.
  generations.bootstrapRefreshGeneration++;
  sessionOpenGuard.invalidate();
  // The model is read before showDraftOf takes the draft out of those left. An empty draft gives
  // none.
  const session = { ...createWelcomeSession(workspacePath), modelPreference: newChatDraft()?.model };
  threadLeft.emit();
  // Stores the draft of the thread being left with its folder and model, which come from
  // state.session, activeSessionId and welcomeProjectSelectionPath. Setting those first would file
  // it under the wrong owner or folder.
  showDraftOf(session);
  const isDefault = isDefaultWorkspacePath(workspacePath, state.bootstrap?.defaultWorkspacePath ?? "");
  state.videoReelmarkPendingContinuation = null;
  state.activeSessionId = null;
  state.pendingSessionNavigation = null;
  state.pendingUserMessage = null;
  state.approvalModalOpen = false;
  state.welcomeThreadPending = true;
  // Empty stands for the default workspace, even when its path was passed explicitly.
  state.welcomeProjectSelectionPath = isDefault ? "" : workspacePath;
  state.welcomeProjectPickerOpen = false;
  state.welcomeProjectPickerQuery = "";
  state.welcomeProjectPickerPendingResponse = true;
  state.session = session;
  hydrateTaskTimeline(state.session);
  resetTurnRuntimeProjection();
  resetWelcomeRuntimeProjection();
}

export function openNewThreadModal(workspacePath = ""): void {
  afterLeavingPanel(() => showNewThread(workspacePath));
}

function showNewThread(workspacePath: string): void {
  closeMenu();
  state.threadWorkspaceModalOpen = false;
  setSecondarySurface("none");
  // Without a folder of its own it goes on in that of its draft.
  enterWelcomeSurface(workspacePath.trim() || (newChatDraft()?.folder ?? ""));
  setActiveView("workbench");
  clearRuntimeError();
  render();
  // The new chat may show a draft again, so typing goes on at its end: after "an idea" the caret
  // is at 7.
  setComposerCaret(getComposerText().length);
}
