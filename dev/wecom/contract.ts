// What the real client takes, command by command. The practice client refuses everything else.

/**
 * The form of a value: a kind of `kinds`, "≤N" for a whole number up to N, words with "|" between them for one of these, a
 * list of one form with the most items that it may have, or the members of an object, where "?" marks an optional one.
 */
type Form = string | readonly [Form, number?] | { readonly [member: string]: Form };
/**
 * Values stay unknown until `complain` has walked them against a form. The conditions also ask
 * whether a member is present at all, so leaving one out differs from giving it an empty value.
 */
type Asked = Readonly<Record<string, unknown>>;

/**
 * `fitsKind` looks a form's whole string up here first, and reads it as a choice of words only
 * when no key matches. A new kind therefore takes over any single-word choice spelled the same,
 * such as "list" or "default".
 */
const kinds: Record<string, (value: unknown) => boolean> = {
  // An empty string counts as no text, so an optional text must be left out instead of being sent
  // as "".
  text: (value) => typeof value === "string" && value !== "",
  number: Number.isFinite,
  // Only real booleans fit; the strings "true" and "false" are refused.
  flag: (value) => typeof value === "boolean",
  // Checks the shape alone, seconds included: "2025-03-01 09:00:00" fits, while "2025-03-01" and
  // "2025-03-01T09:00:00" don't. The anchors keep out longer strings that merely contain a time.
  time: (value) => /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/.test(`${value}`),
  // At least one character must follow the prefix, so "wo" alone is refused, as is a person's
  // display name.
  userid: (value) => /^wo[\w-]+$/.test(`${value}`),
  // `typeof` says "object" for null and for arrays too, so both are ruled out by hand. `complain`
  // relies on this before it looks inside a value whose form lists members.
  object: (value) => typeof value === "object" && value !== null && !Array.isArray(value),
  array: Array.isArray,
};

/**
 * A first page is asked for by leaving the cursor out, since an empty one isn't text. The limit
 * runs from 1 to 100.
 */
const paging = { "limit?": "≤100", "cursor?": "text" };
const person = { userid: "userid" };
/**
 * The annotation makes this a pair of form and maximum. Without it TypeScript would infer a plain
 * array of mixed items, which `Form` doesn't accept.
 */
const people: Form = [person, 300];
/**
 * For commands that can't do without a period: both times are required by the form itself.
 */
const period = { begin_time: "time", end_time: "time" };
/**
 * Each time is optional here, as a form can't say that two members go together. `hasPeriodOrNone`
 * adds that rule for the commands listed under `conditions`; `mail.search` isn't among them and
 * takes a single bound.
 */
const periodOrNone = { "begin_time?": "time", "end_time?": "time" };
const timezone = { "timezone_id?": "text", "timezone_offset?": "number" };
/**
 * Everything is optional, so the same members can be spread into a new event and into a changed
 * one.
 */
const event = {
  "location?": "text",
  "meeting_room_id?": "text",
  "is_all_day?": "flag",
  "timezone?": timezone,
};
const newEvent = { subject: "text", ...period, ...event, "attendees?": people };
/**
 * People are changed by difference, through the two lists. A whole `attendees` list, which
 * `newEvent` takes, is an unknown parameter here.
 */
const changedEvent = {
  "subject?": "text",
  ...periodOrNone,
  ...event,
  "add_attendees?": people,
  "remove_attendees?": people,
};
const todos: Form = [{ todo_id: "text" }, 20];
const deadline = { "type?": "date|datetime", "value?": "text" };
/**
 * `as const` keeps each list a one-item tuple, which `Form` requires; without it they would widen
 * to `string[]` and the contract wouldn't compile.
 */
const recipients = { "emails?": ["text"], "userids?": ["userid"] } as const;
const attachment = { "media_id?": "text", "file_path?": "text" };
const imported = { file_path: "text", file_name: "text" };
const upload = { docid: "text", ...attachment };
const page = { docid: "text", page_id: "text" };
const pageContent = { ...page, "content?": "text", "file_path?": "text" };
const worksheet = { docid: "text", sheet_id: "text" };
const row = { "values?": "array" };
/**
 * Commands that spread this name their sheet by title, where `worksheet` goes by id. Giving
 * `smartsheet.fields.list` a `sheet_id` yields "unknown parameter parameters.sheet_id".
 */
const table = { docid: "text", sheet_title: "text" };
/**
 * With no required member, one form serves both adding and updating; the update adds the `id`.
 * What the object and array members contain isn't looked at.
 */
const chart = {
  "title?": "text",
  "type?": "text",
  "datasource?": "text",
  "category?": "object",
  "series?": "array",
  "filter?": "object",
  "layout?": "object",
};
const view = { view_title: "text", "view_type?": "text", "property?": "object" };
/**
 * The presence of `field_type` in a form is what makes `complain` admit extra `property_…` members
 * beside it, so renaming it here would shut out those settings.
 */
const field = { field_title: "text", field_type: "text" };

/**
 * Keys are the words of the command line joined by dots. Members are checked strictly: whatever a
 * form doesn't list is refused, so a new parameter must be entered here before a caller can use
 * it.
 */
export const contract: Record<string, { readonly [member: string]: Form }> = {
  "identity.whoami": {},
  "contact.users.search": { keywords: ["text", 10], "search_mode?": "list" },

  "mail.search": {
    "keywords?": ["text"],
    "sender?": "text",
    "receiver?": "text",
    ...periodOrNone,
    "only_unread?": "flag",
    "folder_names?": ["text"],
    "tag_names?": ["text"],
    "has_attachments?": "flag",
    "has_star?": "flag",
    "only_reminder?": "flag",
    "limit?": "≤100",
  },
  "mail.get": { mail_ids: ["text", 100] },
  "mail.send": {
    "to?": recipients,
    "cc?": recipients,
    "bcc?": recipients,
    subject: "text",
    "content?": "text",
    "file_path?": "text",
    "content_type?": "markdown|html",
    "attachments?": [attachment],
    "inline_images?": [{ ...attachment, content_id: "text" }],
    "reply?": { last_mail_id: "text", "reply_all?": "flag" },
    "forward?": { last_mail_id: "text" },
  },

  "message.aibot.sessions.list": {},
  "message.aibot.send": {
    chat_id: "text",
    msg_type: "markdown|image|file|voice|video",
    "markdown?": { content: "text" },
    "image?": { media_id: "text" },
    "file?": { media_id: "text" },
    "voice?": { media_id: "text" },
    "video?": { media_id: "text", "title?": "text", "description?": "text" },
  },

  "disk.files.list": paging,
  "disk.files.search": {
    "keywords?": ["text"],
    "creator_userids?": ["userid"],
    "search_type?": "text",
    "file_types?": ["text"],
    "space_keywords?": ["text"],
    ...paging,
  },
  "disk.files.get": { file_id: "text" },
  "disk.files.download": { file_id: "text" },
  "disk.files.upload": { file_path: "text", "file_name?": "text", "folder_id?": "text" },
  "disk.files.rename": { file_id: "text", new_name: "text" },
  "disk.folders.create": { folder_name: "text", "folder_id?": "text" },
  "media.download": { media_id: "text" },
  "media.upload": { file_path: "text", "type?": "image|voice|video|file" },

  "calendar.schedules.list": period,
  "calendar.schedules.get": { schedule_ids: ["text"] },
  "calendar.schedules.create": newEvent,
  "calendar.schedules.update": {
    schedule_id: "text",
    ...changedEvent,
    "repeat_mod?": { repeat_edit_type: "text", repeat_event_time: "time" },
  },
  "calendar.schedules.cancel": { schedule_id: "text" },
  "meeting.list": { ...periodOrNone, ...paging },
  "meeting.get": { meeting_ids: [{ meeting_id: "text", "sub_meeting_id?": "text" }, 10] },
  "meeting.create": newEvent,
  "meeting.update": {
    meeting_id: "text",
    ...changedEvent,
    "sub_meeting_id?": "text",
    "repeat_edit_type?": "text",
  },
  "meeting.cancel": { meeting_id: "text", "sub_meeting_id?": "text" },
  "meeting.rooms.search": {
    ...period,
    "building_name?": "text",
    "building_city?": "text",
    "floor_name?": "text",
    "room_keyword?": "text",
    "min_capacity?": "number",
  },

  "todo.list": {
    "limit?": "≤20",
    "cursor?": "text",
    "status_filter?": ["text"],
    "keywords?": ["text"],
  },
  "todo.get": { items: todos },
  "todo.create": {
    items: [{ title: "text", "description?": "text", "follower_ids?": ["userid"], "deadline?": deadline }, 20],
  },
  "todo.update": {
    items: [
      { todo_id: "text", "title?": "text", "description?": "text", "followers?": people, "deadline?": deadline },
      20,
    ],
  },
  "todo.finish": { items: [{ todo_id: "text", "finished_all?": "flag" }, 20] },
  "todo.delete": { items: todos },

  "doc.search": {
    keywords: ["text"],
    "search_scope?": "title|content|title_content",
    "sort_by?": "best_match|create_time|modify_time",
    "doc_types?": ["doc|sheet|smartsheet|smartpage"],
    "creator_userids?": ["userid"],
    "visitor_userids?": ["userid"],
    "created_after?": "time",
    "created_before?": "time",
    "opened_after?": "time",
    "opened_before?": "time",
    ...paging,
  },
  "doc.contents.get": { docid: "text", content_type: "markdown" },
  "doc.import": { ...imported, "doc_type?": "doc" },
  "doc.names.update": { docid: "text", new_name: "text" },
  "doc.contents.append": { docid: "text", content: "text" },
  "doc.contents.overwrite": { docid: "text", content: "text" },
  "doc.members.update": {
    docid: "text",
    add_member_list: { items: [{ userid: "userid", user_type: "user", user_auth: "manager|edit|read" }, 20] },
  },
  "doc.rules.update": {
    docid: "text",
    "enable_member_join_admin_check?": "flag",
    "corp_internal_join_auth?": "text",
    "corp_external_join_auth?": "text",
  },

  "smartpage.pages.get": { docid: "text", "page_id?": "text", "content_type?": "markdown|block" },
  "smartpage.create": { name: "text" },
  "smartpage.import": { file_path: "text", "name?": "text" },
  "smartpage.pages.append": pageContent,
  "smartpage.pages.overwrite": pageContent,
  "smartpage.pages.update": {
    docid: "text",
    "create_page?": { page_name: "text", "parent_page_id?": "text" },
    "rename_page?": { page_id: "text", new_name: "text" },
    "move_page?": { page_id: "text", "new_parent_page_id?": "text" },
  },
  "smartpage.blocks.update": {
    ...page,
    method: "insertBefore|insertAfter|replace",
    block_id: "text",
    mdx: "text",
  },
  "smartpage.images.upload": upload,
  "smartpage.files.upload": upload,

  "sheet.get": { docid: "text" },
  "sheet.ranges.get": { ...worksheet, range: "text", "mode?": "default" },
  // Without its type, a sheet's file becomes a document.
  "sheet.import": { ...imported, doc_type: "sheet" },
  "sheet.contents.update": {
    ...worksheet,
    grid_data: { start_row: "number", start_column: "number", rows: [row] },
  },
  "sheet.rows.append": { ...worksheet, row },
  "sheet.subsheets.delete": worksheet,

  "smartsheet.images.upload": upload,
  "smartsheet.files.upload": upload,
  "smartsheet.create": { name: "text" },
  "smartsheet.import": { file_path: "text", "file_name?": "text" },
  "smartsheet.sheets.list": { docid: "text" },
  "smartsheet.sheets.add": table,
  "smartsheet.sheets.update": { docid: "text", "sheet_id?": "text", "sheet_title?": "text", new_sheet_title: "text" },
  "smartsheet.sheets.delete": worksheet,
  "smartsheet.fields.list": table,
  "smartsheet.fields.add": { ...table, fields: [field] },
  "smartsheet.fields.update": { ...table, fields: [{ ...field, "new_field_title?": "text" }] },
  "smartsheet.fields.delete": { ...table, fields: [{ field_id: "text" }] },
  "smartsheet.views.list": table,
  "smartsheet.views.add": { ...table, views: [view] },
  "smartsheet.views.update": { ...table, views: [{ view_id: "text", ...view }] },
  "smartsheet.views.delete": { ...table, views: [{ view_id: "text" }] },
  "smartsheet.charts.list": table,
  "smartsheet.charts.add": { ...table, charts: [chart] },
  "smartsheet.charts.update": { ...table, charts: [{ id: "text", ...chart }] },
  "smartsheet.charts.delete": { ...table, charts: [{ id: "text" }] },
  "smartsheet.records.list": {
    ...table,
    "field_titles?": ["text"],
    "filter_spec?": "object",
    ...paging,
  },
  "smartsheet.records.query": { docid: "text", sql: ["text", 20] },
  "smartsheet.records.add": { ...table, records: [{ values: "object" }] },
  "smartsheet.records.update": { ...table, records: [{ record_id: "text", values: "object" }] },
  "smartsheet.records.delete": { ...table, records: [{ record_id: "text" }] },
};

/**
 * Tells whether a search has a criterion besides the `others`, which only shape the result. An
 * empty list is no criterion: `doc.search` with `keywords: []` and `limit: 10` passes its form but
 * fails here. A flag set to false does count.
 */
const hasAny = (asked: Asked, ...others: string[]) =>
  Object.entries(asked).some(
    ([name, value]) => !others.includes(name) && !(Array.isArray(value) && value.length === 0),
  );
/**
 * `in` binds tighter than `===`, so this compares two booleans and holds when both times are given
 * or neither is. Their order isn't compared.
 */
const hasPeriodOrNone = (asked: Asked) => "begin_time" in asked === "end_time" in asked;

/** What holds between the members. */
const conditions: Record<string, (asked: Asked) => boolean> = {
  "mail.search": (asked) => hasAny(asked, "limit"),
  "mail.send": (asked) => "content" in asked !== "file_path" in asked && !("reply" in asked && "forward" in asked),
  "disk.files.search": (asked) => hasAny(asked, "limit", "cursor", "space_keywords"),
  "doc.search": (asked) => hasAny(asked, "limit", "cursor", "search_scope", "sort_by"),
  "message.aibot.send": ({ chat_id: _, msg_type, ...content }) => Object.keys(content).join() === msg_type,
  "calendar.schedules.update": hasPeriodOrNone,
  "meeting.update": hasPeriodOrNone,
  "meeting.list": hasPeriodOrNone,
  "smartsheet.sheets.update": (asked) => "sheet_id" in asked || "sheet_title" in asked,
};

/** Returns null for parameters that the command takes. */
export function complaintAbout(command: string, asked: Asked): string | null {
  // The command must have an entry in `contract`; without one, `Object.entries` in `complain`
  // would throw on the undefined form.
  const complaint = complain(contract[command]!, asked, "parameters");
  // Conditions run only once the form fits, so they may count on the types of the members. A
  // command without a condition gives undefined, not false, and passes.
  return complaint ?? (conditions[command]?.(asked) === false ? `parameters of ${command} don't fit together` : null);
}

/**
 * A guard of its own, because `Array.isArray` doesn't narrow a readonly tuple out of the union
 * reliably.
 */
const isList = (form: Form): form is readonly [Form, number?] => Array.isArray(form);

function complain(form: Form, value: unknown, path: string): string | null {
  const wrong = `${path} is invalid: ${JSON.stringify(value)}`;
  if (typeof form === "string") return fitsKind(form, value) ? null : wrong;
  if (isList(form)) {
    // A list whose form sets no maximum may hold 1000 items.
    const [item, most = 1000] = form;
    if (!Array.isArray(value) || value.length > most) return wrong;
    // `find(Boolean)` skips the nulls of items that fit. An empty list finds nothing and so fits;
    // where a search needs more, `hasAny` catches it.
    return value.map((one, index) => complain(item, one, `${path}[${index}]`)).find(Boolean) ?? null;
  }
  // Must come before the code below, where null would make `Object.entries` and `in` throw.
  if (!kinds.object!(value)) return wrong;
  const given = value as Asked;
  // The "?" is dropped so that given names can be looked up: "limit?" is found as "limit". The
  // form keeps its marks for the search for missing members.
  const members = new Map(Object.entries(form).map(([name, member]) => [name.replace("?", ""), member]));
  // Given members are checked before missing ones, so a misspelled required name is reported as
  // unknown, not as the absence of the right one.
  for (const [name, member] of Object.entries(given)) {
    // The settings of a field's type, such as "property_number".
    const expected = members.get(name) ?? (members.has("field_type") && /^property_\w+$/.test(name) ? "object" : null);
    const complaint = expected ? complain(expected, member, `${path}.${name}`) : `unknown parameter ${path}.${name}`;
    if (complaint) return complaint;
  }
  // Only presence matters here, as the values have passed their forms above. Required members are
  // reported one at a time, in the order of the form.
  const missing = Object.keys(form).find((name) => !name.endsWith("?") && !(name in given));
  return missing ? `missing parameter ${path}.${missing}` : null;
}

function fitsKind(kind: string, value: unknown): boolean {
  // For "≤20", 1 and 20 fit, while 0, 21, 2.5 and the string "20" don't, since `Number.isInteger`
  // converts nothing.
  if (kind.startsWith("≤"))
    return Number.isInteger(value) && Number(value) > 0 && Number(value) <= Number(kind.slice(1));
  // `??` passes on only when there is no such kind. With `||`, a refused value would be tried as a
  // word, and the string "flag" would pass for a flag.
  return kinds[kind]?.(value) ?? kind.split("|").includes(`${value}`);
}
