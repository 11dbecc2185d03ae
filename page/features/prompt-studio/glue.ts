// Joins the studio to the window. Part of every start, so all else waits in the panel.
import type { MediaTarget } from "../../../shared/attention/records.ts";
import { taskAttention } from "../../approvals/attention/glue.ts";
import { joinAttention } from "../../approvals/attention/studios/studios.ts";
import { showToast } from "../../controls/floating/toasts.ts";
import { joinMediaStudio } from "../../settings/login/account/media-studio.ts";
import { accountConnectionAllowsWorkbench } from "../../settings/login/gate/login-view.ts";
import { currentVelmoraLlmUnavailableReason } from "../../settings/login/glue.ts";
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
  /** Whose studios they are. */
  let leaving: Promise<string | null> | undefined;
  /** The same for each account that the user has left in this window. */
  const left = new Map<string | null, () => void>();
  const currentOwner = () => page.api.currentVelmoraOwner().catch(() => null);

  function resetView(): void {
    accountSync.reset();
    const undo = studioWindow.panel?.resetAccount();
    // A second key may be tried while the first is still being checked.
    restore ??= undo;
  }

  /** What a user was writing belongs to the account: it waits there, and a refused key leaves the account as it was. */
  async function bringBack(leaver: typeof leaving, undo: typeof restore): Promise<void> {
    const epoch = mediaAccount.epoch();
    const [previous = null, current] = await Promise.all([leaver, currentOwner()]);
    // What hasn't come back yet is older than the empty studios that took its place.
    if (undo && !left.has(previous)) left.set(previous, undo);
    if (!mediaAccount.isCurrent(epoch)) return;
    left.get(current)?.();
    left.delete(current);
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
      leaving ??= currentOwner();
      mediaAccount.suspend();
    },
    resumeAccount() {
      mediaAccount.resume();
      void bringBack(leaving, restore);
      leaving = restore = undefined;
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

export function markResultViewed(target: MediaTarget): void {
  void taskAttention?.markMediaResultViewed(target);
}

export const languageModelUnavailableReason = (): string | undefined =>
  currentVelmoraLlmUnavailableReason() ?? undefined;
