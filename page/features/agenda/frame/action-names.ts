/** What a button asks for with its `data-agenda-action`. `actions.ts` has a handler for each. */
export type AgendaAction =
  | "edit"
  | "archive"
  | "reopen"
  | "complete"
  | `complete-${"cancel" | "confirm"}`
  | `week-${"day" | "add-schedule"}`
  | "backlog-group-toggle"
  | `editor-${"close" | "new" | "next" | "delete" | "refresh" | "loading-close"}`
  | `editor-discard-${"cancel" | "confirm"}`
  | `editor-refresh-${"cancel" | "discard" | "sync"}`
  | `editor-delete-${"cancel" | "local" | "remote"}`
  | "closeout"
  | `closeout-${"close" | "retry"}`
  | "conflict"
  | `conflict-${"close" | "resolve"}`
  | `source-${"status" | "sheet-close" | "connect" | "cancel" | "local-only" | "refresh"}`
  | `wecom-${"manage" | "refresh" | "draft"}`
  | `reminder-${"view" | "snooze" | "dismiss"}`
  | "refresh"
  | "close";
