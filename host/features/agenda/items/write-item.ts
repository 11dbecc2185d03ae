/*
 * Writes an item as front matter and body, the counterpart of the reader. `frontMatterOf` maps the
 * members to the keys of the file, and `serializeAgendaMarkdown` puts the preserved keys ahead of
 * them, appends the body and parses the result once more before handing it out.
 * `normalizeAgendaItemDerivedMetadata` isn't part of that path: a caller uses it to give an item
 * the values that a round trip through the file would give it.
 */
import { stringify } from "yaml";
import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import { agendaArticleId } from "./item-id.ts";
import { isEditableRrule } from "./item-rules.ts";
import { type AgendaDocument, parseAgendaMarkdownDocument } from "./read-item.ts";

/** Sets the members that the file doesn't store as the reader derives them. */
export function normalizeAgendaItemDerivedMetadata(item: AgendaItem): AgendaItem {
  // The recurrence takes over the item's zone, because the file stores just one. Null members stay
  // null.
  const { recurrence, reminder, timezone, source } = item;
  return {
    ...item,
    recurrence: recurrence && { ...recurrence, timezone, readOnly: !isEditableRrule(recurrence.rrule) },
    reminder: reminder && { ...reminder, channel: "in_app_windows", remoteManaged: source === "feishu_task" },
  };
}

/** Names every member, so that the compiler finds one that isn't written yet. */
function frontMatterOf(item: AgendaItem): Record<string, unknown> {
  const {
    id,
    revision,
    title,
    canonicalStatus,
    agendaType,
    agendaStatus,
    timezone,
    source,
    syncState,
    createdAt,
    updatedAt,
    scheduledStart,
    scheduledEnd,
    dueAt,
    completedAt,
    archivedAt,
    memoryArticleId,
    recurrenceParentId,
    recurrenceOriginalStart,
    tags,
    reminder,
    sourceRef,
    pendingRemoteCreate,
    fieldContext,
    recurrence,
    // The text below the front matter.
    body: _,
    ...rest
  } = item;
  // Does nothing at run time. It stops compiling as soon as `AgendaItem` has a member that isn't
  // named above.
  rest satisfies Record<string, never>;
  // Members that are absent come out as undefined here and are written as null later. The
  // exception is `source_all_day_due_at`, which is left out when there is none.
  return {
    id,
    revision,
    kind: "agenda",
    title,
    status: canonicalStatus,
    llm_wiki_role: "agenda_item",
    agenda_type: agendaType,
    agenda_status: agendaStatus,
    timezone,
    source,
    sync_state: syncState,
    created_at: createdAt,
    updated_at: updatedAt,
    scheduled_start: scheduledStart,
    scheduled_end: scheduledEnd,
    due_at: dueAt,
    source_account_id: sourceRef?.accountId,
    source_container_id: sourceRef?.containerId,
    source_item_id: sourceRef?.itemId,
    source_revision: sourceRef?.remoteRevision,
    base_revision: sourceRef?.baseHash,
    ...(sourceRef?.allDayDueAt && { source_all_day_due_at: sourceRef.allDayDueAt }),
    pending_remote_source: pendingRemoteCreate?.source,
    pending_remote_account_id: pendingRemoteCreate?.accountId,
    pending_remote_container_id: pendingRemoteCreate?.containerId,
    completed_at: completedAt,
    archived_at: archivedAt,
    memory_article_id: memoryArticleId,
    field_account_id: fieldContext?.accountId,
    field_site_id: fieldContext?.siteId,
    route_group_id: fieldContext?.routeGroupId,
    rrule: recurrence?.rrule,
    recurrence_exdates: recurrence?.excludedStarts ?? [],
    reminder_offset_minutes: reminder?.offsetMinutes,
    recurrence_parent_id: recurrenceParentId,
    recurrence_original_start: recurrenceOriginalStart,
    tags,
  };
}

/** Throws for an item that the reader would refuse, so that none reaches the vault. */
export function serializeAgendaMarkdown(item: AgendaItem, preserved: AgendaDocument["preserved"] = {}): string {
  const own = frontMatterOf(item);
  // The item's own key wins over a preserved one of the same name; otherwise the key would stand
  // in the file twice.
  const foreign = Object.entries(preserved).filter(([key]) => !Object.hasOwn(own, key));
  // `JSON.stringify` escapes line breaks, which keeps each value on the one line that the quick
  // reader expects. A line width of 0 keeps `yaml` from folding long foreign texts. A body without
  // a final newline gets one, and reads back with it.
  const text = [
    "---\n",
    foreign.length > 0 ? stringify(Object.fromEntries(foreign), { lineWidth: 0 }) : "",
    // JSON is valid YAML, and the reader's quick way.
    ...Object.entries(own).map(([key, value]) => `${key}: ${JSON.stringify(value ?? null)}\n`),
    "---\n",
    item.body.endsWith("\n") ? item.body : `${item.body}\n`,
  ].join("");
  // The path is made from the item itself, so what this tests is the content.
  parseAgendaMarkdownDocument(`${agendaArticleId(item)}.md`, text);
  return text;
}
