import type { Session } from "../../../shared/session/session.ts";
import { PLUGIN_IDS } from "../../../shared/skills/plugin-ids.ts";
import { showToast } from "../../controls/floating/toasts.ts";
import type { PanelServices } from "../panel.ts";
import { createVelmoraMediaBilling } from "./billing/media-billing.ts";
import {
  isPluginEnabled,
  languageModelUnavailableReason,
  markResultViewed,
  readThreadsAgain,
  storedThreadIds,
  studioWindow,
} from "./glue.ts";
import { PROMPT_CORVANTA_SESSION_PREFIX } from "./media-tasks/sessions-to-read.ts";
import type { StudioServices } from "./studio-page.ts";
import { t } from "./texts.ts";

type TabServices = Pick<StudioServices, "open" | "load" | "shownTab">;

const DRAFT_PREFIXES = ["draft-", "video-draft-"].map((part) => PROMPT_CORVANTA_SESSION_PREFIX + part);
/** The results in other threads tell which drafts have been sent. */
const OTHER_THREADS_READ = 40;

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
    if (!summary) return loadSessionFresh(sessionId);
    const version = `${mediaAccount.epoch()} ${summary.updatedAt}`;
    const known = reads.get(sessionId);
    if (known?.version === version) return known.session;
    const session = loadSessionFresh(sessionId);
    reads.set(sessionId, { version, session });
    // What failed, or was refused while the account changed, is asked for again.
    const forget = () => {
      if (reads.get(sessionId)?.session === session) reads.delete(sessionId);
    };
    session.then((found) => found ?? forget(), forget);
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

    loadRevisionDraftSessions() {
      const recent = page.recentThreads().map(({ id }) => id);
      const known = [...recent, ...storedThreadIds(), page.viewedSessionId() ?? ""];
      const drafts = known.filter((id) => DRAFT_PREFIXES.some((prefix) => id.startsWith(prefix)));
      return mediaAccount.sessions([...new Set([...drafts, ...recent.slice(0, OTHER_THREADS_READ)])]);
    },

    async openHistorySession(sessionId) {
      const epoch = mediaAccount.epoch();
      if (!(await loadSession(sessionId)) || !mediaAccount.isCurrent(epoch)) return false;
      return (await page.openThread(sessionId)) && mediaAccount.isCurrent(epoch);
    },

    async onGenerationComplete(sessionId) {
      const epoch = mediaAccount.epoch();
      if (!mediaAccount.isCurrent(epoch)) return;
      if (sessionId && !(await loadSessionFresh(sessionId))) return;
      if (mediaAccount.isCurrent(epoch)) await readThreadsAgain();
    },

    async rememberDirection(request) {
      if (!isPluginEnabled(PLUGIN_IDS.llmWiki)) {
        showToast(t("wikiUnavailable"));
        return false;
      }
      const response = await page.api.rememberPromptCorvantaDirection(request);
      page.applyResponse(response);
      if (response.pendingApproval) return true;
      showToast(t("noApproval"));
      return false;
    },
  };
}
