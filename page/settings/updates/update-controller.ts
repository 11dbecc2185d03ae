/*
 * Turns the host's update state and the user's actions into calls of the callbacks it is given.
 * start() subscribes and loads the first state; an action that calls the host passes the snapshot
 * it gets back to onSnapshot, the same way a pushed one goes. A failed request ends in onError.
 */
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { DesktopUpdateInstallBlocker, DesktopUpdateSnapshot } from "../../../shared/window/desktop-update.ts";

export type UpdateActionKind = "check" | "retry" | "restart" | "later" | "force-restart";

export interface DesktopUpdateControllerOptions {
  api: Pick<
    CorvantaApi,
    "getUpdateState" | "onUpdateStateChanged" | "checkForUpdates" | "retryUpdateDownload" | "requestRestartToUpdate"
  >;
  onSnapshot(snapshot: DesktopUpdateSnapshot): void;
  onError(error: unknown): void;
  onLater(): void;
  confirmForcedRestart(blockers: DesktopUpdateInstallBlocker[]): Promise<boolean>;
}

/** Neither of the two ever rejects. */
export interface DesktopUpdateController {
  start(): Promise<void>;
  runAction(kind: UpdateActionKind): Promise<void>;
}

/** Follows the host's update state for the life of the page and runs the user's actions on it. */
export function createDesktopUpdateController(options: DesktopUpdateControllerOptions): DesktopUpdateController {
  const { api, onSnapshot, onError } = options;

  async function follow(): Promise<void> {
    let isPushed = false;
    // Subscribed before the state is asked for, so a change during the request isn't missed.
    api.onUpdateStateChanged((snapshot) => {
      isPushed = true;
      onSnapshot(snapshot);
    });
    const loaded = await api.getUpdateState();
    // A state pushed in the meantime counts as the newer one, and the loaded one would set the
    // page back.
    if (!isPushed) onSnapshot(loaded);
  }

  const actions: Record<UpdateActionKind, () => Promise<void>> = {
    later: async () => options.onLater(),
    check: async () => onSnapshot(await api.checkForUpdates()),
    retry: async () => onSnapshot(await api.retryUpdateDownload()),
    "force-restart": async () => onSnapshot(await api.requestRestartToUpdate(true)),
    async restart() {
      const snapshot = await api.requestRestartToUpdate(false);
      onSnapshot(snapshot);
      if (snapshot.phase !== "install-blocked") return;
      // The unforced attempt comes first so that the host can name what is in the way; a "no" here
      // ends the action without a second request.
      if (await options.confirmForcedRestart(snapshot.installBlockers)) await actions["force-restart"]();
    },
  };

  // The actions are async functions, so even a synchronous throw inside one becomes a rejection
  // and reaches onError.
  return { start: () => follow().catch(onError), runAction: (kind) => actions[kind]().catch(onError) };
}
