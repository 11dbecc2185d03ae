// What work that waits compares with before it goes on: whoever began under an older value drops its result.

import type { Session } from "../../shared/session/session.ts";
import { createLatestOnlyGuard } from "../controls/latest-only.ts";

/** Only ever raised. */
export const generations = {
  /** By every refresh of the bootstrap data and by the welcome surface. */
  bootstrapRefreshGeneration: 0,
  /** Whenever the gateway connection changes: a login, another key, a disconnect, another site. */
  accountConnectionGeneration: 0,
  /** By every navigation, so that results don't open under a user who went elsewhere. */
  mediaContinuationNavigationRevision: 0,
  /** By every change of the composer's text, attachments or skill. */
  composerDraftRevision: 0,
};

/** Opening a thread. */
export const sessionOpenGuard = createLatestOnlyGuard();

/** The last record of each opened thread, with which it is painted at once when it is opened again. */
export const sessionDetailCache = new Map<string, Session>();
