// What both studios do with the threads of the window.
import type { PromptCorvantaRememberDirectionRequest } from "../../../../shared/media/directions.ts";
import { draftSessionId } from "../../../../shared/media/revision/identity.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { render } from "../../../shell/render.ts";
import { state } from "../../../shell/state.ts";
import { refreshBootstrap } from "../../../shell/threads/bootstrap-refresh.ts";
import { defineTexts } from "../../../texts/texts.ts";
import type { PageServices } from "../../panel.ts";
import type { PromptCorvantaMediaAccountAccess } from "../account/media-account.ts";

const t = defineTexts({
  vaultDisabled: {
    "zh-CN": "DOZ Ariz 未启用，无法保存创作记录。",
    "en-US": "DOZ Ariz is disabled, so the creative record can't be saved.",
  },
  staged: {
    "zh-CN": "已发起创作记录审批，批准后保存到 DOZ Ariz 运行记录。",
    "en-US": "The creative record awaits your approval. Then it is saved with the run records of DOZ Ariz.",
  },
  notStaged: {
    "zh-CN": "本次创作记录暂时无法进入知识库审批。",
    "en-US": "This creative record can't be put forward for approval at the moment.",
  },
});

const DRAFT_PREFIXES = [draftSessionId("image", ""), draftSessionId("video", "")];
/** With their galleries the studios tell which drafts were sent. */
const RECENT_THREADS = 40;

const isDraftThread = (id: string) => DRAFT_PREFIXES.some((prefix) => id.startsWith(prefix));

export interface StudioThreads {
  /** Leaves the studio for a thread. Resolves to false if the account has no such thread. */
  openHistorySession(sessionId: string): Promise<boolean>;
  /** The threads that may hold unsent drafts, and the latest others. */
  loadRevisionDraftSessions(): Promise<Session[]>;
  /** Shows in the window's thread list, and in a thread on display, what a generation has brought. */
  onGenerationComplete(sessionId?: string): Promise<void>;
  /** Resolves to true if the direction awaits the user's approval. */
  rememberDirection(request: PromptCorvantaRememberDirectionRequest): Promise<boolean>;
}

export function studioThreads(page: PageServices, account: PromptCorvantaMediaAccountAccess): StudioThreads {
  const isOwned = async (sessionId: string) => (await account.sessions([sessionId])).length > 0;

  return {
    async openHistorySession(sessionId) {
      const epoch = account.epoch();
      return (await isOwned(sessionId)) && account.isCurrent(epoch) && page.openThread(sessionId);
    },

    loadRevisionDraftSessions() {
      const recent = page.recentThreads().map(({ id }) => id);
      const listed = state.bootstrap?.recentSessions.map(({ id }) => id) ?? [];
      const viewed = page.viewedSessionId() ?? "";
      const drafts = [...recent, ...listed, viewed].filter(isDraftThread);
      return account.sessions([...new Set([...drafts, ...recent.slice(0, RECENT_THREADS)])]);
    },

    async onGenerationComplete(sessionId) {
      const epoch = account.epoch();
      if (!account.isCurrent(epoch) || (sessionId && !(await isOwned(sessionId)))) return;
      if (!account.isCurrent(epoch)) return;
      await refreshBootstrap(true);
      render();
    },

    async rememberDirection(request) {
      const isVaultEnabled = state.pluginRegistry?.plugins.some(
        ({ id, status }) => id === "plugin-doz-ariz" && status === "enabled",
      );
      if (!isVaultEnabled) {
        showToast(t("vaultDisabled"));
        return false;
      }
      try {
        const response = await page.api.rememberPromptCorvantaDirection(request);
        page.applyResponse(response);
        const isStaged = response.pendingApproval !== null;
        showToast(t(isStaged ? "staged" : "notStaged"));
        return isStaged;
      } catch (error) {
        page.reportError("Failed to stage Prompt Corvanta direction memory", error);
        showToast(t("notStaged"));
        return false;
      }
    },
  };
}
