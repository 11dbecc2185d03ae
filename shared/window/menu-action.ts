/** What the application menu asks of the page. */
export type MenuAction =
  | "new-thread"
  | "open-folder"
  | "open-settings"
  | "toggle-left-rail"
  | "toggle-harness-rail"
  | "reload"
  | "open-help"
  | "show-shortcuts"
  | "open-logs"
  | "open-recovery"
  | "open-about";
