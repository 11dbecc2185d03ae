// What the stand-in knows: its users with their calendars, tasks and documents, and the client's profiles.
import { randomUUID } from "node:crypto";
import { DAY_MS } from "../../shared/zoned-time.ts";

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

export type EventTime = { date?: string; timestamp?: string; timezone?: string };

export interface CalendarEvent {
  event_id: string;
  summary?: string;
  start_time: EventTime;
  end_time: EventTime;
  status?: string;
  revision?: string;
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
  content: string;
}

export interface User {
  name: string;
  tasks: Task[];
  calendars: Calendar[];
}

export interface Company {
  /** By open id. */
  users: Record<string, User>;
  documents: Document[];
  /** By the client's configuration folder. */
  profiles: Record<string, { openId?: string; scopes: string[]; grantedAt?: string }>;
}

export const PRACTICE_USER = "ou_practice";
export const documentUrl = ({ node, document_id }: Document) =>
  `https://practice.feishu.cn/${node ? `wiki/${node}` : `docx/${document_id}`}`;

export function newTask(summary: string, more: Partial<Task> = {}): Task {
  return { guid: randomUUID(), summary, description: "", completed_at: "0", updated_at: String(Date.now()), ...more };
}

export function newEvent(summary: string, start: number, minutes = 60): CalendarEvent {
  const at = (instant: number) => ({ timestamp: String(Math.floor(instant / 1000)), timezone: "Asia/Shanghai" });
  return { event_id: `${randomUUID()}_0`, summary, start_time: at(start), end_time: at(start + minutes * 60_000) };
}

export function createCompany(): Company {
  const hour = 3_600_000;
  const midnight = Math.floor((Date.now() + 8 * hour) / DAY_MS) * DAY_MS - 8 * hour;
  const events = [
    { ...newEvent("产品周会（练习）", midnight + 10 * hour), location: { name: "三楼会议室" } },
    newEvent("客户回访（练习）", midnight + DAY_MS + 15 * hour, 30),
    { ...newEvent("已取消的评审（练习）", midnight + 14 * hour), status: "cancelled" },
  ];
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
    ],
    profiles: {},
  };
}
