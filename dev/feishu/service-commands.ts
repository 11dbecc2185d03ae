// The commands that reach Feishu. They take only what the client and the service take.
import { randomUUID } from "node:crypto";
import { decodeXML, escapeUTF8 } from "entities";
import { z } from "zod";
import { fail, jsonOption, refuse } from "./command-line.ts";
import {
  type CalendarEvent,
  type Company,
  type Document,
  documentUrl,
  type EventTime,
  newTask,
  type Task,
  type User,
} from "./company.ts";

/**
 * The user is the one the command works for, which may be the company's bot. Commands reach tasks
 * and calendars only through it, but documents through the company.
 */
export interface Caller {
  company: Company;
  user: User;
  /** The content of the file that "--content" names. */
  file?: string | undefined;
}

export interface ServiceCommand {
  /** The permission that it needs. */
  scope: string;
  options: z.ZodObject;
  /** It is refused without "--yes". */
  isDangerous?: true;
  /**
   * Options are typed "never" so that commands with different options fit one record. The caller
   * must first check them against this command's own schema and then cast them.
   */
  run(caller: Caller, options: never): object;
}

/**
 * Ties the type of the options in "run" to the schema that checks them. The object is strict, so
 * an option that isn't listed is refused instead of ignored.
 */
function command<Options extends z.ZodRawShape>(
  scope: string,
  options: Options,
  run: (caller: Caller, options: z.output<z.ZodObject<Options, z.core.$strict>>) => object,
): ServiceCommand {
  return { scope, options: z.strictObject(options), run };
}

const dangerous = (given: ServiceCommand): ServiceCommand => ({ ...given, isDangerous: true });

const text = z.string().min(1);
/**
 * Turns text such as "20" into a number. Both bounds are allowed, and a missing size stays
 * undefined so that the command can put in its own default.
 */
const pageSize = (min: number, max: number) => z.coerce.number().int().min(min).max(max).optional();
const pageToken = text.optional();
/**
 * Seconds as text of up to ten digits, handed on as a number.
 */
const seconds = z
  .string()
  .regex(/^\d{1,10}$/)
  .transform(Number);
/**
 * Exactly thirteen digits, so a present-day time in seconds is refused here. It stays text, as
 * tasks store it.
 */
const milliseconds = z.string().regex(/^\d{13}$/);

/**
 * The token holds the index of the next item. Five items at four a page give "page-4" first, then
 * one item, has_more false and an empty token.
 */
function page<Item>(all: Item[], size: number, token?: string) {
  const start = Number(token?.replace("page-", "") ?? 0);
  const has_more = start + size < all.length;
  return { items: all.slice(start, start + size), has_more, page_token: has_more ? `page-${start + size}` : "" };
}

const taskTime = z.strictObject({ timestamp: milliseconds, is_all_day: z.boolean() });
/**
 * Shared by creating and changing a task. Start and due may be null, which a change uses to remove
 * them.
 */
const taskFields = {
  summary: text,
  description: z.string().optional(),
  start: taskTime.nullish(),
  due: taskTime.nullish(),
  completed_at: z.union([z.literal("0"), milliseconds]).optional(),
};
const taskOptions = { params: jsonOption(z.strictObject({ task_guid: text })) };
/**
 * At least one assignee is required, though the task is stored without its members.
 */
const newTaskFields = z.strictObject({
  ...taskFields,
  client_token: text.optional(),
  members: z.array(z.strictObject({ id: text, type: z.literal("user"), role: z.literal("assignee") })).min(1),
  tasklists: z.array(z.strictObject({ tasklist_guid: text })).optional(),
});
/**
 * The names in update_fields decide what changes. A value in "task" that isn't named there has no
 * effect.
 */
const taskChange = z.strictObject({
  task: z.strictObject({ ...taskFields, summary: text.optional() }),
  update_fields: z.array(z.enum(["summary", "description", "start", "due", "completed_at"])).min(1),
});

/**
 * The task as the client sees it: the client_token stays inside, and status and link are derived
 * on each showing, so they can't disagree with the stored task.
 */
const shownTask = ({ client_token: _, ...task }: Task) => ({
  ...task,
  status: task.completed_at === "0" ? "todo" : "done",
  url: `https://applink.feishu.cn/client/todo/detail?guid=${task.guid}`,
});

/**
 * Returns the stored object itself, not a copy, so a change to it changes the company. When
 * nothing matches, refuse throws, and callers can rely on a task.
 */
function taskOf({ user }: Caller, { task_guid }: { task_guid: string }): Task {
  return user.tasks.find(({ guid }) => guid === task_guid) ?? refuse("task not found", 1470404);
}

type TaskTimes = { [name in "start" | "due"]?: z.output<typeof taskTime> | null | undefined };

/**
 * Compares only when both times are there. Equal times pass. The timestamps are text and are
 * turned into numbers before the comparison.
 */
function checkTimes({ start, due }: TaskTimes): void {
  if (!start || !due) return;
  if (start.is_all_day !== due.is_all_day) refuse("start and due must agree in is_all_day", 1470400);
  if (Number(start.timestamp) > Number(due.timestamp)) refuse("start is later than due", 1470400);
}

/**
 * Brings both forms of an event time to seconds. A bare date is read as midnight UTC: "1970-01-02"
 * gives 86,400.
 */
const secondsOf = ({ date, timestamp }: EventTime) => (date ? Date.parse(date) / 1000 : Number(timestamp));

/**
 * Both forms are strict, so a time with both a date and a timestamp is refused.
 */
const eventTime = z.union([
  z.strictObject({ date: z.iso.date(), timezone: z.literal("UTC").optional() }),
  z.strictObject({ timestamp: text.regex(/^\d{1,10}$/), timezone: text.optional() }),
]);
/**
 * The end must be later than the start, not equal to it. An event given by dates for 1 March alone
 * therefore needs 2 March as its end.
 */
const eventFields = z
  .strictObject({
    summary: text,
    description: z.string().optional(),
    start_time: eventTime,
    end_time: eventTime,
    location: z.strictObject({ name: text, address: text.optional() }).optional(),
  })
  .refine(({ start_time, end_time }) => secondsOf(start_time as EventTime) < secondsOf(end_time as EventTime));
const eventParams = jsonOption(z.strictObject({ calendar_id: text, event_id: text }));

function calendarOf({ user }: Caller, id: string) {
  return user.calendars.find(({ calendar_id }) => calendar_id === id) ?? refuse("calendar not found", 191000);
}

/**
 * Also finds cancelled events, since deleting one leaves it in its calendar.
 */
function eventOf(caller: Caller, { calendar_id, event_id }: z.output<typeof eventParams>) {
  const event = calendarOf(caller, calendar_id).events.find((one) => one.event_id === event_id);
  return event ?? refuse("event not found", 193001);
}

/**
 * The title is read only from the very start of the content, as a Markdown heading or as a tag.
 * Only the tagged form has its entities decoded. Content with neither has an empty title.
 */
function titleOf({ content }: Document): string {
  const [, plain, tagged = ""] = /^(?:# (.*)|<title>(.*)<\/title>)/.exec(content) ?? [];
  return plain ?? decodeXML(tagged);
}

/**
 * Takes the title line off, drops empty lines and makes a paragraph of each other line. A line
 * that begins with an angle bracket counts as a tag, such as the embedded sheet of the project
 * plan, and goes through unescaped.
 */
function asXml(document: Document): string {
  const lines = document.content.replace(/^(# |<title>).*/, "").split("\n");
  const paragraphs = lines.filter(Boolean).map((line) => (line.startsWith("<") ? line : `<p>${escapeUTF8(line)}</p>`));
  return `<title>${escapeUTF8(titleOf(document))}</title>${paragraphs.join("")}`;
}

/**
 * The key is the full command as splitCommandLine gives it. By the time "run" is called, options,
 * confirmation, network, identity and permission have been checked, so a command refuses only for
 * what it finds in the data.
 */
export const serviceCommands: Record<string, ServiceCommand> = {
  "task tasks list": command(
    "task:task:read",
    {
      params: jsonOption(
        z.strictObject({
          type: z.literal("my_tasks"),
          page_size: z.int().min(1).max(100).default(50),
          page_token: pageToken,
        }),
      ),
    },
    ({ user }, { params }) => page(user.tasks.map(shownTask), params.page_size, params.page_token),
  ),
  "task tasks create": command("task:task:write", { data: jsonOption(newTaskFields) }, ({ user }, { data }) => {
    // Members and tasklists are checked but not stored. The summary is taken out because newTask
    // wants it by itself.
    const { summary, members: _, tasklists: __, ...fields } = data;
    checkTimes(fields);
    // A repeated client_token returns the earlier task unchanged, even if the other fields differ,
    // so a client can retry without making a second task. Without a token a new task is made every
    // time.
    const earlier = fields.client_token && user.tasks.find((task) => task.client_token === fields.client_token);
    const task = earlier || newTask(summary, fields as Partial<Task>);
    if (!earlier) user.tasks.push(task);
    return { task: shownTask(task) };
  }),
  "task tasks patch": command(
    "task:task:write",
    { ...taskOptions, data: jsonOption(taskChange) },
    (caller, { params, data: { task: values, update_fields: names } }) => {
      const task = taskOf(caller, params);
      // A completed task can't be completed again, but "0" opens it again.
      if (names.includes("completed_at") && values.completed_at !== "0" && task.completed_at !== "0")
        refuse("the task is completed already", 1470400);
      // Start and due must be named together, so the check below sees the whole new pair and never
      // one new time beside an old one.
      if (names.includes("start") !== names.includes("due")) refuse("start and due are changed together", 1470400);
      if (names.includes("due")) checkTimes(values);
      // Null becomes undefined, which JSON leaves out, so a removed due date vanishes from the
      // answer and from the saved file.
      for (const name of names) Object.assign(task, { [name]: values[name] ?? undefined });
      task.updated_at = String(Date.now());
      return { task: shownTask(task) };
    },
  ),
  "task tasks delete": dangerous(
    command("task:task:write", taskOptions, (caller, { params }) => {
      // The task must be found first: taskOf throws for an unknown one. With an index of -1,
      // splice would take away the last task instead.
      caller.user.tasks.splice(caller.user.tasks.indexOf(taskOf(caller, params)), 1);
      return {};
    }),
  ),

  "calendar calendars list": command(
    "calendar:calendar:read",
    { "page-size": pageSize(50, 1000), "page-token": pageToken },
    ({ user: { calendars } }, { "page-size": asked = 500, "page-token": token }) => {
      // Feishu may fill a page only in part.
      const { items, ...paging } = page(calendars, Math.min(asked, Math.ceil((calendars.length * 2) / 3)), token);
      // The list names the calendars without their events, which have to be asked for calendar by
      // calendar.
      return { calendar_list: items.map(({ events: _, ...calendar }) => calendar), ...paging, sync_token: "sync" };
    },
  ),
  "calendar events instance_view": command(
    "calendar:calendar.event:read",
    { params: jsonOption(z.strictObject({ calendar_id: text, start_time: seconds, end_time: seconds })) },
    (caller, { params: { calendar_id, start_time: start, end_time: end } }) => {
      // Exactly 40 days, 3,456,000 seconds, still pass.
      if (end - start > 40 * 86_400) refuse("the range exceeds 40 days", 193103);
      const { events } = calendarOf(caller, calendar_id);
      // Takes every event that overlaps the range. One that ends exactly at the start is out,
      // while one that begins exactly at the end is in. Cancelled events are included with their
      // status.
      const items = events.filter((one) => secondsOf(one.end_time) > start && secondsOf(one.start_time) <= end);
      if (items.length > 1000) refuse("the range has more than 1000 occurrences", 193104);
      return { items };
    },
  ),
  "calendar events create": command(
    "calendar:calendar.event:create",
    { "calendar-id": text, "idempotency-key": text.optional(), data: jsonOption(eventFields) },
    (caller, { "calendar-id": id, data }) => {
      // The id is set here, as the strict schema lets a client give none.
      const event = { ...(data as Omit<CalendarEvent, "event_id">), event_id: `${randomUUID()}_0` };
      calendarOf(caller, id).events.push(event);
      return { event };
    },
  ),
  "calendar events patch": command(
    "calendar:calendar.event:update",
    { params: eventParams, data: jsonOption(eventFields) },
    (caller, { params, data }) => ({ event: Object.assign(eventOf(caller, params), data) }),
  ),
  "calendar events delete": dangerous(
    command("calendar:calendar.event:delete", { params: eventParams }, (caller, { params }) => {
      // The event stays in its calendar, so instance_view goes on returning it, marked as
      // cancelled.
      eventOf(caller, params).status = "cancelled";
      return {};
    }),
  ),

  "docs +search": command(
    "search:docs:read",
    { query: text.max(30), "page-size": pageSize(1, 20), "page-token": pageToken },
    ({ company }, { query, "page-size": size = 15, "page-token": token }) => {
      // Matches letter for letter, case included, anywhere in the content. The title is marked
      // only at the first place where it has the query.
      const hits = company.documents
        .filter(({ content }) => content.includes(query))
        .map((document) => ({
          entity_type: document.node ? "WIKI" : "DOC",
          title_highlighted: titleOf(document).replace(query, () => `<h>${query}</h>`),
          result_meta: { doc_types: "DOCX", url: `${documentUrl(document)}?from=search`, owner_name: "练习同事" },
        }));
      // Ends every search, whatever the query. It has no title and isn't a text document, so a
      // client must cope with such a hit.
      const sheet = {
        entity_type: "DOC",
        result_meta: { doc_types: "SHEET", url: "https://practice.feishu.cn/sheets/a" },
      };
      const { items, ...paging } = page([...hits, sheet], size, token);
      // The total counts all hits and the sheet, not just those on this page.
      return { results: items, total: hits.length + 1, ...paging };
    },
  ),
  "docs +fetch": command(
    "docx:document:readonly",
    { doc: text, "doc-format": z.enum(["xml", "markdown", "im-markdown"]).default("xml") },
    ({ company }, { doc, "doc-format": format }) => {
      const found = company.documents.find((one) => documentUrl(one) === doc || one.document_id === doc);
      // The wiki node is left out of the answer. Both Markdown formats return the content as it is
      // stored.
      const { node: _, ...document } = found ?? refuse("document not found", 1770002);
      return { document: format === "xml" ? { ...document, content: asXml(document) } : document };
    },
  ),
  "docs +create": command(
    "docx:document:create",
    { content: text, "doc-format": z.literal("xml"), "parent-position": z.literal("my_library") },
    ({ company, file }) => {
      if (file === undefined) fail("--content takes @FILE, a relative path in the working folder", "badArguments");
      // Takes one title without tags and one paragraph whose only tags are line breaks. Anything
      // else is refused before a document exists.
      const [, title = "", body = ""] =
        /^<title>([^<]*)<\/title><p>((?:[^<]|<br\/>)*)<\/p>$/.exec(file) ?? refuse("invalid content", 1770001);
      // Some documents have their title as a tag also in Markdown.
      const content = `<title>${title}</title>\n\n${escapeUTF8(decodeXML(body.replaceAll("<br/>", "\n")))}\n`;
      // Without a node, the new document gets a docx link. Its id is "dox" and the 32 hexadecimal
      // digits of a UUID.
      const document = { document_id: `dox${randomUUID().replaceAll("-", "")}`, revision_id: 1, content };
      company.documents.push(document);
      const { document_id, revision_id } = document;
      return { document: { document_id, revision_id, url: documentUrl(document), new_blocks: [] } };
    },
  ),
};
