// The three-way comparison of a task: its base, its local version and Feishu's.
import {
  type AgendaComparedField,
  type AgendaSyncConflict,
  type AgendaTaskVersion,
  COMPARED_FIELDS,
} from "../../../../shared/agenda/conflicts.ts";
import { type AgendaItem, type AgendaSourceRef, endOfDeadline, isDueAllDay } from "../../../../shared/agenda/item.ts";
import type { AgendaPatch } from "../../../../shared/agenda/mutations.ts";
import { isText } from "../../../../shared/rules.ts";
import { shortDigest } from "../digests.ts";
import { invalidInput } from "../refusals.ts";

/** One task as it was pulled from Feishu. */
export interface AgendaRemoteTaskChange {
  accountId: string;
  containerId: string;
  /** Feishu's id of the task. */
  itemId: string;
  kind: "upsert" | "deleted";
  remoteRevision: string | null;
  /** Null as pulled; the repository fills it in. */
  baseHash: string | null;
  /** Null when it could not be read. A task without notes has the body "". */
  title: string | null;
  body: string | null;
  scheduledStart: string | null;
  dueAt: string | null;
  /** The deadline is a day without a time. */
  isDueAllDay?: true;
  completed: boolean;
  updatedAt: string;
}

export type VersionComparison = { changedFields: AgendaComparedField[] } & (
  | { kind: "conflict" }
  | { kind: "merged"; patch: AgendaPatch }
);

const TIME_FIELDS: readonly AgendaComparedField[] = ["scheduledStart", "scheduledEnd", "dueAt"];

/** The link that an item has to the task once this change is in it. */
export function sourceRefOf(change: AgendaRemoteTaskChange): AgendaSourceRef {
  const { accountId, containerId, itemId, remoteRevision, baseHash, isDueAllDay, dueAt } = change;
  const allDayDueAt = isDueAllDay && dueAt ? dueAt : undefined;
  return { accountId, containerId, itemId, remoteRevision, baseHash, ...(allDayDueAt && { allDayDueAt }) };
}

/** A body gains a line break in its file, which must not count as a change. */
export const normalizeVersionBody = (body: string): string => body.replaceAll("\r\n", "\n").replace(/(?<!\n)\n+$/, "");

export function itemVersion(item: AgendaItem): AgendaTaskVersion {
  const { revision, title, body, agendaStatus, scheduledStart, scheduledEnd, dueAt, updatedAt } = item;
  return {
    revision,
    title,
    body: normalizeVersionBody(body),
    agendaStatus,
    scheduledStart,
    scheduledEnd,
    dueAt,
    updatedAt,
    deleted: false,
  };
}

/** Feishu takes no start after the deadline. One that the user plans for an overdue task is only kept here. */
function startKeptHere({ scheduledStart: start, dueAt, sourceRef = null }: RemoteBase): string | null {
  const isKept = start && dueAt && Date.parse(start) > endOfDeadline(dueAt, isDueAllDay({ dueAt, sourceRef }));
  return isKept ? start : null;
}

type RemoteBase = Pick<AgendaTaskVersion, "scheduledStart" | "scheduledEnd" | "dueAt"> &
  Partial<Pick<AgendaItem, "sourceRef">>;

/** What a Feishu task can't hold, such as an end, stays as it is in the base. */
export function remoteVersion(change: AgendaRemoteTaskChange, base: RemoteBase | null): AgendaTaskVersion {
  const { kind, title, body, completed, scheduledStart, dueAt, updatedAt } = change;
  if (kind !== "upsert" || !isText(title) || !isText(body) || typeof completed !== "boolean") {
    throw invalidInput("agenda.invalidRemoteTask", `agenda-remote-version-${shortDigest(change.itemId)}`);
  }
  return {
    revision: change.remoteRevision,
    title,
    body: normalizeVersionBody(body),
    agendaStatus: completed ? "completed" : "open",
    scheduledStart: scheduledStart ?? (base && startKeptHere(base)),
    scheduledEnd: base?.scheduledEnd ?? null,
    dueAt,
    updatedAt,
    deleted: false,
  };
}

/** Feishu hands a time back with another offset than it was given, so times are compared as instants. */
function differIn(field: AgendaComparedField, one: AgendaTaskVersion, other: AgendaTaskVersion): boolean {
  if (one[field] === other[field]) return false;
  return !TIME_FIELDS.includes(field) || Date.parse(`${one[field]}`) !== Date.parse(`${other[field]}`);
}

export function haveSameContent(one: AgendaTaskVersion, other: AgendaTaskVersion): boolean {
  return !COMPARED_FIELDS.some((field) => differIn(field, one, other));
}

export function compareTaskVersions(
  base: AgendaTaskVersion,
  local: AgendaTaskVersion,
  remote: AgendaTaskVersion,
): VersionComparison {
  const changedFields = COMPARED_FIELDS.filter(
    (field) => differIn(field, base, local) || differIn(field, base, remote),
  );
  const collides = (field: AgendaComparedField) =>
    differIn(field, base, local) && differIn(field, base, remote) && differIn(field, local, remote);
  if (changedFields.some(collides)) return { kind: "conflict", changedFields };
  const merged = changedFields
    .filter((field) => field !== "deleted")
    .map((field) => [field, (differIn(field, base, local) ? local : remote)[field]]);
  return { kind: "merged", patch: Object.fromEntries(merged), changedFields };
}

export function remoteDeletionConflict(
  conflictId: string,
  itemId: string,
  base: AgendaTaskVersion,
  local: AgendaTaskVersion,
  remote: AgendaTaskVersion,
  detectedAt: string,
): AgendaSyncConflict {
  const { changedFields } = compareTaskVersions(base, local, remote.deleted ? { ...base, deleted: true } : remote);
  return { conflictId, itemId, source: "feishu_task", base, local, remote, changedFields, detectedAt };
}
