import { stringify } from "yaml";
import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import { agendaArticleId } from "./item-id.ts";
import { isEditableRrule } from "./item-rules.ts";
import { type AgendaDocument, parseAgendaMarkdownDocument } from "./read-item.ts";

/** Sets the members that the file doesn't store as the reader derives them. */
export function normalizeAgendaItemDerivedMetadata(item: AgendaItem): AgendaItem {
  const { recurrence, reminder, timezone, source } = item;
  return {
    ...item,
    recurrence: recurrence && { ...recurrence, timezone, readOnly: !isEditableRrule(recurrence.rrule) },
    reminder: reminder && { ...reminder, channel: "in_app_windows", remoteManaged: source === "feishu_task" },
  };
}

function frontMatterOf(item: AgendaItem): Record<string, unknown> {
  const { sourceRef, pendingRemoteCreate, fieldContext, recurrence } = item;
  return {
    id: item.id,
    revision: item.revision,
    kind: "agenda",
    title: item.title,
    status: item.canonicalStatus,
    llm_wiki_role: "agenda_item",
    agenda_type: item.agendaType,
    agenda_status: item.agendaStatus,
    timezone: item.timezone,
    source: item.source,
    sync_state: item.syncState,
    created_at: item.createdAt,
    updated_at: item.updatedAt,
    scheduled_start: item.scheduledStart,
    scheduled_end: item.scheduledEnd,
    due_at: item.dueAt,
    source_account_id: sourceRef?.accountId,
    source_container_id: sourceRef?.containerId,
    source_item_id: sourceRef?.itemId,
    source_revision: sourceRef?.remoteRevision,
    base_revision: sourceRef?.baseHash,
    ...(sourceRef?.allDayDueAt && { source_all_day_due_at: sourceRef.allDayDueAt }),
    pending_remote_source: pendingRemoteCreate?.source,
    pending_remote_account_id: pendingRemoteCreate?.accountId,
    pending_remote_container_id: pendingRemoteCreate?.containerId,
    completed_at: item.completedAt,
    archived_at: item.archivedAt,
    memory_article_id: item.memoryArticleId,
    field_account_id: fieldContext?.accountId,
    field_site_id: fieldContext?.siteId,
    route_group_id: fieldContext?.routeGroupId,
    rrule: recurrence?.rrule,
    recurrence_exdates: recurrence?.excludedStarts ?? [],
    reminder_offset_minutes: item.reminder?.offsetMinutes,
    recurrence_parent_id: item.recurrenceParentId,
    recurrence_original_start: item.recurrenceOriginalStart,
    tags: item.tags,
  };
}

/** Throws for an item that the reader would refuse, so that none reaches the vault. */
export function serializeAgendaMarkdown(item: AgendaItem, preserved: AgendaDocument["preserved"] = {}): string {
  const own = frontMatterOf(item);
  const foreign = Object.entries(preserved).filter(([key]) => !Object.hasOwn(own, key));
  const text = [
    "---\n",
    foreign.length > 0 ? stringify(Object.fromEntries(foreign), { lineWidth: 0 }) : "",
    // JSON is valid YAML, and the reader's quick way.
    ...Object.entries(own).map(([key, value]) => `${key}: ${JSON.stringify(value ?? null)}\n`),
    "---\n",
    item.body.endsWith("\n") ? item.body : `${item.body}\n`,
  ].join("");
  parseAgendaMarkdownDocument(`${agendaArticleId(item)}.md`, text);
  return text;
}
