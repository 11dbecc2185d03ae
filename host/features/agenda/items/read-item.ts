/*
 * Turns the text of an agenda file into an item, or throws `InvalidItemFile` naming what was
 * wrong. Front matter in the writer's layout is read line by line as JSON, any other as YAML.
 * `Keys` then hands out the values, checked, and what remains in it becomes `preserved`. The
 * helpers for the source, the pending create, the field context and the recurrence draw on the
 * same `Keys`, so they have to run before the remainder is collected. Rules that span several
 * members come last, on the assembled item.
 */
import { AgendaDomainError } from "../../../../shared/agenda/errors.ts";
import {
  AGENDA_ITEM_SOURCES,
  AGENDA_STATUSES,
  AGENDA_SYNC_STATES,
  AGENDA_TYPES,
  type AgendaItem,
  CANONICAL_STATUSES,
  isAgendaTimestamp,
} from "../../../../shared/agenda/item.ts";
import { isNonBlank, isOneOf, isText, isTextList } from "../../../../shared/rules.ts";
import { isTimeZone } from "../../../../shared/zoned-time.ts";
import { type FrontMatterDocument, readFrontMatter } from "../../../core/front-matter.ts";
import { AGENDA_FOLDER, agendaArticleId, isAgendaItemId } from "./item-id.ts";
import { areExcludedStarts, endFitsStart, isEditableRrule, isReminderOffset } from "./item-rules.ts";

export interface AgendaDocument {
  item: AgendaItem;
  /** The keys of the front matter that the format doesn't know. Every rewrite carries them over. */
  preserved: Record<string, unknown>;
}

/**
 * The problem is also the end of the diagnostics id: a bad `due_at` gives `agenda-item-due_at`.
 */
export class InvalidItemFile extends AgendaDomainError {
  /** The refused key, "front_matter" or "place". */
  readonly problem: string;

  constructor(problem: string) {
    super("AGENDA_INVALID_INPUT", "agenda.invalidItem", false, `agenda-item-${problem}`);
    this.problem = problem;
  }
}

/**
 * Goes by truthiness, so an empty string fails like null. As an assertion it also narrows the type
 * of what was tested.
 */
function check(holds: unknown, key: string): asserts holds {
  if (!holds) throw new InvalidItemFile(key);
}

/** Hands out the values of the front matter, each checked; what nobody asked for is left in `rest`. */
class Keys {
  /**
   * Starts with all keys and shrinks as they are asked for. A known key that no one asks for would
   * be carried along as a foreign one.
   */
  readonly rest: Map<string, unknown>;

  constructor(data: Record<string, unknown>) {
    this.rest = new Map(Object.entries(data));
  }

  required<Value>(key: string, isValid: (value: unknown) => value is Value): Value {
    const value = this.optional(key, isValid);
    check(value !== null, key);
    return value;
  }

  optional<Value>(key: string, isValid: (value: unknown) => value is Value): Value | null {
    // A key that is missing and one written as null mean the same. The writer relies on this when
    // it writes null for an absent member.
    const value = this.rest.get(key) ?? null;
    // Once taken, a key is gone, and asking for it again would yield null. Values needed in
    // several places are therefore kept in a variable.
    this.rest.delete(key);
    check(value === null || isValid(value), key);
    return value;
  }
}

/** The path is absolute or relative to the vault, with either separator. */
export function parseAgendaMarkdownDocument(path: string, text: string): AgendaDocument {
  const { data, body } = readJsonLines(text) ?? readYaml(text);
  const keys = new Keys(data);
  keys.required("kind", isOneOf(["agenda"]));
  keys.required("llm_wiki_role", isOneOf(["agenda_item"]));
  // Source and zone are read ahead of the item because the reminder, the source reference and the
  // recurrence depend on them.
  const source = keys.required("source", isOneOf(AGENDA_ITEM_SOURCES));
  const timezone = keys.required("timezone", isTimeZone);
  // Zero is a valid offset, so the code below compares with null and not by truthiness.
  const offsetMinutes = keys.optional("reminder_offset_minutes", isReminderOffset);
  const item: AgendaItem = {
    id: keys.required("id", isAgendaItemId),
    title: keys.required("title", isNonBlank),
    agendaType: keys.required("agenda_type", isOneOf(AGENDA_TYPES)),
    agendaStatus: keys.required("agenda_status", isOneOf(AGENDA_STATUSES)),
    canonicalStatus: keys.required("status", isOneOf(CANONICAL_STATUSES)),
    scheduledStart: keys.optional("scheduled_start", isAgendaTimestamp),
    scheduledEnd: keys.optional("scheduled_end", isAgendaTimestamp),
    dueAt: keys.optional("due_at", isAgendaTimestamp),
    timezone,
    source,
    syncState: keys.required("sync_state", isOneOf(AGENDA_SYNC_STATES)),
    revision: keys.required("revision", isNonBlank),
    tags: keys.optional("tags", isTextList) ?? [],
    fieldContext: readFieldContext(keys),
    memoryArticleId: keys.optional("memory_article_id", isText),
    ...readPendingRemoteCreate(keys),
    updatedAt: keys.required("updated_at", isAgendaTimestamp),
    body,
    sourceRef: readSourceRef(keys, source),
    recurrence: readRecurrence(keys, timezone),
    reminder:
      offsetMinutes === null
        ? null
        : { offsetMinutes, channel: "in_app_windows", remoteManaged: source === "feishu_task" },
    recurrenceParentId: keys.optional("recurrence_parent_id", isNonBlank),
    recurrenceOriginalStart: keys.optional("recurrence_original_start", isAgendaTimestamp),
    completedAt: keys.optional("completed_at", isAgendaTimestamp),
    archivedAt: keys.optional("archived_at", isAgendaTimestamp),
    createdAt: keys.required("created_at", isAgendaTimestamp),
  };
  const place = path.replaceAll("\\", "/");
  // From the last `60_Agenda/` on, the path must be the one that type and id give:
  // `C:/vault/60_Agenda/Tasks/one.md` is cut to `60_Agenda/Tasks/one.md`. Without that folder the
  // index is -1, the slice is a single character and the check fails.
  check(place.slice(place.lastIndexOf(`${AGENDA_FOLDER}/`)) === `${agendaArticleId(item)}.md`, "place");
  check(endFitsStart(item), "scheduled_end");
  // Holds in one direction: a completed item may lack the time, but a time needs the status.
  check(!item.completedAt || item.agendaStatus === "completed", "completed_at");
  check(!item.archivedAt || item.canonicalStatus === "archived", "archived_at");
  check(
    !item.pendingRemoteCreate || (source === "local" && item.syncState === "pending_push"),
    "pending_remote_source",
  );
  // The two negations are equal when both members are present or both are missing.
  check(!item.recurrenceParentId === !item.recurrenceOriginalStart, "recurrence_original_start");
  // An item that belongs to a series can't have a rule of its own.
  check(!item.recurrenceParentId || !item.recurrence, "recurrence_parent_id");
  return { item, preserved: Object.fromEntries(keys.rest) };
}

function readSourceRef(keys: Keys, source: AgendaItem["source"]): AgendaItem["sourceRef"] {
  const accountId = keys.optional("source_account_id", isText);
  const itemId = keys.optional("source_item_id", isText);
  const containerId = keys.optional("source_container_id", isText);
  const remoteRevision = keys.optional("source_revision", isText);
  const baseHash = keys.optional("base_revision", isText);
  const allDayDueAt = keys.optional("source_all_day_due_at", isAgendaTimestamp);
  // The keys were all taken before this branch, so that those of a local item don't slip into
  // `preserved`.
  if (source === "local") {
    // The chain is null only if each of the five is, so even an empty text is refused here.
    check((accountId ?? itemId ?? containerId ?? remoteRevision ?? baseHash) === null, "source");
    return null;
  }
  check(accountId, "source_account_id");
  check(itemId, "source_item_id");
  return { accountId, containerId, itemId, remoteRevision, baseHash, ...(allDayDueAt && { allDayDueAt }) };
}

function readPendingRemoteCreate(keys: Keys): Pick<AgendaItem, "pendingRemoteCreate"> {
  const source = keys.optional("pending_remote_source", isOneOf(["feishu_task"] as const));
  const accountId = keys.optional("pending_remote_account_id", isText);
  const containerId = keys.optional("pending_remote_container_id", isText);
  // All three or none. With none the member is left out altogether, not set to null.
  if ((source ?? accountId ?? containerId) === null) return {};
  check(source && accountId && containerId, "pending_remote_source");
  return { pendingRemoteCreate: { source, accountId, containerId } };
}

function readFieldContext(keys: Keys): AgendaItem["fieldContext"] {
  const accountId = keys.optional("field_account_id", isNonBlank);
  const siteId = keys.optional("field_site_id", isText);
  const routeGroupId = keys.optional("route_group_id", isText);
  // A site or a route group without an account is refused.
  check(accountId || (siteId ?? routeGroupId) === null, "field_account_id");
  return accountId ? { accountId, siteId, routeGroupId } : null;
}

function readRecurrence(keys: Keys, timezone: string): AgendaItem["recurrence"] {
  const rrule = keys.optional("rrule", isNonBlank);
  const excludedStarts = keys.optional("recurrence_exdates", (value) => areExcludedStarts(value, timezone)) ?? [];
  // The writer puts an empty list in the file of an item without a rule, so only a filled one is
  // an error.
  check(rrule || excludedStarts.length === 0, "recurrence_exdates");
  return rrule ? { rrule, timezone, excludedStarts, readOnly: !isEditableRrule(rrule) } : null;
}

/** Front matter as the writer leaves it, one JSON value a line, reads many times faster than YAML. Null for any other. */
function readJsonLines(text: string): FrontMatterDocument | null {
  // A text with other line ends, such as `\r\n`, doesn't begin with this fence and goes to the
  // YAML reader.
  const end = text.startsWith("---\n") ? text.indexOf("\n---\n") : -1;
  if (end < 0) return null;
  const data: Record<string, unknown> = {};
  for (const line of text.slice(4, end).split("\n")) {
    const [, key, value = ""] = /^([a-z][a-z_]*): (.+)$/.exec(line) ?? [];
    // One line that doesn't fit, such as a nested value, an upper-case key or a repeated key,
    // hands the whole text to YAML.
    if (!key || Object.hasOwn(data, key)) return null;
    try {
      data[key] = JSON.parse(value);
    } catch {
      // Unquoted YAML such as `title: Buy milk` ends up here.
      return null;
    }
  }
  // Five is the length of the closing fence with the line breaks on both sides; the body begins
  // right after it.
  return { data, body: text.slice(end + 5) };
}

function readYaml(text: string): FrontMatterDocument {
  try {
    const document = readFrontMatter(text);
    // Front matter without a single key is refused like a missing one.
    if (Object.keys(document.data).length > 0) return document;
  } catch {
    // Refused below, like a file without front matter.
  }
  throw new InvalidItemFile("front_matter");
}
