// What the stand-in knows: its users with their calendars, tasks and documents, and the client's profiles.
import { randomUUID } from "node:crypto";
import { DAY_MS, localDate } from "../../shared/zoned-time.ts";

/**
 * Times are text in milliseconds since 1970. A completed_at of "0" means that the task is still
 * open, and shownTask derives the status from that.
 */
export interface Task {
  guid: string;
  summary: string;
  description: string;
  start?: { timestamp: string; is_all_day: boolean };
  due?: { timestamp: string; is_all_day: boolean };
  completed_at: string;
  updated_at: string;
  client_token?: string;
}

/**
 * Either a date, which counts from midnight UTC, or a timestamp in seconds as text. Tasks count in
 * milliseconds instead, so the two must not be mixed.
 */
export type EventTime = { date?: string; timestamp?: string; timezone?: string };

export interface CalendarEvent {
  event_id: string;
  summary?: string;
  start_time: EventTime;
  end_time: EventTime;
  status?: string;
  location?: { name: string };
}

export interface Calendar {
  calendar_id: string;
  summary: string;
  type: string;
  role: string;
  events: CalendarEvent[];
}

export interface Document {
  document_id: string;
  /** The token of its wiki page, if it has one. */
  node?: string;
  revision_id: number;
  /** In Markdown. */
  content: string;
}

export interface User {
  name: string;
  tasks: Task[];
  calendars: Calendar[];
}

/**
 * The service writes all of this to company.json and reads it back, so it may hold only what
 * survives JSON: no dates, maps or functions.
 */
export interface Company {
  /** By open id. */
  users: Record<string, User>;
  documents: Document[];
  /** Whom the client works for when it isn't told to work for the user, and the user's login has gone. */
  bot: User;
  /** The application of each of the client's configuration folders. */
  profiles: Record<string, { name: string; appId: string }>;
  /** By application, and the folder that holds the client's secrets. */
  logins: Record<string, Login>;
}

/**
 * Without an openId only the application is logged in. The scopes belong to the user and aren't
 * asked of the application.
 */
export interface Login {
  openId?: string;
  scopes: string[];
  grantedAt?: string;
  /** The next command for the user renews it. */
  isStale?: boolean;
}

export const PRACTICE_USER = "ou_practice";
/**
 * A wiki node goes before the document id. "docs +fetch" compares a given link with this whole
 * string, so a change here changes which links it finds.
 */
export const documentUrl = ({ node, document_id }: Document) =>
  `https://practice.feishu.cn/${node ? `wiki/${node}` : `docx/${document_id}`}`;

/**
 * The fields in "more" come last and win over the defaults, so a caller can set completed_at or
 * client_token.
 */
export function newTask(summary: string, more: Partial<Task> = {}): Task {
  return { guid: randomUUID(), summary, description: "", completed_at: "0", updated_at: String(Date.now()), ...more };
}

/**
 * Takes the start in milliseconds and stores seconds: 30 minutes add 1,800,000 ms, so the end is
 * 1,800 s after the start.
 */
export function newEvent(summary: string, start: number, minutes = 60): CalendarEvent {
  const at = (instant: number) => ({ timestamp: String(Math.floor(instant / 1000)), timezone: "Asia/Shanghai" });
  return { event_id: `${randomUUID()}_0`, summary, start_time: at(start), end_time: at(start + minutes * 60_000) };
}

export function createCompany(): Company {
  const hour = 3_600_000;
  // Midnight in Shanghai, eight hours ahead of UTC. At 20:00 UTC it is 04:00 of the next day
  // there: adding 8 hours, cutting to the whole day and taking the 8 hours off again gives 16:00
  // UTC, which is that day's midnight.
  const midnight = Math.floor((Date.now() + 8 * hour) / DAY_MS) * DAY_MS - 8 * hour;
  const events = [
    { ...newEvent("产品周会（练习）", midnight + 10 * hour), location: { name: "三楼会议室" } },
    newEvent("客户回访（练习）", midnight + DAY_MS + 15 * hour, 30),
    { ...newEvent("已取消的评审（练习）", midnight + 14 * hour), status: "cancelled" },
  ];
  // The same day as the client visit in the calendar above, so the document and the event agree.
  const visitDay = localDate(midnight + DAY_MS, "Asia/Shanghai");
  // An all-day task is dated by midnight UTC of its day. Eight hours after midnight in Shanghai is
  // 00:00 UTC on the same date.
  const due = { timestamp: String(midnight + 8 * hour), is_all_day: true };
  return {
    users: {
      [PRACTICE_USER]: {
        name: "练习账号（仅在本机）",
        tasks: [
          newTask("提交季度报销（练习）", { due }),
          newTask("整理会议纪要（练习）", { description: "发给项目组" }),
        ],
        calendars: [
          { calendar_id: "cal_team", summary: "项目组", type: "shared", role: "reader", events: [] },
          { calendar_id: "cal_own", summary: "我的日历", type: "primary", role: "owner", events },
          { calendar_id: "cal_boss", summary: "总监", type: "primary", role: "free_busy_reader", events: [] },
          { calendar_id: "cal_google", summary: "Private", type: "google", role: "owner", events: [] },
          { calendar_id: "cal_exchange", summary: "Exchange", type: "exchange", role: "unknown", events: [] },
        ],
      },
    },
    documents: [
      {
        document_id: "doxPracticePlan",
        node: "wikPracticePlan",
        revision_id: 7,
        content:
          '# 本季度项目计划（练习）\n\n十月完成设计，十一月试点，十二月上线。\n\n<sheet token="shtPracticeBudget"/>\n',
      },
      {
        document_id: "doxPracticeVisits",
        revision_id: 3,
        content: `# 华南客户拜访（练习）

## 深圳拜访

负责人：林晓。日期：${visitDay}

| 客户 | 地址 | 时间 |
| --- | --- | --- |
| 深圳示例医疗器械01公司 | 广东省深圳市罗湖区笋岗东路45号 | 09:00-10:00 |
| 深圳示例电子制造02公司 | 广东省深圳市福田区新洲路6号 | 10:30-11:30 |
| 深圳示例新客户公司 | 广东省深圳市南山区科苑路8号 | |
`,
      },
    ],
    bot: {
      name: "Corvanta",
      tasks: [newTask("应用自己的任务（练习）")],
      calendars: [{ calendar_id: "cal_bot", summary: "应用日历", type: "primary", role: "owner", events: [] }],
    },
    profiles: {},
    logins: {},
  };
}
