import type { MediaTarget, TaskAttentionRecord } from "../../../shared/attention/records.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { DramaTab } from "../drama/tab.ts";
import type { Panel, PanelServices } from "../panel.ts";
import type { PromptCorvantaAccountSync } from "./account/account-sync.ts";
import type { PromptCorvantaMediaAccountAccess } from "./account/media-account.ts";
import type { VelmoraMediaBilling } from "./billing/media-billing.ts";
import type { ImageTab } from "./studio/tab.ts";
import type { StudioThreads } from "./threads/glue.ts";
import type { VideoTab } from "./video/tab.ts";

/** The tabs of the studio's panel, with what each returns from its `mount`. */
export interface StudioTabs {
  library: Panel;
  image: ImageTab;
  video: VideoTab;
  drama: DramaTab;
}

/** A tab whose work belongs to the gateway account. */
export interface AccountTab extends Panel {
  /** Empties the tab for another account. The returned function puts the work back, if the account stayed after all. */
  resetAccount(): () => void;
}

/** A tab to which the bell and the task centre lead. */
export interface ResultTab<Target> extends AccountTab {
  /** Resolves to true if exactly this result is on screen afterwards. `record` is the notice that led here. */
  openResult(target: Target, record?: TaskAttentionRecord): Promise<boolean>;
  isResultOpen(target: Target): boolean;
}

/** What the studios share with each other and need of the window. There is one for the panel. */
export interface StudioServices extends StudioThreads {
  /** Brings a tab into view and resolves to its controller; to undefined if the user stayed or went elsewhere. */
  open<Tab extends keyof StudioTabs>(tab: Tab): Promise<StudioTabs[Tab] | undefined>;
  /** Resolves to a tab's controller without showing the tab. */
  load<Tab extends keyof StudioTabs>(tab: Tab): Promise<StudioTabs[Tab]>;
  shownTab(): keyof StudioTabs;
  /** Rises whenever the panel comes into sight. */
  visits(): number;

  billing: VelmoraMediaBilling;
  accountSync: PromptCorvantaAccountSync;
  mediaAccount: PromptCorvantaMediaAccountAccess;
  notify(message: string): void;
  /** Clears the notice that points at a result. */
  onResultViewed(target: MediaTarget): void;
  /** Undefined while AI revisions are available. */
  revisionUnavailableReason(): string | undefined;

  /** Null if the thread is gone or belongs to another account. A thread is read again only after it has changed. */
  loadSession(sessionId: string): Promise<Session | null>;
  loadSessionFresh(sessionId: string): Promise<Session | null>;
}

/** What each tab of the studio is mounted with. */
export interface StudioPage extends PanelServices {
  studios: StudioServices;
}

/** What the window keeps for itself is kept apart for each account. */
export function accountIdentity(page: StudioPage): string {
  const { siteId, keyHint } = page.account()?.connection ?? {};
  return JSON.stringify([siteId, keyHint]);
}
