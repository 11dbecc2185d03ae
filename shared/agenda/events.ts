import type { AgendaSourceHealth, AgendaSourceRequest } from "./source-state.ts";

export type ReminderAction = { type: "snooze"; delayMinutes: number } | { type: "dismiss" };

export interface ReminderNotificationPayload {
  title: string;
  /** The item's time, "HH:mm" on the agenda's clock, after its date if that is another day. */
  dueLabel: string;
  itemId: string;
  occurrenceId: string;
  actions: ReminderAction[];
}

export type AgendaEvent =
  | { type: "snapshot-invalidated" }
  | { type: "source-state-changed"; health: AgendaSourceHealth }
  | ({ type: "sync-invalidated" } & AgendaSourceRequest)
  | { type: "closeout-progress"; done: number; total: number }
  | { type: "reminder-fired"; itemId: string; occurrenceId: string }
  /** The user clicked the notification. */
  | { type: "reminder-opened"; itemId: string; occurrenceId: string }
  /** A fired reminder was snoozed or dismissed, or its item was completed or moved: nothing may show it any more. */
  | { type: "reminder-ended"; occurrenceId: string }
  /** The system shows no notification, so the page presents the reminder and its actions. */
  | ({ type: "reminder-in-app" } & ReminderNotificationPayload);
