import { randomUUID } from "node:crypto";
import { agendaMembers, agendaSourceMembers } from "../../../bridge/channels/agenda.ts";
import type { AgendaEvent } from "../../../shared/agenda/events.ts";
import { AGENDA_TIMEZONE } from "../../../shared/agenda/item.ts";
import { toSentSnapshot } from "../../../shared/agenda/snapshot.ts";
import { createSerialQueue, type SerialQueue } from "../../../shared/serial-queue.ts";
import { createSignal, type EmittedSignal } from "../../../shared/signal.ts";
import { nowIso } from "../../core/clock.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { vaultDirOf } from "../knowledge/vault/vault-dir.ts";
import * as reads from "./read-operations.ts";
import * as reminders from "./reminders/operations.ts";
import type { AgendaReminderRuntime } from "./reminders/reminder-runtime.ts";
import { type AgendaFieldAdapter, createAgendaFieldAdapter } from "./snapshot/field-adapter.ts";
import * as sources from "./source-operations.ts";
import { type AgendaSourceCoordinator, createDisconnectedAgendaSourceCoordinator } from "./sources/coordinator.ts";
import { createWecomAgendaSourceCoordinator } from "./sources/wecom-coordinator.ts";
import { AgendaStore } from "./store/agenda-store.ts";
import { LocalAgendaSyncRepository } from "./sync/sync-repository.ts";
import { AgendaTodoService } from "./todo/todo-service.ts";
import * as writes from "./write-operations.ts";

/**
 * The readonly members are set once, when the state is made. The two without readonly begin as
 * null and can be replaced while the host runs.
 */
export interface AgendaState {
  readonly agendaStore: AgendaStore;
  readonly agendaSyncRepository: LocalAgendaSyncRepository;
  readonly agendaFieldAdapter: AgendaFieldAdapter;
  readonly agendaTodoService: AgendaTodoService;
  readonly agendaWriteLock: SerialQueue;
  /** Each event also goes to the page. */
  readonly agendaEvents: EmittedSignal<AgendaEvent>;
  /** Put together at the first call, when the connectors' own states exist. */
  agendaSourceCoordinator(): AgendaSourceCoordinator;
  /** Of the closeout that was asked for last. */
  agendaCloseoutStop: AbortController | null;
  /** Only a host with a desktop has one. */
  agendaReminderRuntime: AgendaReminderRuntime | null;
}

/**
 * Of two exports with the same name the later module's would win here, so names have to differ
 * across the four modules.
 */
const operations = { ...reads, ...writes, ...sources, ...reminders };

function createAgendaState(host: Host): AgendaState {
  const agendaFieldAdapter = createAgendaFieldAdapter({
    isEnabled: () => true,
    // The records are looked up at the time of the call, so they needn't exist yet while this
    // state is being built.
    read: (named) => host.fieldSalesRecords.ask("visited", named),
  });
  const agendaStore = new AgendaStore({
    vaultDir: vaultDirOf(host),
    // Passed as a function for the same reason: the host's knowledge base is fetched when the
    // store needs it.
    knowledgeBase: () => host.knowledgeBase,
    validateFieldContext: agendaFieldAdapter.validateContext,
  });
  const agendaEvents = createSignal<AgendaEvent>();
  // The option is read anew for each event. Without a sendToPage the event goes no further on this
  // path, but other listeners of the signal still get it.
  agendaEvents.on((event) => host.options.sendToPage?.(agendaMembers.onAgendaEvent.channel, event));
  // The page learns only that its snapshot is out of date, not which item has changed.
  agendaStore.changedOutside.on(() => agendaEvents.emit({ type: "snapshot-invalidated" }));
  let coordinator: AgendaSourceCoordinator | undefined;
  return {
    agendaStore,
    agendaSyncRepository: new LocalAgendaSyncRepository({ store: agendaStore }),
    agendaFieldAdapter,
    agendaTodoService: new AgendaTodoService(agendaStore, {
      now: nowIso,
      timezone: AGENDA_TIMEZONE,
      createId: randomUUID,
    }),
    agendaWriteLock: createSerialQueue(),
    agendaEvents,
    agendaSourceCoordinator() {
      // Later calls share the first coordinator, so connectors that are added to the host after
      // that have no effect on it. If creating it throws, the variable stays unset and the next
      // call tries again.
      coordinator ??= createSourceCoordinator(host);
      return coordinator;
    },
    agendaCloseoutStop: null,
    agendaReminderRuntime: null,
  };
}

/**
 * Built from the inside out: the Lark coordinator, or a disconnected one in its place, is the
 * base, and the WeCom one is put around it if the host has ports for it. With neither connector,
 * the disconnected one is returned as it is.
 */
function createSourceCoordinator({ larkAgendaSourceCoordinator, wecomAgendaPorts }: Host): AgendaSourceCoordinator {
  const base = larkAgendaSourceCoordinator ?? createDisconnectedAgendaSourceCoordinator();
  // base and now stand after the spread, so they win over ports of the same name.
  return wecomAgendaPorts ? createWecomAgendaSourceCoordinator({ ...wecomAgendaPorts, base, now: nowIso }) : base;
}

function answerAgendaRequests(door: RequestDoor, host: Host): void {
  door.answer(agendaMembers, {
    // Only this answer has its result reshaped, and toSentSnapshot needs the finished snapshot,
    // hence the await.
    agendaGetSnapshot: async (request) => toSentSnapshot(await host.getAgendaSnapshot(request)),
    agendaGetItem: (request) => host.getAgendaItem(request),
    agendaCreateItem: (request) => host.createAgendaItem(request),
    agendaUpdateItem: (request) => host.updateAgendaItem(request),
    agendaRestoreItem: (request) => host.restoreAgendaItem(request),
    agendaCompleteItem: (request) => host.completeAgendaItem(request),
    agendaArchiveItem: (request) => host.archiveAgendaItem(request),
    agendaCloseoutPreview: (request) => host.getAgendaCloseoutPreview(request),
    agendaApplyCloseout: (request) => host.applyAgendaCloseout(request),
    agendaStopCloseout: () => host.stopAgendaCloseout(),
    agendaGetConflict: (request) => host.getAgendaConflict(request),
    agendaResolveConflict: (request) => host.resolveAgendaConflict(request),
    // Taken apart because the host's method wants two arguments instead of one request.
    agendaActOnReminder: ({ occurrenceId, action }) => host.handleAgendaReminderAction(occurrenceId, action),
  });
  door.answer(agendaSourceMembers, {
    agendaGetConnections: () => host.getAgendaConnections(),
    agendaConnectSource: (request) => host.connectAgendaSource(request),
    agendaRefreshSource: (request) => host.refreshAgendaSource(request),
    agendaDisconnectSource: (request) => host.disconnectAgendaSource(request),
    // Takes the same way as agendaConnectSource, with the source fixed.
    connectFeishu: () => host.connectAgendaSource({ source: "feishu_task" }),
  });
}

export const agenda: Subject<AgendaState, typeof operations> = {
  operations,
  createState: createAgendaState,
  answer: answerAgendaRequests,
  start: { others: (host) => host.initializeAgendaReminderRuntime() },
  dispose: {
    others({ agendaReminderRuntime, agendaStore }) {
      // Goes first, so that the reminder runtime doesn't outlive the store.
      agendaReminderRuntime?.dispose();
      agendaStore.dispose();
    },
  },
};
