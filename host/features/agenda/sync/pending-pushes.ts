import { type AgendaItem, type AgendaItemSource, isDueAllDay } from "../../../../shared/agenda/item.ts";
import { type AgendaMutation, PATCH_FIELDS } from "../../../../shared/agenda/mutations.ts";
import { hashText } from "../digests.ts";
import { hasUnsentEdits } from "./remote-task-writes.ts";
import { normalizeVersionBody } from "./task-versions.ts";

/** What one push sends to Feishu. */
export interface AgendaRemoteTaskMutation {
  /** For a create also the client token, by which Feishu knows a request that it has carried out already. */
  mutationId: string;
  accountId: string;
  containerId: string;
  itemId: string;
  /** Both are null for a create. */
  remoteItemId: string | null;
  expectedRemoteRevision: string | null;
  kind: "create" | "update" | "complete";
  title: string;
  body: string;
  scheduledStart: string | null;
  dueAt: string | null;
  /** The deadline is a day without a time. */
  isDueAllDay?: true;
  completed: boolean;
}

export interface AgendaPendingPush {
  expectedLocalRevision: string;
  remoteMutation: AgendaRemoteTaskMutation;
}

export function isPendingForSource(item: AgendaItem, source: AgendaItemSource, accountId?: string): boolean {
  const place = item.sourceRef ? { ...item.sourceRef, source: item.source } : item.pendingRemoteCreate;
  return hasUnsentEdits(item) && place?.source === source && (accountId === undefined || place.accountId === accountId);
}

const pendingId = (...parts: string[]) => `pending-${hashText(parts.join(":")).slice(0, 32)}`;

/**
 * `recreatedAfter` is the deletion after which the user chose to have the task created anew. The id of a create leaves
 * the item's revision out: a retry under another token would make a second task.
 */
export function pendingPush(item: AgendaItem, recreatedAfter: string | null): AgendaPendingPush {
  const { id: itemId, revision, title, scheduledStart, dueAt, pendingRemoteCreate, sourceRef } = item;
  const { accountId, containerId } = pendingRemoteCreate ?? sourceRef ?? {};
  if (!accountId || !containerId) throw new Error("Agenda item is not a Feishu task");
  const completed = item.agendaStatus === "completed";
  const task = {
    accountId,
    containerId,
    itemId,
    title,
    body: normalizeVersionBody(item.body),
    scheduledStart,
    dueAt,
    ...(isDueAllDay(item) && { isDueAllDay: true as const }),
    completed,
  };
  const remoteMutation: AgendaRemoteTaskMutation =
    sourceRef && !recreatedAfter
      ? {
          ...task,
          mutationId: pendingId(itemId, revision),
          kind: completed ? "complete" : "update",
          remoteItemId: sourceRef.itemId,
          expectedRemoteRevision: sourceRef.remoteRevision,
        }
      : {
          ...task,
          mutationId: pendingId(itemId, accountId, containerId, recreatedAfter ?? ""),
          kind: "create",
          remoteItemId: null,
          expectedRemoteRevision: null,
        };
  return { expectedLocalRevision: revision, remoteMutation };
}

/** The item's unsent state as a local mutation, under the id of its push. */
export function pendingMutation(item: AgendaItem, { mutationId, kind }: AgendaRemoteTaskMutation): AgendaMutation {
  const patch = structuredClone(Object.fromEntries(PATCH_FIELDS.map((field) => [field, item[field]])));
  const [itemId, expectedRevision] = kind === "create" ? [null, null] : [item.id, item.revision];
  return { mutationId, kind, itemId, expectedRevision, patch, requestedAt: item.updatedAt };
}
