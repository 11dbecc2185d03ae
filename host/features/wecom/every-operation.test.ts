/*
 * Runs the catalogued operations through a connector against a simulated company, then checks
 * single rules of reading and writing in small scenarios. A test can give openConnector starting
 * data and a function that alters the client's answers, and can look at or change the company's
 * state. Tests often read first, because the connector remembers the ids it has read and prepares
 * approvals from them. They then write and check the outcome, the approval card or the company.
 * Where something must change between approval and sending, prepare and send take the place of
 * write.
 */
import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { wecomUserMessage } from "../../../shared/wecom/user-messages.ts";
import { wecomOperations } from "./catalog/catalog.ts";
import { openConnector } from "./connector/connector.fixture.ts";
import { type Json, recordsOf } from "./json.ts";

const period = { begin_time: "2030-01-02 09:00:00", end_time: "2030-01-02 10:00:00" };
const person = { userid: "woLiLei" };
const page = { docid: "a1_handbook", page_id: "p1" };
const worksheet = { docid: "e3_budget", sheet_id: "ws-1" };
const table = { docid: "s3_customers", sheet_title: "客户" };
const row = { values: [{ cell_value: { text: "一月" }, data_type: "text" }] };

/**
 * Keyed by operation name and run in this order. The first test compares the keys with the
 * catalogue, so an operation added there fails it until sample parameters stand here or among the
 * writes.
 */
const reads = {
  "identity.whoami": {},
  "contact.users.search": { keywords: ["李雷"] },
  "mail.search": { keywords: ["报价"], has_attachments: false, limit: 50 },
  "mail.get": { mail_ids: ["ml-1"] },
  "message.aibot.sessions.list": {},
  "disk.files.list": { limit: 100 },
  "disk.files.search": { keywords: ["合同"], file_types: ["folder"] },
  "disk.files.get": { file_id: "f-1" },
  "disk.files.download": { file_id: "f-1" },
  "media.download": { media_id: "media-1" },
  "calendar.schedules.list": period,
  "calendar.schedules.get": { schedule_ids: ["sc-1"] },
  "meeting.list": {},
  "meeting.get": { meeting_ids: [{ meeting_id: "mt-1" }] },
  "meeting.rooms.search": { ...period, building_name: "总部", min_capacity: 6 },
  "todo.list": { status_filter: ["proceed", "finished"], keywords: ["报销"] },
  "todo.get": { items: [{ todo_id: "td-1" }] },
  "doc.search": { keywords: "练习", limit: 100 },
  "doc.contents.get": { docid: "w3_travel" },
  "smartpage.pages.get": { url: "https://doc.weixin.qq.com/smartpage/a1_handbook" },
  "sheet.get": { docid: "e3_budget" },
  "sheet.ranges.get": { ...worksheet, range: "A1:B2" },
  "smartsheet.sheets.list": { docid: "s3_customers" },
  "smartsheet.fields.list": table,
  "smartsheet.views.list": table,
  "smartsheet.charts.list": table,
  "smartsheet.records.list": { ...table, fields: ["名称"], filter: { conjunction: "and" } },
  "smartsheet.records.query": { docid: "s3_customers", sql: ["select 1", "select 2"] },
};

/**
 * A function, since the path of the sample file is known only once a connector is open. The writes
 * run in the order of the keys on one company: meeting.cancel takes its meeting away, so it has to
 * follow meeting.update.
 */
const writes = (file_path: string) => ({
  "mail.send": {
    to: { emails: ["a@example.com"], userids: ["woLiLei"] },
    subject: "答复",
    content: "好的",
    content_type: "markdown",
    attachments: [{ file_path }],
    reply: { last_mail_id: "ml-1", reply_all: true },
  },
  "media.upload": { file_path, type: "file" },
  "message.aibot.send": { chat_id: "ch-1", msg_type: "markdown", markdown: { content: "**好**" } },
  "disk.files.upload": { file_path, folder_id: "fo-1" },
  "disk.files.rename": { file_id: "f-1", new_name: "报价.csv" },
  "disk.folders.create": { folder_name: "新" },
  "calendar.schedules.create": { subject: "评审", ...period, attendees: [person], meeting_room_id: "mr-1" },
  "calendar.schedules.update": { schedule_id: "sc-1", ...period, add_attendees: [person] },
  "calendar.schedules.cancel": { schedule_id: "sc-1" },
  "meeting.create": { subject: "评审", ...period, attendees: [person], timezone: { timezone_offset: 28_800 } },
  "meeting.update": { meeting_id: "mt-1", subject: "新评审", remove_attendees: [person] },
  "meeting.cancel": { meeting_id: "mt-1" },
  "todo.create": {
    items: [{ title: "新", follower_ids: ["woLiLei"], deadline: { type: "date", value: "2030-01-02" } }],
  },
  "todo.update": { items: [{ todo_id: "td-1", followers: [person], deadline: {} }] },
  "todo.finish": { items: [{ todo_id: "td-1", finished_all: true }] },
  "todo.delete": { items: [{ todo_id: "td-1" }] },
  "doc.import": { file_path, doc_type: "doc" },
  "doc.names.update": { docid: "w3_travel", new_name: "新制度" },
  "doc.contents.append": { docid: "w3_travel", content: "一" },
  "doc.contents.overwrite": { docid: "w3_travel", content: "二" },
  "doc.members.update": {
    docid: "w3_travel",
    add_member_list: { items: [{ ...person, user_type: "user", user_auth: "read" }] },
  },
  "doc.rules.update": { docid: "w3_travel", enable_member_join_admin_check: true },
  "smartpage.create": { name: "新" },
  "smartpage.import": { file_path, name: "新" },
  "smartpage.pages.append": { url: "https://doc.weixin.qq.com/smartpage/a1_handbook", page_id: "p1", content: "一" },
  "smartpage.pages.overwrite": { ...page, file_path },
  "smartpage.pages.update": { docid: "a1_handbook", create_page: { page_name: "新" } },
  "smartpage.blocks.update": { ...page, method: "insertAfter", block_id: "bl-1", mdx: "一" },
  "smartpage.images.upload": { docid: "a1_handbook", file_path },
  "smartpage.files.upload": { docid: "a1_handbook", file_path },
  "sheet.import": { file_path },
  "sheet.contents.update": { ...worksheet, grid_data: { start_row: 0, start_column: 0, rows: [row] } },
  "sheet.rows.append": { ...worksheet, row },
  "sheet.subsheets.delete": worksheet,
  "smartsheet.create": { name: "新" },
  "smartsheet.import": { file_path },
  "smartsheet.images.upload": { docid: "s3_customers", file_path },
  "smartsheet.files.upload": { docid: "s3_customers", file_path },
  "smartsheet.fields.add": {
    ...table,
    fields: [{ field_title: "金额", field_type: "number", property_number: { decimal_places: 2 } }],
  },
  "smartsheet.fields.update": {
    ...table,
    fields: [{ field_title: "金额", field_type: "number", new_field_title: "合计" }],
  },
  "smartsheet.fields.delete": { ...table, fields: [{ field_id: "fd-1" }] },
  "smartsheet.views.add": { ...table, views: [{ view_title: "本月" }] },
  "smartsheet.views.update": { ...table, views: [{ view_id: "vw-1", view_title: "全年" }] },
  "smartsheet.views.delete": { ...table, views: [{ view_id: "vw-1" }] },
  "smartsheet.charts.add": { ...table, charts: [{ title: "按月", type: "bar" }] },
  "smartsheet.charts.update": { ...table, charts: [{ id: "ct-1", title: "按年" }] },
  "smartsheet.charts.delete": { ...table, charts: [{ id: "ct-1" }] },
  "smartsheet.records.add": { ...table, records: [{ values: { 名称: "新" } }] },
  "smartsheet.records.update": { ...table, records: [{ record_id: "rc-1", values: { 名称: "旧" } }] },
  "smartsheet.records.delete": { ...table, records: [{ record_id: "rc-1" }] },
  "smartsheet.sheets.add": { docid: "s3_customers", sheet_title: "二" },
  "smartsheet.sheets.update": { docid: "s3_customers", sheet_id: "st-1", new_sheet_title: "三" },
  "smartsheet.sheets.delete": { docid: "s3_customers", sheet_id: "st-1" },
});

test("the client takes every operation as it is sent", async () => {
  const { file, read, write } = openConnector();
  // A login goes through the connection and not through a client command, so it isn't run here.
  // The entry only lets the list of names match the catalogue.
  const outcomes: Record<string, unknown> = { "auth.connect": "by the login's own commands" };
  const settings: string[] = [];
  // The reads go first: what they return is remembered, and the approvals of the writes below are
  // prepared from it.
  for (const [operation, parameters] of Object.entries(reads)) {
    const { outcome, errorCode } = await read(operation, parameters);
    outcomes[operation] = errorCode ?? outcome;
  }
  // Reads the page once more as blocks, which takes the branch that stores no source. Its outcome
  // isn't recorded, because the operation already has an entry.
  await read("smartpage.pages.get", { ...page, content_type: "block" });
  for (const [operation, parameters] of Object.entries(writes(file))) {
    // The second handler turns a rejected write into its message, so the loop goes on and one run
    // shows all operations that fail.
    outcomes[operation] = await write(operation, parameters).then(
      ({ errorCode, outcome, card }) => {
        // Picks the card's line of further settings. A card without one adds an empty text, which
        // yields an empty name below and so passes the check for Latin letters.
        settings.push(/^其他设置：(.+)$/m.exec(card)?.[1] ?? "");
        return errorCode ?? outcome;
      },
      ({ message }) => message,
    );
  }
  const { "auth.connect": _, ...others } = outcomes;
  // Comparing the filtered list with an empty one makes a failure print the operations concerned,
  // each with its code.
  expect(Object.entries(others).filter(([, outcome]) => outcome !== "succeeded")).toEqual([]);
  // Compares in both directions: an operation without a sample fails, and so does a sample whose
  // operation has left the catalogue.
  expect(Object.keys(outcomes).sort()).toEqual(wecomOperations.map(({ operation }) => operation).sort());
  // The cards name what they set in words, but for the many properties of a field.
  const names = settings.flatMap((text) => text.split("；")).map((setting) => setting.split("：")[0]!);
  // Settings are separated by "；" and each name ends at "：", so "a：1；b：2" gives a and b. A name
  // with lowercase Latin letters is a raw parameter name that has no wording; just this one is
  // accepted, and just once.
  expect(names.filter((name) => /[a-z]/.test(name))).toEqual(["字段·property_number·decimal_places"]);
});

// The folder exists although the write reports an error. That is why the code must say that the
// outcome is unknown: taken for a plain failure, the write would be repeated and could make a
// second folder.
test("a write whose connection breaks may have arrived", async () => {
  const { company, write } = openConnector({ faults: { "disk.folders.create": "cut" } });
  expect((await write("disk.folders.create", { folder_name: "新" })).errorCode).toBe("WECOM_REMOTE_OUTCOME_UNKNOWN");
  expect(company.read().files.map(({ file_name }) => file_name)).toContain("新");
});

// In both cases an answer does arrive, and only its task status differs. A failed task is a
// definite refusal, while one that is still processing may yet finish, so sendWrite must not
// report it as refused.
test.for([
  ["fail", "WECOM_REMOTE_REJECTED"],
  ["processing", "WECOM_REMOTE_OUTCOME_UNKNOWN"],
])("an import whose task says “%s” ends as %s", async ([task_status, errorCode]) => {
  const { file, write } = openConnector({}, (answer) => ({ ...answer, task_status }));
  expect((await write("sheet.import", { file_path: file })).errorCode).toBe(errorCode);
});

test("one date of a repeating meeting or schedule is never cancelled or moved with all others", async () => {
  // Only the schedules are replaced here. The meetings are the fixture's own, of which mt-2
  // repeats and mt-1 doesn't.
  const weekly = { schedule_id: "sc-9", subject: "周会", ...period, repeat_rule: { is_repeat: true } };
  const { company, read, write } = openConnector({ schedules: [weekly] });
  await read("meeting.list");
  await read("calendar.schedules.list", period);
  for (const [operation, parameters] of [
    ["meeting.cancel", { meeting_id: "mt-2" }],
    ["meeting.update", { meeting_id: "mt-2", subject: "新" }],
    ["calendar.schedules.cancel", { schedule_id: "sc-9" }],
    ["calendar.schedules.update", { schedule_id: "sc-9", ...period }],
  ] as const) {
    // The connector's execute returns failures as results, whereas its prepareApproval throws
    // them, so this refusal is awaited as a rejection.
    await expect(write(operation, parameters)).rejects.toThrow("WECOM_RECURRING_WRITE_UNSUPPORTED");
  }
  // The counterpart: a meeting that doesn't repeat can be cancelled in the same company. That mt-2
  // is still listed afterwards shows that the refused writes left it in place.
  expect((await write("meeting.cancel", { meeting_id: "mt-1" })).outcome).toBe("succeeded");
  expect(company.read().meetings.map(({ meeting_id }) => meeting_id)).toEqual(["mt-2"]);
});

// The forms in which a rule can come. A rule text or a list with an entry counts as repeating,
// even if the entry holds only zeros. An explicit is_repeat of false wins over an interval of 1,
// and a rule whose members are all empty is none.
test.for([
  [{ repeat_rule: "FREQ=DAILY" }, true],
  [{ repeat_rule_list: [{ repeat_type: 0, repeat_until: 0 }] }, true],
  [{ repeat_rule: { is_repeat: false, repeat_interval: 1 }, repeat_rule_list: [] }, false],
  [{ repeat_rule: { rrule: "", days: [] } }, false],
] as const)("a meeting with %j repeats: %s", async ([rule, repeats]) => {
  const { read, write } = openConnector({ meetings: [{ meeting_id: "mt-1", subject: "会", ...rule }] });
  await read("meeting.list");
  const cancelled = write("meeting.cancel", { meeting_id: "mt-1" });
  if (repeats) await expect(cancelled).rejects.toThrow("WECOM_RECURRING_WRITE_UNSUPPORTED");
  else expect((await cancelled).outcome).toBe("succeeded");
});

test("what an answer tells anew at each call is no change of the target, and a change beside it still is one", async () => {
  let isReversed = false;
  // Gives each answer a new trace id, a new time and the opposite order of items. The first call
  // flips the flag to true and reverses the list, the second keeps the order, and so on. Two raw
  // answers about the same to-dos would therefore never be equal.
  function marked({ items, ...answer }: Json) {
    const listed = recordsOf(items).map((item) => ({ ...item, trace: { id: randomUUID() }, served_at: Date.now() }));
    isReversed = !isReversed;
    return { ...answer, items: isReversed ? listed.reverse() : listed };
  }
  const { company, read, prepare, write, send } = openConnector({}, marked);
  await read("todo.list");
  const request = ["todo.finish", { items: [{ todo_id: "td-1" }, { todo_id: "td-2" }] }] as const;
  // Approval and sending each look at the target, and the noise between the two looks must not
  // count as a change.
  expect((await write(...request)).outcome).toBe("succeeded");

  for (const change of [{ deadline: { type: "date", value: "2031-01-01" } }, { title: "别的事" }]) {
    const evidence = await prepare(...request);
    // Read anew in each round, so the second round starts from the changed deadline. Its evidence
    // already includes that deadline, and the title alone makes the difference.
    const [first, ...others] = company.read().todos;
    company.change({ todos: [{ ...first!, ...change }, ...others] });
    // The mismatch is found before the command is sent, so the to-do isn't finished under an
    // approval that showed something else.
    expect((await send(...request, evidence)).errorCode).toBe("WECOM_APPROVAL_MISMATCH");
  }
});

test("an event is named with its time, and a room never after an event", async () => {
  // Both events share the subject and the room, so only the time on the card can tell them apart.
  // The room's id also occurs in these events, which are read after the rooms; their subject must
  // not replace the room's own name.
  const weekly = { subject: "会", meeting_room_id: "mr-1", end_time: period.end_time };
  const begins = ["2030-01-02 09:00:00", "2030-01-09 09:00:00"];
  const schedules = begins.map((begin_time, index) => ({ ...weekly, schedule_id: `sc-${index}`, begin_time }));
  const { read, write } = openConnector({ schedules });
  await read("meeting.rooms.search", period);
  await read("calendar.schedules.list", period);
  expect((await write("calendar.schedules.cancel", { schedule_id: "sc-1" })).card).toContain(
    "目标：会（2030-01-09 09:00）\n",
  );
  const { card } = await write("meeting.create", { subject: "新", ...period, meeting_room_id: "mr-1" });
  expect(card).toContain("会议室：练习会议室\n");
});

// The contact search supplies the address that tells the two apart. The later schedule lists the
// same person with a name only, and this poorer entry must not displace the richer one.
test("of two colleagues with one name, the card tells which", async () => {
  const attendees = [{ userid: "woLiLeiSales", name: "李雷" }];
  const { read, write } = openConnector({ schedules: [{ schedule_id: "sc-1", subject: "会", ...period, attendees }] });
  await read("contact.users.search", { keywords: ["李雷"] });
  // It names its people without more ado.
  await read("calendar.schedules.list", period);
  const { card } = await write("mail.send", { to: { userids: ["woLiLeiSales"] }, subject: "s", content: "c" });
  expect(card).toContain("收件人：李雷（lilei.sales@example.com）\n");
  // A name is no id. Passing it as one is refused, even though people of that name have been read.
  await expect(write("mail.send", { to: { userids: ["李雷"] }, subject: "s", content: "c" })).rejects.toThrow(
    "WECOM_TARGET_NOT_VERIFIED",
  );
});

test("a reply to all names on its card everybody who gets it", async () => {
  // 90,000 characters of mail text, full of an address that belongs to nobody in the conversation.
  // The card must take its people from the sender and the receivers, not from the text.
  const content = "nobody@example.com".repeat(5000);
  // The receivers come with an address alone, with name and address, or with a name alone. The
  // second address is also the tail of the third, so a search by substring would wrongly take it
  // for listed already.
  const receivers = [
    { email: "boss@example.com" },
    { email: "lei@example.com" },
    { userid: "woLiLei", name: "李雷", email: "lilei@example.com" },
    { userid: "woHan", name: "韩梅梅" },
  ];
  const { company, read, write } = openConnector({
    mails: [{ mail_id: "ml-1", subject: "报价", content, sender: "供应商 <supplier@example.com>", receivers }],
  });
  await read("mail.search", { keywords: ["报价"] });
  const reply = { last_mail_id: "ml-1", reply_all: true };
  const { card } = await write("mail.send", { subject: "s", content: "c", reply });
  const others = "李雷（lilei@example.com）；韩梅梅；supplier@example.com；boss@example.com；lei@example.com";
  // The mail's subject comes first, then the people. The line break at the end makes sure that
  // nobody follows the expected names.
  expect(card).toContain(`涉及对象：报价；${others}\n`);
  // The mail's id is still remembered, but the mail itself is gone. Who would get the reply can no
  // longer be told, so the write is refused instead of showing an incomplete card.
  company.change({ mails: [] });
  await expect(write("mail.send", { subject: "s", content: "c", reply })).rejects.toThrow("WECOM_TARGET_NOT_VERIFIED");
});

test("a to-do that others share is told as finished for the user alone", async () => {
  const { read, write } = openConnector({
    todos: [{ todo_id: "td-1", title: "报销", status: "proceed", followers: [person] }],
  });
  await read("todo.list");
  // Finishing without finished_all makes the answer ask about the others, which sendWrite turns
  // into the warning. With finished_all there is nothing left to ask.
  const finish = (more = {}) => write("todo.finish", { items: [{ todo_id: "td-1", ...more }] });
  expect((await finish()).warnings).toEqual([expect.stringContaining("only the user's own part")]);
  expect((await finish({ finished_all: true })).warnings).toBeUndefined();
});

test("of several to-dos that WeCom takes only in part, the others alone are to be repeated", async () => {
  // Keeps the first item of the answer and puts a refusal in second place. One refused of two is
  // fewer than all, so sendWrite reports "partial" and not "failed".
  const refuseSecond = ({ items, ...answer }: Json) => ({
    ...answer,
    items: [recordsOf(items)[0], { success: false }],
  });
  const { write } = openConnector({}, refuseSecond);
  const { outcome, errorCode = "" } = await write("todo.create", { items: [{ title: "一" }, { title: "二" }] });
  expect([outcome, wecomUserMessage(errorCode)]).toEqual(["partial", expect.stringContaining("部分项目已完成")]);
});

test("long texts, which come as files, are read whole, and a missing mail is no answer", async () => {
  // 20,000 characters of three bytes each, so 60,000 bytes in UTF-8. The comparison with the whole
  // text below would notice a cut at either end.
  const content = "长".repeat(20_000);
  const { read, write } = openConnector({
    documents: [{ docid: "w3_long", doc_name: "长文", content }],
    mails: [{ mail_id: "ml-1", subject: "长信", content }],
  });
  await read("doc.search", { keywords: ["长"] });
  expect(await read("doc.contents.get", { docid: "w3_long" })).toMatchObject({ data: { fileContent: content } });
  // Appending needs the target looked at again, so a document whose text comes as a file must pass
  // that check too.
  expect((await write("doc.contents.append", { docid: "w3_long", content: "完" })).outcome).toBe("succeeded");
  const [found, missing] = [
    await read("mail.get", { mail_ids: ["ml-1", "ml-2"] }),
    await read("mail.get", { mail_id: "ml-2" }),
  ];
  // One readable mail is enough for the read to succeed, and the missing one keeps its own code
  // beside it.
  expect(found.data).toMatchObject({ mail_list: [{ fileContent: content }, { errcode: 640002 }] });
  // Here the only mail asked for is missing, so refuseMissingMails throws. The outcome is "failed"
  // and not "not_sent", because the command had already run.
  expect(missing).toMatchObject({
    outcome: "failed",
    errorCode: "WECOM_REMOTE_REJECTED",
    data: { remoteCode: 640002 },
  });
});
