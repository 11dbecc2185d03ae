// Joins the studio to the window. Part of every start, so all else waits in the panel.
import type { MediaTarget } from "../../../shared/attention/records.ts";
import { taskAttention } from "../../approvals/attention/glue.ts";
import { joinAttention } from "../../approvals/attention/studios/studios.ts";
import { showToast } from "../../controls/floating/toasts.ts";
import { joinMediaStudio } from "../../settings/login/account/media-studio.ts";
import { accountConnectionAllowsWorkbench } from "../../settings/login/gate/login-view.ts";
import { currentVelmoraLlmUnavailableReason } from "../../settings/login/glue.ts";
import { state } from "../../shell/state.ts";
import type { PageServices } from "../panel.ts";
import { createPromptCorvantaAccountSync } from "./account/account-sync.ts";
import { createPromptCorvantaMediaAccountAccess } from "./account/media-account.ts";
import type { StudioPanel } from "./panel.ts";

const PANEL = "plugin-prompt-corvanta";

/** What the panel takes over when it is mounted. */
export interface StudioWindow {
  accountSync: ReturnType<typeof createPromptCorvantaAccountSync>;
  mediaAccount: ReturnType<typeof createPromptCorvantaMediaAccountAccess>;
  /** Set while there is a panel. */
  panel: StudioPanel | undefined;
}

export let studioWindow: StudioWindow;

export function startPromptStudio(page: PageServices): void {
  /** Puts the emptied studios back. */
  let restore: (() => void) | undefined;
  let suspendedAccount = "";

  function resetView(): void {
    accountSync.reset();
    const undo = studioWindow.panel?.resetAccount();
    // A second key may be tried while the first is still being checked.
    restore ??= undo;
  }

  const accountSync = createPromptCorvantaAccountSync(page.api, {
    isAvailable: () => accountConnectionAllowsWorkbench(page.account()?.connection.status),
    notify: showToast,
  });
  const mediaAccount = createPromptCorvantaMediaAccountAccess(page.api, resetView);
  studioWindow = { accountSync, mediaAccount, panel: undefined };

  joinMediaStudio({
    open: (view) => void page.open(PANEL).then((panel) => panel?.open(view)),
    suspendAccount() {
      if (!restore) suspendedAccount = accountIdentity();
      mediaAccount.suspend();
    },
    resumeAccount() {
      mediaAccount.resume();
      // A refused key leaves the account as it was, and what its user was writing belongs to it.
      if (accountIdentity() === suspendedAccount) restore?.();
      restore = undefined;
    },
    forgetAccount: accountSync.reset,
  });

  const loadPanel = () => page.load(PANEL);
  joinAttention({
    image: {
      open: async (target, record) => (await (await loadPanel()).load("image")).openResult(target, record),
      isExactOpen: (target) => studioWindow.panel?.showsResult(target) ?? false,
      reveal: () => void studioWindow.panel?.open("image"),
    },
    video: {
      open: async (target, record) => (await (await loadPanel()).load("video")).openResult(target, record),
      isExactOpen: (target) => studioWindow.panel?.showsResult(target) ?? false,
      reveal: () => void studioWindow.panel?.open("video"),
    },
    isDramaShown: (target) => studioWindow.panel?.showsResult(target) ?? false,
  });
}

function accountIdentity(): string {
  const { siteId, keyHint, connectedAt } = state.account?.connection ?? {};
  return [siteId, keyHint, connectedAt].join("\n");
}

export function markResultViewed(target: MediaTarget): void {
  void taskAttention?.markMediaResultViewed(target);
}

export const languageModelUnavailableReason = (): string | undefined =>
  currentVelmoraLlmUnavailableReason() ?? undefined;
