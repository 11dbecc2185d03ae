// Moments at which other subjects act on what the shell has done; they join from their `glue.ts`.
import type { ApprovalRequest, DecidedApproval } from "../../shared/approvals/approval-request.ts";
import type { DesktopPreferences } from "../../shared/preferences/desktop-preferences.ts";
import type { RuntimeEvent } from "../../shared/session/progress/runtime-event.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";
import { createSignal } from "../../shared/signal.ts";
import type { SecondarySurface } from "./state/chrome.ts";

export interface AppliedResponse {
  response: SessionResponse;
  /** The approval that was pending before. */
  previousApproval: ApprovalRequest | null;
  /** The caller tells the task attention of the pending approval itself. */
  deferApprovalAttentionSync: boolean;
}

/** The login gate or the loading overlay has given way to the conversation. */
export const workbenchEntered = createSignal();

/** The user leaves the viewed thread for another one or for the welcome surface: what waited for it gives up. */
export const threadLeft = createSignal();

/** A response has arrived, of whatever session. */
export const responseReceived = createSignal<SessionResponse>();

/** The viewed thread now shows a response. */
export const responseApplied = createSignal<AppliedResponse>();

/** The page has taken bootstrap data over, with the lifecycle of every session. */
export const workbenchTaken = createSignal();

/** The page has taken a runtime event, of whatever session, and the state shows it. */
export const runtimeEventAccepted = createSignal<RuntimeEvent>();

/** An event has brought or ended the pending approval of a session, viewed or not. */
export const pendingApprovalChanged = createSignal<{ sessionId: string }>();

/** The host has acted on the user's decision. */
export const approvalDecided = createSignal<DecidedApproval>();

/** The draft's text or attachments have changed: a gate that was opened for the earlier draft gives up. */
export const draftChanged = createSignal();

/** The files of the viewed thread's workspace have to be listed anew. */
export const workspaceTreeOutdated = createSignal();

/** The user has gone to another view or surface: what waited for an account or a set-up gives up. */
export const placeLeft = createSignal();

export const surfaceShown = createSignal<{ surface: SecondarySurface; previous: SecondarySurface }>();

/** All plugin panels but the given one close: their gates, timers and playback end. */
export const pluginPanelsHidden = createSignal<HTMLElement | undefined>();

/** The host has stored a change of the preferences. */
export const preferencesSaved = createSignal<DesktopPreferences>();
