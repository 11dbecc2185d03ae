// The closed list of what the client may be asked: each command's words, its arguments and the answer that it must give.
import { z } from "zod";
import { feishuDocumentLink } from "../../../../shared/feishu/document-links.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { nonEmptyText } from "../../../../shared/schemas.ts";
import { parseJson } from "../account-file.ts";
import * as answers from "./answers.ts";
import { endsAfterStart, eventTimes, seconds } from "./time-info.ts";

/**
 * 40 days, or 3,456,000 seconds, the longest span that "calendar.events" accepts. The calendar
 * sync cuts its 120 days by the same number and so gets three windows; a smaller one means more
 * calls for each calendar.
 */
export const MAX_WINDOW_SECONDS = 40 * 86_400;
/**
 * Counts as a string's `length` does: "计划" takes 2 of the 30.
 */
export const MAX_SEARCH_LENGTH = 30;

/**
 * One row of the table. On the command line the words of `path` come first, then those of
 * `serialize`, then the profile, and `outputFlag` last.
 */
export interface LarkCommandSchema<Arguments extends z.ZodType = z.ZodType, Answer extends z.ZodType = z.ZodType> {
  path: string[];
  arguments: Arguments;
  outputFlag: string[];
  /** Returns null for arguments that are refused. */
  serialize(args: unknown): string[] | null;
  answer: Answer;
}

/**
 * The type parameters keep the exact schemas of each row, from which the types at the end of the
 * table are derived. `toWords` gets the parsed arguments, so defaults are already filled in: a
 * search without `pageSize` arrives with 15.
 */
function command<Arguments extends z.ZodType, Answer extends z.ZodType>(
  words: string,
  args: Arguments,
  toWords: (args: z.output<Arguments>) => string[],
  answer: Answer,
): LarkCommandSchema<Arguments, Answer> {
  const isOwn = words.startsWith("auth ");
  return {
    path: words.split(" "),
    arguments: args,
    outputFlag: isOwn ? ["--json"] : ["--format", "json"],
    // Takes anything and checks it at run time, so no words are built from arguments that the
    // schema refuses, whatever type the caller claimed.
    serialize(given) {
      const checked = args.safeParse(given);
      if (!checked.success) return null;
      // Otherwise the client goes on as the application when the user's login has run out.
      return isOwn ? toWords(checked.data) : [...toWords(checked.data), "--as", "user"];
    },
    answer,
  };
}

const text = nonEmptyText;
const pageToken = text.optional();
/**
 * Only `undefined` leaves the option out; 0 or an empty string would still be written.
 */
const option = (name: string, value?: string | number) => (value === undefined ? [] : [name, String(value)]);
/**
 * JSON.stringify drops members that are undefined, so optional ones need no check: a task list
 * with just a page size of 100 becomes {"type":"my_tasks","page_size":100}.
 */
const params = (members: object) => ["--params", JSON.stringify(members)];
/**
 * Checks what the JSON holds but hands on the text as it was given, so a default or conversion in
 * the inner schema has no effect on what is sent.
 */
const jsonText = (schema: z.ZodType) => z.string().refine((given) => schema.safeParse(parseJson(given)).success);

/**
 * Strict at both levels: one unknown member, such as `attendees`, refuses the whole payload.
 */
const eventPayload = jsonText(
  z
    .strictObject({ summary: text, ...eventTimes, location: z.strictObject({ name: text }).optional() })
    .refine(endsAfterStart),
);
const existingEvent = z.strictObject({ calendarId: text, eventId: text });
/**
 * Picks the two ids by name. An update passes its `data` in as well, which must not end up in
 * `--params`.
 */
const eventParams = ({ calendarId, eventId }: z.infer<typeof existingEvent>) =>
  params({ calendar_id: calendarId, event_id: eventId });

export const LARK_COMMAND_SCHEMAS = {
  "auth.status": command(
    "auth status",
    z.strictObject({ verify: z.literal(true) }),
    () => ["--verify"],
    answers.authStatus,
  ),
  "auth.login": command(
    "auth login",
    z
      .strictObject({ domain: text.optional(), noWait: z.boolean().optional(), deviceCode: text.optional() })
      .refine(({ noWait, deviceCode }) => !(noWait && deviceCode)),
    ({ domain, noWait, deviceCode }) => [
      ...option("--domain", domain),
      ...(noWait ? ["--no-wait"] : []),
      ...option("--device-code", deviceCode),
    ],
    z.union([answers.loginCompleted, answers.loginStarted]),
  ),

  "calendar.list": command(
    "calendar calendars list",
    z.strictObject({ pageSize: z.int().min(50).max(1000).optional(), pageToken }),
    (args) => [...option("--page-size", args.pageSize), ...option("--page-token", args.pageToken)],
    answers.calendarList,
  ),
  "calendar.events": command(
    "calendar events instance_view",
    z
      .strictObject({ calendarId: text, startTime: seconds, endTime: seconds })
      .refine(({ startTime, endTime }) => endTime >= startTime && endTime - startTime <= MAX_WINDOW_SECONDS),
    ({ calendarId, startTime, endTime }) =>
      params({ calendar_id: calendarId, start_time: String(startTime), end_time: String(endTime) }),
    answers.instanceView,
  ),
  "calendar.create": command(
    "calendar events create",
    z.strictObject({ calendarId: text, idempotencyKey: text.max(128), data: eventPayload }),
    (args) => ["--calendar-id", args.calendarId, "--idempotency-key", args.idempotencyKey, "--data", args.data],
    answers.writtenEvent,
  ),
  "calendar.update": command(
    "calendar events patch",
    existingEvent.extend({ data: eventPayload }),
    (args) => [...eventParams(args), "--data", args.data],
    answers.writtenEvent,
  ),
  "calendar.delete": command(
    "calendar events delete",
    existingEvent,
    (args) => [...eventParams(args), "--yes"],
    answers.deleted,
  ),

  "task.list": command(
    "task tasks list",
    z.strictObject({ type: z.literal("my_tasks").optional(), pageSize: z.int().min(1).max(100).optional(), pageToken }),
    (args) => params({ type: "my_tasks", page_size: args.pageSize, page_token: args.pageToken }),
    answers.pagedItems,
  ),
  "task.create": command(
    "task tasks create",
    z.strictObject({
      taskListGuid: text.optional(),
      data: jsonText(z.custom((task) => isRecord(task) && !("tasklists" in task))),
    }),
    ({ taskListGuid, data }) => [
      "--data",
      JSON.stringify({ ...JSON.parse(data), tasklists: taskListGuid && [{ tasklist_guid: taskListGuid }] }),
    ],
    answers.writtenTask,
  ),
  "task.update": command(
    "task tasks patch",
    z.strictObject({ taskGuid: text, data: jsonText(z.custom(isRecord)) }),
    ({ taskGuid, data }) => [...params({ task_guid: taskGuid }), "--data", data],
    answers.writtenTask,
  ),
  "task.delete": command(
    "task tasks delete",
    z.strictObject({ taskGuid: text, confirmed: z.literal(true) }),
    ({ taskGuid }) => [...params({ task_guid: taskGuid }), "--yes"],
    answers.deleted,
  ),

  "docs.search": command(
    "docs +search",
    z.strictObject({ query: text.max(MAX_SEARCH_LENGTH), pageSize: z.int().min(1).max(20).default(15), pageToken }),
    (args) => [
      ...["--query", args.query, "--page-size", String(args.pageSize)],
      ...option("--page-token", args.pageToken),
    ],
    answers.documentSearch,
  ),
  "docs.fetch": command(
    "docs +fetch",
    z.strictObject({ doc: z.string().refine((url) => feishuDocumentLink(url) !== null) }),
    ({ doc }) => ["--doc", doc, "--doc-format", "markdown"],
    answers.fetchedDocument,
  ),
  "docs.create": command(
    "docs +create",
    z.strictObject({
      contentFile: z.string().regex(/^[\w.-]+$/),
      docFormat: z.literal("xml"),
      parentPosition: z.literal("my_library"),
    }),
    (args) => [
      ...["--content", `@${args.contentFile}`, "--doc-format", args.docFormat],
      ...["--parent-position", args.parentPosition],
    ],
    answers.createdDocument,
  ),
};

type Table = typeof LARK_COMMAND_SCHEMAS;
export type LarkCommand = keyof Table;
/**
 * The type after parsing. For "docs.search" the three members are therefore present, as its schema
 * puts in a fallback for each.
 */
export type AnswerOf<Command extends LarkCommand> = z.output<Table[Command]["answer"]>;

/**
 * With the default parameter, `command` and `args` aren't tied to each other: the type admits the
 * arguments of one command beside the name of another. Only `serialize` then finds the mismatch.
 */
export interface LarkCommandSpec<Command extends LarkCommand = LarkCommand> {
  command: Command;
  /**
   * The type before parsing, so arguments with a default, such as the page size of a search, may
   * be left out.
   */
  args: z.input<Table[Command]["arguments"]>;
  /**
   * In milliseconds. How much is allowed depends on the command and its arguments: five minutes
   * pass for a login with a device code, but not for one with `noWait`.
   */
  timeoutMs: number;
}
