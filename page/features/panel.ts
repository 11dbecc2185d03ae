import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { ApprovalRequest, DecidedApproval } from "../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";
import type { Signal } from "../../shared/signal.ts";
import type { FeishuGateSource } from "../capabilities/gates/capability-truth.ts";
import type { PreflightServices } from "../capabilities/preflights/preflight.ts";

/** What the page offers a feature's panel. */
export interface PanelServices {
  api: CorvantaApi;
  /** The thread that the person is viewing; null on the welcome surface. */
  viewedSessionId(): string | null;
  /** Call it before a request that the host answers in the viewed thread: on the welcome surface it starts one. */
  ensureThread(): Promise<void>;
  /** Shows the host's response in the window; an approval in it opens by itself. */
  applyResponse(response: SessionResponse): void;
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
  /** Shows a file or folder in the system's file manager. */
  reveal(path: string): void;
  /** Makes the links and copy buttons of rendered Markdown work. */
  followMarkdownClick(event: Event): void;
  /** Closes the panel and hands the person an empty composer with this skill. */
  startWithSkill(skillId: string): void;
  /** Closes the panel and returns to the hub. */
  back(): void;
  /** Closes the panel and returns to the conversation. */
  close(): void;
}

export interface Panel {
  /** Called at each opening, before `render`. */
  show?(): void;
  /** Called at every render of the window while the panel is open, so it must be cheap. */
  render(): void;
  /** Called when the panel goes out of sight: timers and playback end here. */
  hide?(): void;
}

/** What a feature's `panel.ts` exports. */
export interface PanelModule {
  mount(root: HTMLElement, page: PanelServices): Panel;
}
