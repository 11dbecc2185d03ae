// The commands that reach Feishu with a user's token. They refuse what the service refuses.
import { randomUUID } from "node:crypto";
import { decodeXML, escapeUTF8 } from "entities";
import { type Company, documentUrl, type EventTime, newTask, type Task, type User } from "./company.ts";

export interface Call {
  company: Company;
  user: User;
  option(name: string): string | undefined;
  /** The content of the file that "--content" names. */
  file?: string | undefined;
}

export function refuse(reason: string): never {
  throw new Error(reason);
}

const jsonOption = (call: Call, name: string) => JSON.parse(call.option(name) ?? refuse(`${name} is required`));

function page<Item>(all: Item[], size: number, token?: string) {
  const start = Number(token?.replace("page-", "") ?? 0);
  const has_more = start + size < all.length;
  return { items: all.slice(start, start + size), has_more, page_token: has_more ? `page-${start + size}` : "" };
}

const shownTask = ({ client_token: _, ...task }: Task) => ({
  ...task,
  status: task.completed_at === "0" ? "todo" : "done",
});

function taskOf(call: Call): Task {
  const { task_guid } = jsonOption(call, "--params");
  return call.user.tasks.find(({ guid }) => guid === task_guid) ?? refuse("1470404 task not found");
}

function calendarOf({ user }: Call, id: string | undefined) {
  return user.calendars.find(({ calendar_id }) => calendar_id === id) ?? refuse("191000 calendar not found");
}

function eventOf(call: Call) {
  const { calendar_id, event_id } = jsonOption(call, "--params");
  const event = calendarOf(call, calendar_id).events.find((one) => one.event_id === event_id);
  return event ?? refuse("193001 event not found");
}

const secondsOf = ({ date, timestamp }: EventTime) => (date ? Date.parse(date) / 1000 : Number(timestamp));

export const serviceCommands: Record<string, (call: Call) => object> = {
  "task tasks list"(call) {
    const { page_size = 50, page_token } = jsonOption(call, "--params");
    if (page_size > 100) refuse("1470400 page_size out of range");
    return page(call.user.tasks.map(shownTask), page_size, page_token);
  },
  "task tasks create"(call) {
    const { summary, members, ...fields } = jsonOption(call, "--data");
    if (!summary || !members?.length) refuse("1470400 summary and members are required");
    const earlier = fields.client_token && call.user.tasks.find((task) => task.client_token === fields.client_token);
    const task = earlier || newTask(summary, fields);
    if (!earlier) call.user.tasks.push(task);
    return { task: shownTask(task) };
  },
  "task tasks patch"(call) {
    const task = taskOf(call);
    const { task: values, update_fields: names } = jsonOption(call, "--data");
    if (!names?.length) refuse("1470400 update_fields is required");
    if (names.includes("completed_at") && values.completed_at !== "0" && task.completed_at !== "0")
      refuse("1470400 the task is completed already");
    for (const name of names) Object.assign(task, { [name]: values[name] ?? undefined });
    task.updated_at = String(Date.now());
    return { task: shownTask(task) };
  },
  "task tasks delete"(call) {
    if (call.option("--yes") === undefined) refuse("confirmation required");
    call.user.tasks.splice(call.user.tasks.indexOf(taskOf(call)), 1);
    return {};
  },

  "calendar calendars list"({ user: { calendars }, option }) {
    // Feishu may fill a page only in part.
    const size = Math.min(Number(option("--page-size")), Math.ceil((calendars.length * 2) / 3));
    const { items, ...paging } = page(calendars, size, option("--page-token"));
    return { calendar_list: items.map(({ events: _, ...calendar }) => calendar), ...paging };
  },
  "calendar events instance_view"(call) {
    const { calendar_id, start_time: start, end_time: end } = jsonOption(call, "--params");
    if (end - start > 40 * 86_400) refuse("193103 the range exceeds 40 days");
    const { events } = calendarOf(call, calendar_id);
    return { items: events.filter((one) => secondsOf(one.end_time) > start && secondsOf(one.start_time) <= end) };
  },
  "calendar events create"(call) {
    const event = { ...jsonOption(call, "--data"), event_id: `${randomUUID()}_0`, revision: "1" };
    calendarOf(call, call.option("--calendar-id")).events.push(event);
    return { event };
  },
  "calendar events patch": (call) => ({ event: Object.assign(eventOf(call), jsonOption(call, "--data")) }),
  "calendar events delete": (call) => ({ revision: Object.assign(eventOf(call), { status: "cancelled" }).revision }),

  "docs +search"({ company, option }) {
    const query = option("--query") ?? refuse("--query is required");
    const hits = company.documents
      .filter(({ content }) => content.includes(query))
      .map((document) => ({
        entity_type: document.node ? "WIKI" : "DOC",
        title_highlighted: /^# (.*)/.exec(document.content)?.[1]?.replace(query, () => `<h>${query}</h>`),
        result_meta: { doc_types: "DOCX", url: `${documentUrl(document)}?from=search`, owner_name: "练习同事" },
      }));
    const sheet = {
      entity_type: "DOC",
      result_meta: { doc_types: "SHEET", url: "https://practice.feishu.cn/sheets/a" },
    };
    const { items, ...paging } = page([...hits, sheet], Number(option("--page-size")), option("--page-token"));
    return { results: items, ...paging };
  },
  "docs +fetch"({ company, option }) {
    const found = company.documents.find((document) => documentUrl(document) === option("--doc"));
    const { node: _, ...document } = found ?? refuse("1770002 document not found");
    return { document };
  },
  "docs +create"({ company, file = "" }) {
    const [, title = "", body = ""] =
      /^<title>([^<]*)<\/title><p>((?:[^<]|<br\/>)*)<\/p>$/.exec(file) ?? refuse("1770001 invalid content");
    const content = `# ${decodeXML(title)}\n\n${escapeUTF8(decodeXML(body.replaceAll("<br/>", "\n")))}\n`;
    const document = { document_id: `dox${randomUUID().replaceAll("-", "")}`, revision_id: 1, content };
    company.documents.push(document);
    return { document: { document_id: document.document_id, revision_id: 1, url: documentUrl(document) } };
  },
};
