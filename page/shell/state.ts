import { accountState } from "./state/account.ts";
import { chromeState } from "./state/chrome.ts";
import { composerState } from "./state/composer.ts";
import { conversationState } from "./state/conversation.ts";
import { inspectorState } from "./state/inspector.ts";
import { runtimeState } from "./state/runtime.ts";
import { sessionViewState } from "./state/session-view.ts";
import { sidebarState } from "./state/sidebar.ts";
import { workbenchState } from "./state/workbench.ts";

/** The page as it is before anything was read: each subject adds its slice here. */
export const createState = () => ({
  ...sessionViewState(),
  ...conversationState(),
  ...runtimeState(),
  ...composerState(),
  ...accountState(),
  ...workbenchState(),
  ...chromeState(),
  ...sidebarState(),
  ...inspectorState(),
});

export type PageState = ReturnType<typeof createState>;

/**
 * All that the main window's page knows. Records of the host are replaced as a whole by changed copies; what the page
 * keeps by turn and the sets of paths are edited in place. A change ends in `render()`.
 */
export const state: PageState = createState();
