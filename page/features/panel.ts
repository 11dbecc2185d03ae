import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { AccountBootstrap } from "../../shared/account/account-records.ts";
import type { ApprovalRequest, DecidedApproval } from "../../shared/approvals/approval-request.ts";
import type { RuntimeEvent } from "../../shared/session/progress/runtime-event.ts";
import type { RecentSessionSummary } from "../../shared/session/recent-session.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";
import type { Signal } from "../../shared/signal.ts";
import type { FeishuGateSource } from "../capabilities/gates/capability-truth.ts";
import type { PreflightServices } from "../capabilities/preflights/preflight.ts";
import type { SettingsSection } from "../shell/state/chrome.ts";
import type { PanelId, PanelOf } from "./panels.ts";

/** What the window offers every feature, also one that acts before its panel opens (see `starts.ts`). */
export interface PageServices {
  api: CorvantaApi;
  /** Shows a panel and resolves to its controller; to undefined if it failed to load, or the user went elsewhere or stayed. */
  open<Id extends PanelId>(id: Id): Promise<PanelOf<Id> | undefined>;
  /** Resolves to a panel's controller without showing the panel. Rejects if it fails to load. */
  load<Id extends PanelId>(id: Id): Promise<PanelOf<Id>>;
  openSettings(section: SettingsSection): void;

  /** The thread that the user is viewing; null on the welcome surface. */
  viewedSessionId(): string | null;
  /** The folder of the viewed thread, or the one in which `ensureThread` would start a thread. */
  workspacePath(): string;
  account(): AccountBootstrap | null;
  /** The threads of the sidebar. */
  recentThreads(): RecentSessionSummary[];
  // These three follow the render that shows the change, whether the panel is open or not.
  threadChanged: Signal<string | null>;
  workspaceChanged: Signal<string>;
  /** A login, a logout, another key or another site; not a refreshed catalog or balance. */
  accountChanged: Signal<AccountBootstrap | null>;
  /** Every runtime event that the page has accepted, of any thread. */
  runtimeEvent: Signal<RuntimeEvent>;

  /** Closes the panel and shows a thread. Resolves to false if the thread is gone, or the user went elsewhere or stayed. */
  openThread(sessionId: string): Promise<boolean>;
  /** Closes the panel and adds a text to the draft, without sending it. What the user had typed is kept. */
  fillComposer(text: string, skillId?: string): void;
  /** The `src` for a picture on this machine; a remote address is returned as it is. Rejects if it can't be read. */
  pictureAddress(path: string): Promise<string>;
  /** The same, no longer than `edge` pixels; without it in the size of a list's row. */
  thumbnailAddress(path: string, edge?: number): Promise<string>;
  /** The same for a film. */
  filmAddress(path: string): Promise<string>;

  /** Call it before a request that the host answers in the viewed thread: on the welcome surface it starts one. */
  ensureThread(): Promise<void>;
  /** Names a thread, also in the list of threads. */
  renameThread(sessionId: string, title: string): Promise<void>;
  /** Shows the host's response in the window; an approval in it opens by itself. */
  applyResponse(response: SessionResponse): void;
  /** The same for a response of another thread, which becomes the viewed one behind the panel. */
  applyResponseInItsThread(response: SessionResponse): void;
  approvals: {
    /** True until the host has acted on a decision or dropped the approval, in whichever thread it waits. */
    isPending(approval: ApprovalRequest): boolean;
    /** Brings an approval of the viewed thread back into view. */
    show(approval: ApprovalRequest): void;
    decided: Signal<DecidedApproval>;
  };
  /** What a feature builds its check for an outside service from. */
  preflights: PreflightServices;
  /** Resolves to true if a Feishu account is connected; otherwise offers to connect one and calls `restore` afterwards. */
  requestFeishuAccount(source: FeishuGateSource, restore: () => void, isActive: () => boolean): Promise<boolean>;
  /** Sets the window's error banner. Returns the reason in plain words, since the panel covers the banner. */
  reportError(lead: string, error: unknown): string;
  clearError(): void;
  /** Adds a place to the window bar, for work that the user must see wherever they are. */
  addWindowBarPlace(): HTMLElement;
  /** Shows a file or folder in the system's file manager. */
  reveal(path: string): void;
  /** Makes the links and copy buttons of rendered Markdown work. */
  followMarkdownClick(event: Event): void;
  /** Closes the panel and hands the user an empty composer with this skill. */
  startWithSkill(skillId: string): void;
  /** Closes the panel and returns to the hub. */
  back(): void;
  /** Closes the panel and returns to the conversation. */
  close(): void;
}

/** What depends on whether one panel, or one tab of it, is shown. */
export interface PresenceServices {
  /** Aborts when the panel is hidden, and is aborted already while it is. Ask for it anew in each `show`. */
  whileShown(): AbortSignal;
  /**
   * For `show`: runs `work` now, and again `pause` ms after each end, until the panel is hidden or the returned function
   * is called. A failure is logged and the poll goes on.
   */
  poll(work: (signal: AbortSignal) => unknown, pause: number): () => void;
  /**
   * `mayLeave` is asked before the user closes the panel or goes to another panel, a thread or the settings. Without
   * unsaved work it returns true at once: `() => !isDirty || askToDiscard()`. If it rejects, the user is asked whether to
   * leave all the same. A logout or an update doesn't ask; the panel stays mounted and keeps its state either way.
   */
  vetoLeaving(mayLeave: () => boolean | Promise<boolean>): void;
}

export interface PanelServices extends PageServices, PresenceServices {}

export interface Panel {
  /** Called whenever the panel comes into sight, before `render`. */
  show?(): void;
  /** Called at every render of the window while the panel is open, so it must be cheap. */
  render(): void;
  /** Called when the panel goes out of sight: timers and playback end here. */
  hide?(): void;
}

/** What a feature's `panel.ts` exports. Whatever `mount` returns beyond a `Panel` is what `open` hands to other features. */
export interface PanelModule {
  mount(root: HTMLElement, page: PanelServices): Panel;
}
