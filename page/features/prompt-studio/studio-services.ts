/*
 * Assembles the services object of the studio from the tab controls it is given, the window's
 * account access and the thread functions. Its own part is a cache of session reads: loadSession
 * answers from it while the account epoch and the thread's updatedAt stay the same, and otherwise
 * goes through loadSessionFresh.
 */
import type { Session } from "../../../shared/session/session.ts";
import { showToast } from "../../controls/floating/toasts.ts";
import type { PanelServices } from "../panel.ts";
import { createVelmoraMediaBilling } from "./billing/media-billing.ts";
import { languageModelUnavailableReason, markResultViewed, studioWindow } from "./glue.ts";
import type { StudioServices } from "./studio-page.ts";
import { studioThreads } from "./threads/glue.ts";

type TabServices = Pick<StudioServices, "open" | "load" | "shownTab" | "visits">;

export function createStudioServices(page: PanelServices, tabs: TabServices): StudioServices {
  const { mediaAccount, accountSync } = studioWindow;
  const reads = new Map<string, { version: string; session: Promise<Session | null> }>();

  async function loadSessionFresh(sessionId: string): Promise<Session | null> {
    if (!sessionId) return null;
    const sessions = await mediaAccount.sessions([sessionId]);
    return sessions.find(({ id }) => id === sessionId) ?? null;
  }

  function loadSession(sessionId: string): Promise<Session | null> {
    const summary = page.recentThreads().find(({ id }) => id === sessionId);
    // Without a summary there is no version to compare, so this read isn't cached.
    if (!summary) return loadSessionFresh(sessionId);
    // With the epoch in the key, a thread read under one epoch isn't served under the next, even
    // if updatedAt is unchanged.
    const version = `${mediaAccount.epoch()} ${summary.updatedAt}`;
    const known = reads.get(sessionId);
    if (known?.version === version) return known.session;
    const session = loadSessionFresh(sessionId);
    // Stored before it settles, so that calls made meanwhile share one request.
    reads.set(sessionId, { version, session });
    // What failed, or was refused while the account changed, is asked for again; so is a thread at work, whose end the
    // window's list of threads doesn't always tell.
    const forget = () => {
      // A read for a newer version may have taken this place by now, and its entry must stay.
      if (reads.get(sessionId)?.session === session) reads.delete(sessionId);
    };
    // The rejection handler only clears the entry; the caller still gets the failure through the
    // returned promise.
    session.then((found) => {
      if (!found || found.runtimeSummary.state === "executing") forget();
    }, forget);
    return session;
  }

  return {
    ...tabs,
    billing: createVelmoraMediaBilling(page.api),
    accountSync,
    mediaAccount,
    notify: (message) => showToast(message),
    onResultViewed: markResultViewed,
    revisionUnavailableReason: languageModelUnavailableReason,
    loadSession,
    loadSessionFresh,
    ...studioThreads(page, mediaAccount),
  };
}
