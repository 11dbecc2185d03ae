// The practice company: one JSON file that plays WeCom's service. Change the file to change what the client finds.
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

type Entry = { [detail: string]: unknown };

export interface Company {
  user: { userid: string; name: string };
  /** False keeps a login waiting for its QR code. */
  scanned: boolean;
  /** Logins from before this time have expired. */
  loginsValidFrom: number;
  /** Commands that begin with one of these lack their capability. */
  withoutRight: string[];
  /** By command. "die" and "cut" carry the command out first; then the client dies, or loses the connection. */
  faults: Record<string, "hang" | "flood" | "nonsense" | "die" | "cut" | "offline" | "half-link">;
  todos: { todo_id: string; title: string; status: string; [detail: string]: unknown }[];
  schedules: {
    schedule_id: string;
    subject: string;
    begin_time: string;
    end_time: string;
    [detail: string]: unknown;
  }[];
  meetings: { meeting_id: string; subject: string; [detail: string]: unknown }[];
  rooms: { meeting_room_id: string; name: string }[];
  /** The beginning of an id tells the kind of document. */
  documents: { docid: string; doc_name: string; content: string }[];
  /** The one table that every smart sheet has. */
  table: Record<"sheets" | "fields" | "views" | "charts" | "records", Entry[]>;
  files: { id: string; file_name: string; content: string; type?: "folder" }[];
  mails: { mail_id: string; subject: string; content: string; [detail: string]: unknown }[];
  contacts: { userid: string; name: string; email: string; departments: string[] }[];
  /** What the bot has said, by chat. */
  chats: { chat_id: string; chat_name: string; messages: string[] }[];
}

function newCompany(): Company {
  const today = new Date(Date.now() + 8 * 3_600_000).toISOString().slice(0, 10);
  return {
    user: { userid: "woPracticeUser", name: "练习账号" },
    scanned: true,
    loginsValidFrom: 0,
    withoutRight: [],
    faults: {},
    todos: [
      { todo_id: "td-1", title: "练习：提交季度报销", status: "proceed", deadline: { type: "date", value: today } },
      { todo_id: "td-2", title: "练习：回复供应商报价", status: "proceed" },
    ],
    schedules: [
      {
        schedule_id: "sc-1",
        subject: "练习：产品周会",
        begin_time: `${today} 15:00:00`,
        end_time: `${today} 16:00:00`,
      },
    ],
    meetings: [
      { meeting_id: "mt-1", subject: "练习：供应商评审" },
      { meeting_id: "mt-2", subject: "练习：每周例会", repeat_rule: { repeat_type: "week", repeat_interval: 1 } },
    ],
    rooms: [{ meeting_room_id: "mr-1", name: "练习会议室" }],
    documents: [
      { docid: "w3_travel", doc_name: "练习：差旅制度", content: "住宿每晚不超过 500 元。" },
      { docid: "a1_handbook", doc_name: "练习：新人手册", content: "第一天领取电脑。\n第二天参加培训。" },
      { docid: "e3_budget", doc_name: "练习：部门预算", content: "" },
      { docid: "s3_customers", doc_name: "练习：客户名单", content: "" },
    ],
    table: {
      sheets: [{ sheet_id: "st-1", sheet_title: "客户", title: "客户" }],
      fields: [{ field_id: "fd-1", field_title: "名称", field_type: "text" }],
      views: [{ view_id: "vw-1", view_title: "全部", view_type: "grid" }],
      charts: [{ id: "ct-1", title: "按地区", type: "pie" }],
      records: [{ record_id: "rc-1", values: { 名称: [{ type: "text", text: "练习客户" }] } }],
    },
    files: [
      { id: "f-1", file_name: "练习 报价单.csv", content: "品名,单价\n纸,12\n" },
      { id: "fo-1", file_name: "练习 合同", content: "", type: "folder" },
    ],
    mails: [
      {
        mail_id: "ml-1",
        subject: "练习：确认报价",
        content: "请在周五前确认报价。不要回复 nobody@example.com。",
        sender: "供应商 <supplier@example.com>",
        receivers: [{ name: "老板", email: "boss@example.com" }],
      },
    ],
    contacts: [
      { userid: "woLiLei", name: "李雷", email: "lilei@example.com", departments: ["产品部"] },
      { userid: "woLiLeiSales", name: "李雷", email: "lilei.sales@example.com", departments: ["销售部"] },
    ],
    chats: [{ chat_id: "ch-1", chat_name: "练习：项目群", messages: [] }],
  };
}

export type CompanyStore = ReturnType<typeof companyIn>;

export function companyIn(folder: string) {
  const path = join(folder, "company.json");
  const callsPath = join(folder, "calls.log");
  const read = (): Company => ({ ...newCompany(), ...(existsSync(path) && JSON.parse(readFileSync(path, "utf8"))) });
  return {
    read,
    callsPath,
    change(members: Partial<Company>): void {
      mkdirSync(folder, { recursive: true });
      writeFileSync(`${path}.${process.pid}`, JSON.stringify({ ...read(), ...members }, null, 2));
      renameSync(`${path}.${process.pid}`, path);
    },
    /** The commands that reached the client, each with its process id. */
    calls: (command: string) =>
      (existsSync(callsPath) ? readFileSync(callsPath, "utf8") : "")
        .split("\n")
        .flatMap((line) => (line.startsWith(`${command} `) ? Number(line.split(" ")[1]) : [])),
  };
}
