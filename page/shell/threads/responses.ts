/*
 * Brings host responses and bootstrap data into the page state. A response first updates the
 * stores and the bootstrap data for its own thread, whichever one is viewed; only if it may be
 * shown does it replace the session and the work around it, with the runtime projection store
 * winning over the response. The take functions copy the fields that come from either source.
 * projectBootstrapLifecycle lays the same store over bootstrap data, so the store must have taken
 * the news before it is called.
 */
import type { BootstrapData } from "../../../shared/session/bootstrap-data.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { mergeTaskChainForSession } from "../../runtime/task-chain.ts";
import { takeSkillRegistry } from "../registry-writes.ts";
import { renderPlace } from "../render.ts";
import { projectedRecentSessions, shownLifecycle } from "../selectors.ts";
import { responseApplied, responseReceived } from "../signals.ts";
import { debugRendererState } from "../start/diagnostics.ts";
import { state } from "../state.ts";
import { pendingSubmissions, sessionRuntimeProjectionStore } from "../stores.ts";
import { showDraftOf } from "./drafts.ts";
import { hydrateTaskTimeline, sanitizeWorkbenchSession, withHeardActions } from "./turn-state.ts";

export interface ResponseOptions {
  /** Shows the response even when another thread is viewed. */
  allowSessionChange?: boolean;
  /**
   * Passed on with responseApplied and not acted on here; false when left out.
   */
  deferApprovalAttentionSync?: boolean;
}

/**
 * The one way by which a response of the host enters the state. Returns false for a response of another thread than the
 * viewed one, which leaves the view as it is. The caller renders.
 */
export function applyResponse(response: SessionResponse, options: ResponseOptions = {}): boolean {
  const session = sanitizeWorkbenchSession(response.session);
  // These prompts are in the host's record now, so keeping them as pending would count them twice.
  // This happens for threads out of view as well.
  pendingSubmissions.deleteByMessageIds(new Set(session.messages.map(({ id }) => id)));
  if (response.sessionLifecycleProjection) {
    sessionRuntimeProjectionStore.applySessionProjection(response.sessionLifecycleProjection);
    // Reads the store, so it has to follow the line that updates it. The new object carries the
    // change to the sidebar even if the function returns early below.
    if (state.bootstrap) state.bootstrap = projectBootstrapLifecycle(state.bootstrap);
  }
  // Sent for every response, whereas responseApplied goes out only for one that has entered the
  // view.
  responseReceived.emit(response);
  // With no session in view there is nothing to protect, and the response is shown without
  // allowSessionChange.
  if (state.session && state.session.id !== session.id && !options.allowSessionChange) {
    renderPlace("sidebar");
    return false;
  }

  // Taken before the state is overwritten: listeners get the old approval to compare with, and
  // staysInSession would be true for any response once state.session is set.
  const previousApproval = state.pendingApproval;
  const staysInSession = state.session?.id === session.id;
  mergeTaskChainForSession(state.taskChainBySession, session.id, response.taskChain);
  // Once the store has heard of the session's life, it knows more than a response that was on its way.
  const projection = sessionRuntimeProjectionStore.get(session.id);
  // A store entry without a lifecycle projection doesn't count as heard, and the response's own
  // values are used.
  const newest = projection?.lifecycleProjection ? projection : null;

  if (!staysInSession) showDraftOf(session);
  state.pendingUserMessage = null;
  state.session = session;
  state.activeSessionId = session.id;
  hydrateTaskTimeline(session);
  takeWorkbenchView(response);
  takeSessionWork(response);
  state.runtimeSummary = newest?.runtimeSummary ?? response.runtimeSummary;
  state.runtimeSteps = newest?.runtimeSteps ?? session.runtimeSteps ?? response.runtimeSteps;
  const { toolActionResults = [] } = session;
  // Within the same thread the list still in the state holds actions heard since the response was
  // made, and they are kept. After a change of thread that list belongs to the old one and must
  // not be mixed in.
  state.toolActionResults = staysInSession ? withHeardActions(toolActionResults) : toolActionResults;
  // No fallback with ?? here: null from the store means that no approval is open, and an older
  // response must not bring one back.
  state.pendingApproval = newest ? newest.pendingApproval : response.pendingApproval;
  if (state.bootstrap) takeRegistries(state.bootstrap);

  // Must come after runtimeSummary is set, since it judges by the state and not by the response's
  // own summary.
  followOperation(response);
  if (response.pendingApproval) {
    const { id, title, turnMessageId } = response.pendingApproval;
    debugRendererState("response-pending-approval", { id, title, turnMessageId });
  }
  const { deferApprovalAttentionSync = false } = options;
  responseApplied.emit({ response, previousApproval, deferApprovalAttentionSync });
  return true;
}

/** What responses and bootstrap data tell alike of the workbench. */
export function takeWorkbenchView(view: SessionResponse | BootstrapData): void {
  state.workspaceContext = view.workspaceContext;
  state.permissionPolicy = view.permissionPolicy;
  state.developerSettings = view.developerSettings;
  state.providerSettings = view.providerSettings;
  state.accountAuth = view.accountAuth;
  state.commitHelper = view.commitHelper;
  state.signals = view.signals;
}

/** What both tell alike of the thread's work. */
export function takeSessionWork(view: SessionResponse | BootstrapData): void {
  state.executionOutline = view.executionOutline;
  state.executionHistory = view.executionHistory;
  state.approvalHistory = view.approvalHistory;
  // A view without a budget clears the old one, which would otherwise stand for the wrong thread.
  state.contextBudget = view.contextBudget ?? null;
  state.planPhases = view.planPhases;
  state.activity = view.activity;
}

export function takeRegistries(bootstrap: BootstrapData): void {
  state.mcpRegistry = bootstrap.mcpRegistry;
  state.pluginRegistry = bootstrap.pluginRegistry;
  takeSkillRegistry(bootstrap.skillRegistry);
  state.providerUsage = bootstrap.providerUsage;
  state.routePolicy = bootstrap.routePolicy;
  state.automationQueue = bootstrap.automationQueue;
}

/** The bootstrap data with what the page has heard of the sessions since. */
export function projectBootstrapLifecycle(bootstrap: BootstrapData): BootstrapData {
  const recentSessions = projectedRecentSessions(bootstrap.recentSessions);
  const { activeSessionId, starterSession } = bootstrap;
  const projection = activeSessionId ? sessionRuntimeProjectionStore.get(activeSessionId) : null;
  // Nothing heard of the active thread: only the recent list is projected, and the other fields
  // stay as the host gave them.
  if (!projection?.lifecycleProjection) return { ...bootstrap, recentSessions };

  const { runtimeSteps, pendingApproval, lifecycleProjection } = projection;
  const runtimeSummary = projection.runtimeSummary ?? bootstrap.runtimeSummary;
  const lifecycleState = shownLifecycle(lifecycleProjection);
  // Steps and approval replace the host's even when empty, while summary and queue fall back to
  // it. starterSession is changed only when it is the active thread, because the projection speaks
  // of that thread alone.
  return {
    ...bootstrap,
    recentSessions,
    runtimeSummary,
    runtimeSteps,
    pendingApproval,
    queue: projection.queue ?? bootstrap.queue,
    starterSession:
      starterSession?.id === activeSessionId
        ? { ...starterSession, lifecycleState, runtimeSummary, runtimeSteps }
        : starterSession,
  };
}

/**
 * Marks the thread as the one at work while its summary says so or an approval is open. Otherwise
 * it takes back only its own mark: with "a" marked, a completed response for "b" leaves "a" in
 * place.
 */
function followOperation({ session, pendingApproval }: SessionResponse): void {
  const goesOn = ["executing", "verifying", "awaiting_approval"].includes(state.runtimeSummary?.state ?? "");
  if (goesOn || pendingApproval) state.operationSessionId = session.id;
  else if (state.operationSessionId === session.id) state.operationSessionId = null;
}
