// Speaks as WeCom's command-line client does. Its first argument is the folder of the company that it serves.
import { randomUUID } from "node:crypto";
import { appendFileSync, existsSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { companyIn } from "./company.ts";

interface Parameters {
  items?: { todo_id?: string; title?: string }[];
  [name: string]: unknown;
}

const [folder = "", ...args] = process.argv.slice(2);
const firstOption = args.findIndex((arg) => arg.startsWith("--"));
const command = args.slice(0, firstOption < 0 ? undefined : firstOption).join(".");
const asked: Parameters = args.includes("--json") ? JSON.parse(args.at(-1)!) : {};
const { items = [] } = asked;
const store = companyIn(folder);
const company = store.read();
const loginPath = join(process.env.WECOM_CLI_CONFIG_DIR!, "login.json");
const login = existsSync(loginPath) ? JSON.parse(readFileSync(loginPath, "utf8")) : null;
const fault = company.faults[command];
const token = "practice-wecom-secret-token";

function end(answer: object | string, exitCode = 0): never {
  writeFileSync(1, `${typeof answer === "string" ? answer : JSON.stringify(answer)}\n`);
  process.exit(exitCode);
}
const refuse = (errcode: number, help_message = "") => end({ errcode, errmsg: `token=${token}`, help_message }, 1);
const found = <Item>(item: Item | undefined): Item => item ?? refuse(640002);
const todo = (id?: string) => found(company.todos.find(({ todo_id }) => todo_id === id));
const schedule = (id: unknown) => found(company.schedules.find(({ schedule_id }) => schedule_id === id));
const linkOf = (id: string) => `https://doc.weixin.qq.com/${id.startsWith("a1_") ? "smartpage" : "doc"}/${id}`;
const document = () =>
  found(company.documents.find(({ docid }) => docid === asked.docid || linkOf(docid) === asked.url));

/** Long texts and downloads come as files in the working folder. */
function asFile(name: string, content: string) {
  writeFileSync(name, content);
  return { file_path: resolve(name) };
}

function changeTodos(change: (item: (typeof items)[number]) => string) {
  const changed = items.map((item) => ({ success: true, todo_id: change(item) }));
  store.change({ todos: company.todos });
  return { items: changed };
}

const commands: Record<string, () => object> = {
  "identity.whoami": () => ({
    extra_identity_context: `<extra_identity_context>\n机器人身份：\n名字：练习机器人\nID：practice-bot\n授权真人用户身份：\n名字：${login.name}\nID：${login.userid}\n</extra_identity_context>`,
  }),
  "contact.users.search": () => ({ users: company.contacts.filter(({ name }) => name.includes(`${asked.keyword}`)) }),
  "calendar.schedules.list": () => ({
    schedule_list: company.schedules,
    schedule_list_count: company.schedules.length,
  }),
  "todo.list": () => {
    const [start, size] = [Number(asked.cursor ?? 0), Math.min(Number(asked.limit ?? 20), 20)];
    const items = company.todos.slice(start, start + size);
    const has_more = start + size < company.todos.length;
    return { items, items_count: items.length, has_more, ...(has_more && { next_cursor: `${start + size}` }) };
  },
  "todo.get": () => ({ items: items.map(({ todo_id }) => todo(todo_id)) }),
  "todo.create": () =>
    changeTodos(({ title = "", ...details }) => {
      const todo_id = `td-${randomUUID()}`;
      company.todos.push({ ...details, todo_id, title, status: "proceed" });
      return todo_id;
    }),
  "todo.update": () => changeTodos((item) => Object.assign(todo(item.todo_id), item).todo_id),
  "todo.finish": () => changeTodos(({ todo_id }) => Object.assign(todo(todo_id), { status: "finished" }).todo_id),
  "todo.delete": () =>
    changeTodos(({ todo_id }) => company.todos.splice(company.todos.indexOf(todo(todo_id)), 1)[0]!.todo_id),
  "doc.search": () => ({
    docs: company.documents
      .filter(({ doc_name }) => [asked.keywords ?? ""].flat().some((word) => doc_name.includes(`${word}`)))
      .map(({ docid, doc_name }) => ({ docid, doc_name, url: linkOf(docid) })),
  }),
  "doc.contents.get": () => {
    const { docid, doc_name, content } = document();
    return { name: doc_name, url: linkOf(docid), ...asFile("content.md", content) };
  },
  "smartpage.pages.get": () => {
    const { doc_name, content } = document();
    const text = asked.page_id ? asFile("page.md", content) : {};
    return { doc_title: doc_name, pages: [{ page_id: "p1", page_title: "首页", ...text }] };
  },
  "disk.files.list": () => ({ files: company.files.map(({ id, file_name }) => ({ id, file_name, type: "file" })) }),
  "disk.files.download": () => {
    const { file_name, content } = found(company.files.find(({ id }) => id === asked.file_id));
    return asFile(file_name, content);
  },
  "calendar.schedules.get": () => ({ schedule_list: [schedule([asked.schedule_ids].flat()[0])] }),
  "calendar.schedules.create": () => {
    const schedule_id = `sc-${randomUUID()}`;
    store.change({
      schedules: [...company.schedules, { ...asked, schedule_id } as (typeof company.schedules)[number]],
    });
    return { schedule_id };
  },
  "calendar.schedules.update": () => {
    Object.assign(schedule(asked.schedule_id), asked);
    store.change({ schedules: company.schedules });
    return {};
  },
  "calendar.schedules.cancel": () => {
    const cancelled = schedule(asked.schedule_id);
    store.change({ schedules: company.schedules.filter((one) => one !== cancelled) });
    return {};
  },
  "doc.contents.append": () => {
    document().content += `\n${asked.content}`;
    store.change({ documents: company.documents });
    return {};
  },
  "smartpage.import": () => {
    const docid = `a1_${randomUUID().slice(0, 8)}`;
    const content = readFileSync(`${asked.file_path}`, "utf8");
    store.change({ documents: [...company.documents, { docid, doc_name: `${asked.name}`, content }] });
    return { docid, url: linkOf(docid) };
  },
  "message.aibot.sessions.list": () => ({ sessions: company.chats.map(({ messages: _, ...chat }) => chat) }),
  "message.aibot.send": () => {
    const chats = [...company.chats];
    if (!chats.some(({ chat_id }) => chat_id === asked.chat_id)) {
      if (asked.chat_id !== login.userid) refuse(640002);
      chats.push({ chat_id: login.userid, chat_name: login.name, messages: [] });
    }
    chats.find(({ chat_id }) => chat_id === asked.chat_id)?.messages.push(`${asked.content ?? asked.media_id}`);
    store.change({ chats });
    return {};
  },
  "mail.send": () => ({ mail_id: `mail-${randomUUID()}` }),
  "media.upload": () => ({ media_id: `media-${readFileSync(`${asked.file_path}`).length}` }),
};

async function logIn(): Promise<never> {
  // The link arrives in two pieces, the first of which looks whole.
  process.stderr.write("请用企业微信扫码：https://work.weixin.qq.com/ai/qc/gen?source=cli&scode=prac");
  if (fault === "half-link") process.exit(1);
  process.stderr.write(`tice-${process.pid}\n`);
  do await sleep(200);
  while (!store.read().scanned);
  writeFileSync(loginPath, JSON.stringify({ ...store.read().user, token, at: Date.now() }));
  end("授权成功");
}

if (args[0] === "--version") end("wecom-cli 1.3.0");
appendFileSync(store.callsPath, `${command} ${process.pid}\n`);
if (fault === "hang") await sleep(600_000);
if (fault === "nonsense") end(`<html>502 Bad Gateway ${token}`);
while (fault === "flood") await new Promise((written) => process.stdout.write("x".repeat(1 << 20), written));
if (command === "auth.init") await logIn();
if (command === "auth.show") end(login ? "authorized" : "unauthorized");
if (!login) end({ code: 893201, message: "not logged in" }, 1);
if (login.at < company.loginsValidFrom) refuse(853004);
if (company.withoutRight.some((beginning) => command.startsWith(beginning))) {
  refuse(850003, "请前往[授权页面](https://work.weixin.qq.com/ai/aiHelper/authorizationList?bot=practice)开通。");
}
const answer = (commands[command] ?? (() => refuse(48002)))();
if (fault === "die") process.kill(process.pid, "SIGKILL");
end({ errcode: 0, errmsg: "ok", ...answer, ...(command === "todo.list" && { access_token: token }) });
