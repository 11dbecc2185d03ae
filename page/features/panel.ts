import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";

/** What the page offers a feature's panel. */
export interface PanelServices {
  api: CorvantaApi;
  /** The thread that the person is viewing; null on the welcome surface. */
  viewedSessionId(): string | null;
  /** Shows the host's response in the window. */
  applyResponse(response: SessionResponse): void;
  /** Closes the panel and returns to the conversation. */
  close(): void;
}

export interface Panel {
  /** Called when the panel opens and at every render of the window while it is open. */
  render(): void;
  /** Called when the panel goes out of sight: timers and playback end here. */
  hide?(): void;
}

/** What a feature's `panel.ts` exports. */
export interface PanelModule {
  mount(root: HTMLElement, page: PanelServices): Panel;
}
