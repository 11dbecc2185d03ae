/// <reference types="vite/client" />
// The page with a host whose answers a test decides.
import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { PageBootstrapData } from "../../bridge/channels/session.ts";
import { createDefaultDesktopPreferences } from "../../shared/preferences/desktop-preferences.ts";
import type { SessionLifecycleProjection } from "../../shared/session/progress/lifecycle-projection.ts";
import type { RecentSessionSummary } from "../../shared/session/recent-session.ts";
import type { Session } from "../../shared/session/session.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";
import markup from "../index.html?raw";
import { execution, queue, summary } from "../runtime/session-records.fixture.ts";
import { createState, state } from "./state.ts";
import { createWelcomeSession } from "./threads/new-thread.ts";

/** Puts the page's markup into the document, forgets what the page knew, and answers its requests with `members`. */
export function openPage(members: Partial<CorvantaApi>): void {
  // Only the children of the parsed body move over; the document's head and the attributes of its
  // body stay as they were. Spreading copies the live collection into a list before the elements
  // are moved.
  document.body.replaceChildren(...new DOMParser().parseFromString(markup, "text/html").body.children);
  // Fills the existing object instead of replacing it, because the modules under test have
  // imported that very object. A key that createState doesn't set would keep its value from an
  // earlier test.
  Object.assign(state, createState());
  // Answers for three requests that a test needn't care about. The bootstrap data is built anew at
  // each call, so a change that one caller makes doesn't reach the next.
  const quiet = {
    getBootstrapData: async () => bootstrapData(),
    readRuns: async () => [],
    cfFindPublishedAddresses: async () => [],
  };
  // The members come last and replace the quiet answers. A request that is in neither is
  // undefined, so calling it throws.
  Object.assign(globalThis, { corvantaApi: { ...quiet, ...members } });
}

/**
 * The changes are spread last, so they can override the id and the title too. Without them
 * storedSession("a") is a welcome session with the id "a" and the title "Thread a".
 */
export const storedSession = (id: string, changes: Partial<Session> = {}): Session => ({
  ...createWelcomeSession("/projects/project"),
  id,
  title: `Thread ${id}`,
  ...changes,
});

export const recentSession = (id: string, changes: Partial<RecentSessionSummary> = {}): RecentSessionSummary => ({
  id,
  title: `Thread ${id}`,
  lastPrompt: "",
  updatedAt: "2026-01-05T09:00:00.000Z",
  workspaceName: "project",
  workspacePath: "/projects/project",
  lifecycleState: "completed",
  isRunning: false,
  ...changes,
});

/** As much of the workbench as the page can't do without. */
export function bootstrapData(changes: Partial<PageBootstrapData> = {}): PageBootstrapData {
  // The active id follows the starter session: a starter with the id "a" gives "a", and none gives
  // null. An activeSessionId among the changes overrides either, since they are spread last.
  const data: Partial<PageBootstrapData> = {
    activeSessionId: changes.starterSession?.id ?? null,
    activeProject: { name: "project", path: "/projects/project" },
    defaultWorkspacePath: "/projects/corvanta_workspace",
    starterSession: null,
    recentSessions: [],
    recentProjects: [],
    sessionLifecycleProjections: [],
    executionHistory: [],
    runtimeSummary: summary("draft"),
    runtimeSteps: [],
    pendingApproval: null,
    queue: null,
    compaction: null,
    preferences: createDefaultDesktopPreferences(),
    ...changes,
  };
  // The cast hides what is left out: a field that isn't listed above reads as undefined although
  // its type may say otherwise.
  return data as PageBootstrapData;
}

/**
 * The runtime summary is the session's own unless the changes bring another, so the two agree by
 * default. As above, fields that aren't listed are undefined behind the cast.
 */
export function sessionResponse(session: Session, changes: Partial<SessionResponse> = {}): SessionResponse {
  const data: Partial<SessionResponse> = {
    session,
    runtimeSummary: session.runtimeSummary,
    runtimeSteps: [],
    executionHistory: [],
    pendingApproval: null,
    ...changes,
  };
  return data as SessionResponse;
}

/**
 * The revision goes into both the projection and its queue, and the session id into the
 * projection, the execution and the queue, so the parts agree. The changes replace whole fields: a
 * queue passed there has to carry its own session id and revision.
 */
export const lifecycle = (
  sessionId: string,
  revision: number,
  changes: Partial<SessionLifecycleProjection> = {},
): SessionLifecycleProjection => ({
  sessionId,
  userPaused: false,
  submissionId: null,
  operationId: null,
  revision,
  lifecycleState: "active",
  runtimeSummary: summary("executing"),
  runtimeSteps: [],
  execution: execution({ sessionId }),
  queue: { ...queue(revision), sessionId },
  pendingApproval: null,
  latestTurn: null,
  taskChain: null,
  terminal: false,
  ...changes,
});
