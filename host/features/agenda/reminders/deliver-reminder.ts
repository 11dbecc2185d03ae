/*
 * Shows a due reminder as a desktop notification, or in the app when the desktop can't.
 * `ReminderNotifications` keeps what is on screen by occurrence, so that a later reminder, the end
 * of an occurrence or shutdown can close it. Clicks and buttons go back to the host as events and
 * actions.
 */
import type { ReminderNotificationPayload } from "../../../../shared/agenda/events.ts";
import { AGENDA_TIMEZONE } from "../../../../shared/agenda/item.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import { isoInZone, localDate, MINUTE_MS } from "../../../../shared/zoned-time.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import type { ReminderCandidate } from "./candidates.ts";

const texts = {
  snooze: { "zh-CN": "10 分钟后提醒", "en-US": "Remind me in 10 minutes" },
  dismiss: { "zh-CN": "忽略", "en-US": "Dismiss" },
};

interface ReminderDelivery {
  /** Closes the notification; its buttons do nothing any more. */
  dispose(): void;
}

/** A new notification replaces the older ones, except those that the user has had no time to see. */
export class ReminderNotifications {
  readonly #host: Host;
  /** By occurrence id. */
  readonly #shown = new Map<string, ReminderDelivery & { shownAt: number }>();

  constructor(host: Host) {
    this.#host = host;
  }

  show(candidate: ReminderCandidate): void {
    const now = Date.now();
    // One shown at 09:00:00 stays when another comes at 09:00:30, but is closed by one at
    // 09:01:00. An older notification of the same occurrence goes at any age, since the map has
    // room for one per occurrence.
    for (const [id, { shownAt }] of this.#shown)
      if (now - shownAt >= MINUTE_MS || id === candidate.occurrenceId) this.close(id);
    const delivery = deliverAgendaReminderCandidate(this.#host, candidate);
    // Null means that the reminder was handed to the page, so there is nothing to close later.
    if (delivery) this.#shown.set(candidate.occurrenceId, { ...delivery, shownAt: now });
  }

  close(occurrenceId: string): void {
    // Does nothing for an occurrence that has no notification.
    this.#shown.get(occurrenceId)?.dispose();
    this.#shown.delete(occurrenceId);
  }

  closeAll(): void {
    for (const id of this.#shown.keys()) this.close(id);
  }
}

/** On the agenda's clock, as everywhere in its views. */
function timeOf(instant: number, language: string): string {
  const time = isoInZone(instant, AGENDA_TIMEZONE).slice(11, 16);
  // A target on another day gets its date in front, as in "Mar 2 09:00".
  if (localDate(instant, AGENDA_TIMEZONE) === localDate(Date.now(), AGENDA_TIMEZONE)) return time;
  const date = new Intl.DateTimeFormat(language, { month: "short", day: "numeric", timeZone: AGENDA_TIMEZONE });
  return `${date.format(instant)} ${time}`;
}

/** The page hears of the reminder first, so that it does even when the notification fails. */
function deliverAgendaReminderCandidate(
  host: Host,
  { itemId, occurrenceId, title, target }: ReminderCandidate,
): ReminderDelivery | null {
  const desktop = desktopOf(host);
  host.agendaEvents.emit({ type: "reminder-fired", itemId, occurrenceId });
  const dueLabel = timeOf(target, host.preferences.language);
  const actions: ReminderNotificationPayload["actions"] = [{ type: "snooze", delayMinutes: 10 }, { type: "dismiss" }];
  // Serves both a desktop without notifications and a notification that fails after the attempt.
  const showInApp = () =>
    host.agendaEvents.emit({ type: "reminder-in-app", title, dueLabel, itemId, occurrenceId, actions });
  if (!desktop.notifications.supported) {
    showInApp();
    return null;
  }

  const t = textReader(texts, () => host.preferences.language);
  const notification = desktop.notifications.show({
    title,
    body: dueLabel,
    actions: actions.map(({ type }) => t(type)),
  });
  const subscriptions = [
    notification.failed.on(showInApp),
    notification.clicked.on(() => {
      desktop.focus();
      host.agendaEvents.emit({ type: "reminder-opened", itemId, occurrenceId });
    }),
    notification.actionPressed.on((index) => {
      try {
        // An index without an action is ignored. A refused action throws, and is logged here
        // rather than thrown into the notification's event.
        if (actions[index]) host.handleAgendaReminderAction(occurrenceId, actions[index]);
      } catch (error) {
        host.options.writeDebugLog?.(`Agenda reminder action refused: ${error}`);
      }
    }),
  ];
  return {
    dispose() {
      // Unsubscribing comes first, so that nothing the closing sets off reaches these handlers.
      for (const leave of subscriptions) leave();
      notification.close();
    },
  };
}
