// The practice company: one JSON file that plays WeCom's service. Change the file to change what the client finds.
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

export interface Company {
  user: { userid: string; name: string };
  /** False keeps a login waiting for its QR code. */
  scanned: boolean;
  /** Logins from before this time have expired. */
  loginsValidFrom: number;
  /** Commands that begin with one of these lack their capability. */
  withoutRight: string[];
  /** By command. "die" carries the command out first. */
  faults: Record<string, "hang" | "flood" | "nonsense" | "die" | "half-link">;
  todos: { todo_id: string; title: string; status: string; [detail: string]: unknown }[];
  schedules: { schedule_id: string; subject: string; begin_time: string; end_time: string }[];
  documents: { docid: string; doc_name: string; content: string }[];
  files: { id: string; file_name: string; content: string }[];
  contacts: { userid: string; name: string }[];
  /** What the bot has said, by chat. */
  chats: { chat_id: string; chat_name: string; messages: string[] }[];
}

function newCompany(): Company {
  const today = new Date(Date.now() + 8 * 3_600_000).toISOString().slice(0, 10);
  return {
    user: { userid: "practice-user", name: "练习账号" },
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
    documents: [
      { docid: "w3_travel", doc_name: "练习：差旅制度", content: "住宿每晚不超过 500 元。" },
      { docid: "a1_handbook", doc_name: "练习：新人手册", content: "第一天领取电脑。\n第二天参加培训。" },
    ],
    files: [{ id: "f-1", file_name: "练习 报价单.csv", content: "品名,单价\n纸,12\n" }],
    contacts: [{ userid: "li-lei", name: "李雷" }],
    chats: [{ chat_id: "ch-1", chat_name: "练习：项目群", messages: [] }],
  };
}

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
