// WeCom's entries can't be changed here. The user hands one to the agent instead, with this prompt.
import { AGENDA_TIMEZONE } from "../../../../shared/agenda/item.ts";
import type { AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import type { AgendaSourceConnection } from "../../../../shared/agenda/source-connection.ts";
import type { AgendaCalendarProjection, AgendaReadonlyTask } from "../../../../shared/agenda/source-state.ts";
import { quoteOthers } from "../../../../shared/text/quoted-text.ts";
import { isoInZone } from "../../../../shared/zoned-time.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { isProjection } from "../model/entries.ts";

const t = defineTexts({
  prompt: {
    "zh-CN":
      "请在企业微信中处理这条{kind}：{title}。{timing}。这是日程助手中上次读取的内容，请先读取并核对最新目标；有多条候选时让我选择。请按我接下来补充的需求处理，写入前展示审批。",
    "en-US":
      "Please handle this {kind} in WeCom: {title}. {timing}. This is what the agenda last read, so read and check the current target first, and let me choose if there are several. Do what I describe next, and ask for approval before writing.",
  },
  todo: { "zh-CN": "待办", "en-US": "to-do" },
  calendar: { "zh-CN": "日程", "en-US": "event" },
  dueDate: { "zh-CN": "截止日期：{date}", "en-US": "Due on {date}" },
  dueAt: { "zh-CN": "截止时间：{time}（{zone}）", "en-US": "Due at {time} ({zone})" },
  noDeadline: { "zh-CN": "未设截止时间", "en-US": "No deadline" },
  span: { "zh-CN": "时间：{start} 至 {end}（{zone}）", "en-US": "From {start} to {end} ({zone})" },
});

/**
 * Cuts the ISO text to the minute: 10 characters of date, the "T" and 5 of time make 16, so
 * "…T09:30:00" ends as "… 09:30". The zone is lost in this and has to be named beside it.
 */
const written = (instant: string, zone: string) => isoInZone(Date.parse(instant), zone).slice(0, 16).replace("T", " ");

/**
 * An event is written in its own zone, a to-do in the agenda's. The check of `source` also narrows
 * the union, so the deadline fields can be read only after it.
 */
function timing(entry: AgendaCalendarProjection | AgendaReadonlyTask): string {
  if (entry.source !== "wecom_todo") {
    const zone = entry.timezone;
    return t("span", { start: written(entry.start, zone), end: written(entry.end, zone), zone });
  }
  // A day without a time goes in as it stands. Turning it into an instant could move it to another
  // day in a different zone.
  if (entry.dueDate) return t("dueDate", { date: entry.dueDate });
  return entry.dueAt
    ? t("dueAt", { time: written(entry.dueAt, AGENDA_TIMEZONE), zone: AGENDA_TIMEZONE })
    : t("noDeadline");
}

/** Returns null if the entry is gone or its account is no longer connected. */
export function createWecomAgendaDraft(
  snapshot: AgendaSnapshot | null,
  connections: readonly AgendaSourceConnection[],
  kind: "todo" | "calendar",
  projectionId: string,
): string | null {
  if (!snapshot) return null;
  // Today can also be one of the week's days, so an event may be listed twice. That does no harm,
  // as `find` below takes the first match.
  const events = [snapshot.today, ...snapshot.week.days].flatMap((day) => day.scheduled.filter(isProjection));
  const entries = kind === "todo" ? snapshot.readonlyTasks : events.filter(({ source }) => source === "wecom_calendar");
  const entry = entries?.find((one) => one.projectionId === projectionId);
  // Source, account and state must all match the entry's own. Another connected WeCom account
  // doesn't count, as the agent couldn't reach the entry through it.
  const isItsAccount = ({ source, accountId, state }: AgendaSourceConnection) =>
    source === entry?.source && accountId === entry.accountId && state === "connected";
  if (!entry || !connections.some(isItsAccount)) return null;
  // `JSON.stringify` escapes quotes and line breaks, so a title stays one quoted string inside the
  // sentence. It was written by others and must not read as part of the request. `kind` serves as
  // a text key here as well.
  return t("prompt", { kind: t(kind), title: quoteOthers(JSON.stringify(entry.title)), timing: timing(entry) });
}
