/*
 * Connects the reminder parts to the host. The runtime loads candidates through the host, the
 * scheduler works with the dedup store and calls back to deliver or end a reminder, and desktop or
 * agenda events make the runtime load again. User actions come back through
 * `handleAgendaReminderAction`.
 */
import { join } from "node:path";
import type { ReminderAction } from "../../../../shared/agenda/events.ts";
import { MINUTE_MS } from "../../../../shared/zoned-time.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { buildReminderCandidates, type ReminderCandidate } from "./candidates.ts";
import { ReminderDedupStore } from "./dedup/dedup-store.ts";
import { learnOwnStart } from "./dedup/process-start.ts";
import { ReminderNotifications } from "./deliver-reminder.ts";
import { AgendaReminderRuntime } from "./reminder-runtime.ts";
import { ReminderScheduler } from "./scheduler.ts";

export async function getAgendaReminderCandidates(host: Host): Promise<ReminderCandidate[]> {
  return buildReminderCandidates(await host.agendaStore.listItems(), nowIso(), ({ id }, error) =>
    host.options.writeDebugLog?.(`Agenda reminder series ${id} skipped: ${error}`),
  );
}

export function initializeAgendaReminderRuntime(host: Host): void {
  const { desktop, storageLayout, writeDebugLog: log = () => {} } = host.options;
  // Without a desktop no runtime is made, and a second call leaves the first runtime and its
  // subscriptions as they are.
  if (!desktop || host.agendaReminderRuntime) return;
  const lifecycle = new ReminderDedupStore({
    filePath: join(storageLayout?.userStateRoot() ?? host.storageRoot, "agenda-reminders.json"),
  });
  const notifications = new ReminderNotifications(host);

  const scheduler = new ReminderScheduler({
    lifecycle,
    deliver: (candidate) => notifications.show(candidate),
    onEnded(occurrenceId) {
      notifications.close(occurrenceId);
      host.agendaEvents.emit({ type: "reminder-ended", occurrenceId });
    },
    onInvalidCandidate: (_candidate, reason) => log(`Agenda reminder candidate skipped: ${reason}.`),
    onDeliveryError: (_candidate, { message }) => log(`Agenda reminder delivery failed: ${message}`),
    onMissedSummary: (count) => log(`Agenda reminders summarized after resume: ${count}.`),
  });
  const runtime = new AgendaReminderRuntime({
    scheduler,
    async loadCandidates() {
      const candidates = await host.getAgendaReminderCandidates();
      // Must finish before the candidates are handed on: claiming a reminder takes the file lock,
      // which needs this process's start time and would otherwise block to ask for it. With no
      // candidates the question is put off.
      if (candidates.length > 0) await learnOwnStart();
      return candidates;
    },
    disposeDelivery() {
      // `subscriptions` is declared further down, so this callback must not run before that line
      // has.
      for (const leave of subscriptions) leave();
      notifications.closeAll();
    },
  });
  const refreshAgendaReminders = () =>
    runtime.invalidate().catch((error) => log(`Agenda reminder refresh failed: ${error}`));
  // Only these two agenda events cause a refresh. The reminder events sent over the same channel
  // don't, so a delivery can't set off another load.
  const subscriptions = [
    desktop.resumed.on(refreshAgendaReminders),
    desktop.focusChanged.on((isFocused) => isFocused && refreshAgendaReminders()),
    host.agendaEvents.on(
      ({ type }) => (type === "snapshot-invalidated" || type === "sync-invalidated") && refreshAgendaReminders(),
    ),
  ];
  host.agendaReminderRuntime = runtime;
  // The runtime starts all the same; claims then fail, and each later operation tries the file
  // again.
  if (lifecycle.status() === "corrupt") log("Agenda reminders are off: agenda-reminders.json can't be read.");
  runtime.invalidate().catch((error) => log(`Agenda reminder runtime failed to start: ${error}`));
}

/** Throws when the reminder can't be snoozed. */
export function handleAgendaReminderAction(host: Host, occurrenceId: string, action: ReminderAction): void {
  // Without a runtime the action is dropped silently. A delay of 10 minutes is passed on as
  // 600,000 ms.
  if (action.type === "snooze") host.agendaReminderRuntime?.snooze(occurrenceId, action.delayMinutes * MINUTE_MS);
  else if (action.type === "dismiss") host.agendaReminderRuntime?.dismiss(occurrenceId);
}
