// Reminders arrive whether or not the agenda has been opened. Part of every start, so all else waits in the panel.
import type { ReminderAction, ReminderNotificationPayload } from "../../../shared/agenda/events.ts";
import { openConnectorDialog } from "../../capabilities/glue.ts";
import { showLastingToast, showToast } from "../../controls/floating/toasts.ts";
import { state } from "../../shell/state.ts";
import type { PageServices } from "../panel.ts";
import type { AgendaWindow } from "./agenda.ts";
import { reminderText as t } from "./reminder-texts.ts";

/**
 * Subscribes once to the host's events, so it must run a single time per page; a second call would
 * show each reminder twice.
 */
export function startAgenda(page: PageServices): void {
  // May yield no panel, so callers reach its methods through `?.`.
  const open = () => page.open("plugin-field-sales");
  /** By occurrence id. */
  const closeToast = new Map<string, () => void>();

  function showReminderToast(reminder: ReminderNotificationPayload): void {
    const { title, dueLabel, occurrenceId } = reminder;
    const button = (action: ReminderAction) => ({
      label: action.type === "snooze" ? t("snooze", { minutes: action.delayMinutes }) : t("dismiss"),
      // The failure is caught here and told in a toast, as the reminder's own toast may be gone by
      // then.
      run: () => page.api.agendaActOnReminder({ occurrenceId, action }).catch(() => showToast(t("failed"), "danger")),
    });
    const close = showLastingToast(`${dueLabel} ${t("due", { title })}`, [
      { label: t("view"), run: async () => (await open())?.openReminded(reminder) },
      ...reminder.actions.map(button),
    ]);
    // Kept so that a reminder that ends elsewhere can take its toast along.
    closeToast.set(occurrenceId, close);
  }

  page.api.onAgendaEvent(async (event) => {
    if (event.type === "reminder-in-app") showReminderToast(event);
    if (event.type === "reminder-ended") {
      // A reminder can end without a toast on this page, so there may be nothing to close.
      closeToast.get(event.occurrenceId)?.();
      closeToast.delete(event.occurrenceId);
    }
    if (event.type === "reminder-opened") (await open())?.showReminder(event);
  });
}

export const agendaWindow: AgendaWindow = {
  // Reads the state on each call, so a later change counts. Until the shell info is there, the
  // answer is false.
  isDebugLogOn: () => state.shellInfo?.debugLogEnabled ?? false,
  manageWecom: () => openConnectorDialog("wecom"),
};
