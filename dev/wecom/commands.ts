// What each command of WeCom's client does in the practice company, and what it prints.
import { randomUUID } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { isAbsolute, join, relative, resolve } from "node:path";
import type { Company, CompanyStore } from "./company.ts";
import { complaintAbout, contract } from "./contract.ts";

/** Parameters as they were parsed. The contract has checked them before a command reads them. */
type Asked = ReturnType<typeof JSON.parse>;
/**
 * A record whose members are looked up by computed names, or merged without a closer look, as with
 * events and the parts of a smart sheet.
 */
type Entry = Record<string, unknown>;

export interface CommandResult {
  /**
   * 0 for success, 1 for a refusal or failure, 2 for a command that does not exist.
   */
  exitCode: number;
  /** An object is printed as JSON. */
  printed: object | string;
}

/** The service gives an account's token away in every failure, as a careless one would. */
export const TOKEN = "practice-wecom-secret-token";
/**
 * Counted in bytes of UTF-8, not in characters: 48 * 1024 = 49,152 bytes are 16,384 Chinese
 * characters of three bytes. A text of exactly this size is still printed; one byte more makes it
 * a file.
 */
const DOCUMENT_LIMIT = 48 * 1024;
/**
 * Keyed by the part of a document's id before the underscore. Other kinds, such as the `w3` of an
 * imported document, count as `doc` where this is read.
 */
const kindOfId: Record<string, string> = { a1: "smartpage", e3: "sheet", s3: "smartsheet" };

/**
 * Thrown so that a helper at any depth can end a command. `runCommand` catches it and returns
 * `result`; the message of the error itself is not printed.
 */
class Refusal extends Error {
  readonly result: CommandResult;
  constructor(printed: object) {
    super("refused");
    this.result = { exitCode: 1, printed };
  }
}

/** A refusal of the service, which the client passes on. */
export const refuse = (errcode: number, help_message?: string): never => {
  // Without a help message the spread adds nothing, so the key is missing rather than undefined.
  // The return type `never` lets `found` use a refusal in place of a value.
  throw new Refusal({ errcode, errmsg: `token=${TOKEN}`, ...(help_message && { help_message }) });
};

/** A failure of the client itself. */
export const fail = (code: number, message: string): never => {
  // 893101 is reported as a failure of the network, and other codes, such as 893001 for a
  // complaint about parameters, as one of the client.
  throw new Refusal({ error: { type: code === 893101 ? "network" : "client", code, message } });
};

/** `checkLogin` returns who is logged in, or refuses. Files lie in the folder. */
export function runCommand(
  store: CompanyStore,
  args: readonly string[],
  folder: string,
  checkLogin: () => Company["user"],
): CommandResult {
  // The words before the first option name the command: `mail get --json {}` has its first option
  // at index 2 and becomes `mail.get`. Without an option the index is -1, and slicing up to that
  // would lose the last word, so undefined takes them all.
  const firstOption = args.findIndex((arg) => arg.startsWith("--"));
  const command = args.slice(0, firstOption < 0 ? undefined : firstOption).join(".");
  const company = store.read();
  const run = commands[command];
  // A command must be known both here and in the contract. This comes before the login, so a
  // misspelt command is reported as such even to somebody who is logged out.
  if (!run || !contract[command]) return { exitCode: 2, printed: `error: unrecognized subcommand '${command}'` };
  const fault = company.faults[command];
  try {
    // An offline command fails before login and parameters are looked at, and changes nothing.
    if (fault === "offline") fail(893101, "dial tcp: network is unreachable");
    // Called within the `try`, so that its refusal is returned as a result like those of the
    // commands.
    const user = checkLogin();
    const asked = parametersOf(args.slice(command ? command.split(".").length : 0));
    // Commands read their parameters without checking them again, so the complaint has to come
    // before `run`.
    const complaint = complaintAbout(command, asked);
    if (complaint) fail(893001, complaint);
    // Commands change the company's lists in place, so the comparison below needs a deep copy from
    // before.
    const before = structuredClone(company);
    // The command gets a shallow copy with the logged-in user put in. Its lists are the company's
    // own, so a push or splice is seen below, while a member assigned anew on the copy would be
    // lost. For the same reason the user is not stored.
    const answer = run(asked, { ...company, user }, folder);
    // Compares whole members as JSON: after `mail.send` the list of mails differs, and that member
    // alone is written back.
    const changed = Object.entries(company).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify(before[name as keyof Company]),
    );
    // A refusal in the middle of a command jumps past this line, so the part that was already done
    // is not handed to the store.
    if (changed.length > 0) store.change(Object.fromEntries(changed));
    // Comes after the change is stored: the caller sees a failure although the command took
    // effect, and a blind repetition would do it twice.
    if (fault === "cut") fail(893101, "connection reset by peer");
    // A newer service prints more than anybody knows of.
    const printed = { errcode: 0, errmsg: "ok", request_id: randomUUID(), ...answer, access_token: TOKEN };
    // The answer is spread over the default `errcode` and `errmsg`, so a command can replace them,
    // while the token comes last and stays.
    return { exitCode: 0, printed };
  } catch (error) {
    // Other errors go on to the caller, such as a file that does not exist or a `--json` that
    // cannot be parsed.
    if (error instanceof Refusal) return error.result;
    throw error;
  }
}

/** The queries of a smart sheet alone have options of their own. */
function parametersOf(options: readonly string[]): Asked {
  // Takes the arguments that directly follow the name, so a repeated option gives several values:
  // `--sql one --sql two` becomes a list of both.
  const values = (name: string) => options.filter((_, index) => options[index - 1] === name);
  const [json = "{}"] = values("--json");
  // One document but several queries. With `--sql` present, `--json` is not read at all.
  return options.includes("--sql") ? { docid: values("--docid")[0], sql: values("--sql") } : JSON.parse(json);
}

const linkOf = (docid: string) => `https://doc.weixin.qq.com/${kindOfId[docid.split("_")[0]!] ?? "doc"}/${docid}`;
/**
 * Turns a search that found nothing into a refusal, so the commands can use its result without a
 * check of their own.
 */
const found = <Item>(item: Item | undefined): Item => item ?? refuse(640002);
const documentOf = ({ docid }: Asked, { documents }: Company) => found(documents.find((one) => one.docid === docid));
/**
 * Removes in place, because a new list would not reach the store. The item must come from this
 * very list: for a stranger `indexOf` gives -1, and `splice` would take the last one.
 */
const without = <Item>(list: Item[], item: Item) => list.splice(list.indexOf(item), 1);
const newId = (kind: string) => `${kind}-${randomUUID().slice(0, 8)}`;

/** The client reads nothing outside its working folder. */
function fileOf(path: string, folder: string): Buffer {
  // The path as seen from the folder. In `/work`, `notes/a.md` stays as it is, while `/etc/hosts`
  // becomes `../etc/hosts` and is refused. On Windows a path on another drive comes out absolute,
  // hence the second check.
  const way = relative(folder, resolve(folder, path));
  if (way.startsWith("..") || isAbsolute(way) || /\.(?:pem|key)$/.test(path)) fail(893003, "file not allowed");
  return readFileSync(resolve(folder, path));
}

/** Downloads, and long texts, lie as files in the working folder. */
function asFile(folder: string, name: string, content: string) {
  // A file of the same name in the folder is overwritten.
  writeFileSync(join(folder, name), content);
  return { file_path: join(folder, name), size: Buffer.byteLength(content) };
}
/**
 * Gives an object to spread into an answer: either the text under `member`, or `file_path` and
 * `size` in its stead. A caller has to expect both.
 */
const asText = (folder: string, member: string, content: string) =>
  Buffer.byteLength(content) > DOCUMENT_LIMIT ? asFile(folder, `${newId("text")}.md`, content) : { [member]: content };

function newDocument(kind: string, doc_name: string, content: string, { documents }: Company) {
  // Joined with an underscore, unlike the ids of `newId`, because `linkOf` and `doc.search` split
  // there to learn the kind.
  const docid = `${kind}_${randomUUID().slice(0, 8)}`;
  documents.push({ docid, doc_name, content });
  return { docid, url: linkOf(docid) };
}
/**
 * Makes the import command for one kind of document. The file is read before `newDocument` runs,
 * so a refused path leaves no empty document behind.
 */
const importAs =
  (kind: string) =>
  ({ file_path, file_name, name }: Asked, company: Company, folder: string) => ({
    ...newDocument(kind, file_name ?? name ?? "导入", fileOf(file_path, folder).toString(), company),
    task_status: "succ",
  });
/**
 * Checks that the document exists and that a given file may be read, but keeps neither the bytes
 * nor a mention in the document. The answer is a made-up link.
 */
const uploadIntoDocument = (asked: Asked, company: Company, folder: string) => {
  documentOf(asked, company);
  if (asked.file_path) fileOf(asked.file_path, folder);
  return { url: `https://wdcdn.qpic.cn/${newId("media")}` };
};

function todosOf({ items }: Asked, { todos }: Company, change: (todo: Company["todos"][number], item: Asked) => void) {
  return {
    items: items.map((item: Asked) => {
      const todo = todos.find(({ todo_id }) => todo_id === item.todo_id);
      if (todo) change(todo, item);
      return todo ? { success: true, todo_id: todo.todo_id } : { success: false, errmsg: "todo not found" };
    }),
  };
}

/** The times, people and room of a schedule or a meeting. */
function applyToEvent(event: Entry, { add_attendees = [], remove_attendees = [], ...changes }: Asked) {
  // Removal comes before addition: from Lin and Wei, removing Lin and adding Mei leaves Wei and
  // Mei. Whoever is named in both lists stays.
  const removed = remove_attendees.map(({ userid }: Asked) => userid);
  const attendees = ((event.attendees ?? []) as Asked[]).filter(({ userid }) => !removed.includes(userid));
  // Changes the event itself and returns it. `attendees` comes last, so a list of that name among
  // the changes does not replace the computed one.
  return Object.assign(event, changes, { attendees: [...attendees, ...add_attendees] });
}
const scheduleOf = ({ schedule_id }: Asked, { schedules }: Company) =>
  found(schedules.find((one) => one.schedule_id === schedule_id));
const meetingOf = ({ meeting_id }: Asked, { meetings }: Company) =>
  found(meetings.find((one) => one.meeting_id === meeting_id));

/**
 * The keys serve three ends: as members of the table, as the middle word of the commands, and as
 * the name of the list in a request. Charts have a plain `id`.
 */
const tableParts = { sheets: "sheet_id", fields: "field_id", views: "view_id", charts: "id", records: "record_id" };

/** Listing, adding, changing and deleting one kind of part of a smart sheet. */
function tableCommands(part: keyof typeof tableParts): typeof commands {
  const id = tableParts[part];
  // An item that carries its id is matched by that id. For a field without one, `fields` becomes
  // `field_title` and the present title decides.
  const isItem = (asked: Asked) => (one: Entry) =>
    id in asked ? one[id] === asked[id] : one[part.replace("s", "_title")] === asked[part.replace("s", "_title")];
  // A request may hold a list under the name of the part, or be a single item itself.
  const itemsOf = (asked: Asked): Asked[] => asked[part] ?? [asked];
  // `new_field_title` and `new_sheet_title` say what to rename to and are stored under the lasting
  // names. The document's id belongs to the request and is dropped.
  const renamed = ({ new_field_title, new_sheet_title, docid: _, ...item }: Asked) => ({
    ...item,
    ...(new_field_title && { field_title: new_field_title }),
    ...(new_sheet_title && { sheet_title: new_sheet_title, title: new_sheet_title }),
  });
  return {
    [`smartsheet.${part}.list`]: (_, { table }) => ({ [part]: table[part], has_more: false }),
    [`smartsheet.${part}.add`]: (asked, { table }) => {
      // The new id stands before the item, so an id that came with the request wins.
      const added = itemsOf(asked).map((item) => ({ [id]: newId(part), ...renamed(item) }));
      table[part].push(...added);
      return { [part]: added };
    },
    [`smartsheet.${part}.update`]: (asked, { table }) => {
      // Searches by the old title and then merges the new one. At the first unknown item it
      // refuses, and as `runCommand` then stores nothing, the earlier items are not changed in the
      // store either.
      for (const item of itemsOf(asked)) Object.assign(found(table[part].find(isItem(item))), renamed(item));
      return {};
    },
    [`smartsheet.${part}.delete`]: (asked, { table }) => {
      for (const item of itemsOf(asked)) without(table[part], found(table[part].find(isItem(item))));
      return {};
    },
  };
}

/**
 * Keys are the words of a command joined by dots. A command gets the checked parameters, the
 * company and the folder, changes the company's lists in place, and returns what is to be printed
 * besides the usual members. It refuses by throwing.
 */
const commands: Record<string, (asked: Asked, company: Company, folder: string) => object> = {
  "identity.whoami": (_, { user }) => ({
    extra_identity_context: `<extra_identity_context>\n机器人身份：\n名字：练习机器人\nID：practice-bot\n授权真人用户身份：\n名字：${user.name}\nID：${user.userid}\n</extra_identity_context>`,
  }),
  "contact.users.search": ({ keywords }, { contacts }) => ({
    users: contacts.filter(({ name }) => keywords.some((word: string) => name.includes(word))),
  }),

  "mail.search": ({ keywords = [""] }, { mails }) => {
    const list = mails.filter(({ subject }) => keywords.some((word: string) => subject.includes(word)));
    // The list leaves the text of a mail out; `mail.get` fetches it.
    return { mail_list: list.map(({ content: _, ...mail }) => mail), has_more: false, total_count: list.length };
  },
  "mail.get": ({ mail_ids }, { mails }, folder) => ({
    mail_list: mail_ids.map((id: string) => {
      // An unknown id becomes a mail without content, which the next line reports as a failure of
      // that mail alone.
      const { content, ...mail } = mails.find(({ mail_id }) => mail_id === id) ?? { mail_id: id };
      if (content === undefined) return { ...mail, errcode: 640002, errmsg: "mail not found" };
      return { ...mail, errcode: 0, ...asText(folder, "content", `${content}`) };
    }),
  }),
  "mail.send": ({ file_path, attachments = [], ...mail }, { mails }, folder) => {
    // Tries the files before the mail is added, so one that is refused keeps the whole mail from
    // being sent.
    for (const file of [{ file_path }, ...attachments]) if (file.file_path) fileOf(file.file_path, folder);
    // `mail_id` comes last so that the request cannot choose it, and `content` first so that it
    // can be left out.
    mails.push({ content: "", ...mail, mail_id: newId("ml") } as Company["mails"][number]);
    return {};
  },

  "message.aibot.sessions.list": (_, { chats }) => ({
    sessions: chats.map(({ messages: _, ...chat }) => ({ ...chat, chat_type: "group" })),
    sessions_count: chats.length,
  }),
  "message.aibot.send": ({ chat_id, msg_type, ...content }, { chats, user }) => {
    // A chat with oneself has the user's id and comes into being with the first message. Other
    // unknown chats are refused below.
    if (chat_id === user.userid && !chats.some((chat) => chat.chat_id === chat_id))
      chats.push({ chat_id, chat_name: user.name, messages: [] });
    const { messages } = found(chats.find((chat) => chat.chat_id === chat_id));
    // The message lies under the name of its type: `msg_type` `text` reads `content.text.content`.
    // A message that has no content there is kept as its `media_id`.
    messages.push(content[msg_type].content ?? content[msg_type].media_id);
    return {};
  },

  "disk.files.list": (_, { files }) => ({
    files: files.map(({ content: _, ...file }) => ({ type: "file", ...file })),
    has_more: false,
  }),
  "disk.files.search": (asked, company, folder) => commands["disk.files.list"]!(asked, company, folder),
  "disk.files.get": ({ file_id }, { files }) => {
    const { content: _, ...file } = found(files.find(({ id }) => id === file_id));
    return { file: { type: "file", ...file } };
  },
  "disk.files.download": ({ file_id }, { files }, folder) => {
    const { file_name, content } = found(files.find(({ id }) => id === file_id));
    return asFile(folder, file_name, content);
  },
  "disk.files.upload": ({ file_path, file_name }, { files }, folder) => {
    const file = { id: newId("f"), file_name: file_name ?? "上传", content: fileOf(file_path, folder).toString() };
    files.push(file);
    return { file_id: file.id };
  },
  "disk.files.rename": ({ file_id, new_name }, { files }) => {
    found(files.find(({ id }) => id === file_id)).file_name = new_name;
    return {};
  },
  "disk.folders.create": ({ folder_name }, { files }) => {
    const id = newId("fo");
    // A folder lies among the files. The listing sets the type `file` first and spreads the entry
    // over it, so the type given here wins.
    files.push({ id, file_name: folder_name, content: "", type: "folder" });
    return { folder_id: id };
  },
  "media.download": (_asked, _company, folder) => ({ ...asFile(folder, "语音.amr", "sound"), file_path: "语音.amr" }),
  "media.upload": ({ file_path, type = "file" }, _, folder) => ({
    media_id: `media-${fileOf(file_path, folder).length}`,
    type,
    created_at: Math.round(Date.now() / 1000),
  }),

  "calendar.schedules.list": (_, { schedules }) => ({
    schedule_list: schedules,
    schedule_list_count: schedules.length,
  }),
  "calendar.schedules.get": ({ schedule_ids }, company) => ({
    schedule_list: schedule_ids.map((schedule_id: string) => scheduleOf({ schedule_id }, company)),
  }),
  "calendar.schedules.create": (asked, { schedules }) => {
    const schedule_id = newId("sc");
    schedules.push({ ...asked, schedule_id } as Company["schedules"][number]);
    return { schedule_id };
  },
  "calendar.schedules.update": (asked, company) => ({ detail: applyToEvent(scheduleOf(asked, company), asked) }),
  "calendar.schedules.cancel": (asked, company) => {
    without(company.schedules, scheduleOf(asked, company));
    return {};
  },

  "meeting.list": (_, { meetings }) => ({
    created_meetings: meetings.map(({ repeat_rule, ...meeting }) => ({
      ...meeting,
      is_repeat_meeting: repeat_rule !== undefined,
    })),
    attended_meetings: [],
    has_more: false,
  }),
  "meeting.get": ({ meeting_ids }, company) => ({
    meetings: meeting_ids.map((asked: Asked) => meetingOf(asked, company)),
  }),
  "meeting.create": (asked, { meetings }) => {
    const meeting_id = newId("mt");
    meetings.push({ ...asked, meeting_id } as Company["meetings"][number]);
    return { meeting_id, meeting_link: "https://meeting.tencent.com/p/1", meeting_code: "123456789" };
  },
  "meeting.update": (asked, company) => applyToEvent(meetingOf(asked, company), asked),
  "meeting.cancel": (asked, company) => {
    without(company.meetings, meetingOf(asked, company));
    return {};
  },
  "meeting.rooms.search": (_, { rooms }) => ({
    target: rooms.map((room) => ({ room, status: "free" })),
    recommendations: [],
  }),

  "todo.list": ({ cursor = 0, limit = 20, status_filter = ["proceed"] }, { todos }) => {
    // The cursor goes out as text and comes back the same way. Without `Number`, `start + size`
    // would join the digits instead of adding.
    const [start, size] = [Number(cursor), Number(limit)];
    const listed = todos.filter(({ status }) => status_filter.includes(status));
    const items = listed.slice(start, start + size);
    const has_more = start + size < listed.length;
    return { items, items_count: items.length, has_more, ...(has_more && { next_cursor: `${start + size}` }) };
  },
  "todo.get": ({ items }, { todos }) => ({
    items: items.map((item: Asked) => found(todos.find(({ todo_id }) => todo_id === item.todo_id))),
  }),
  "todo.create": ({ items }, { todos }) => {
    const created = items.map((item: Asked) => ({ ...item, todo_id: newId("td"), status: "proceed" }));
    todos.push(...created);
    return { items: created.map(({ todo_id }: Asked) => ({ success: true, todo_id })) };
  },
  "todo.update": (asked, company) =>
    todosOf(asked, company, (todo, { deadline, ...item }) => {
      // Three cases: no deadline leaves the old one, a deadline with a type replaces it, and one
      // without a type sets undefined, which vanishes when stored as JSON.
      Object.assign(todo, item, deadline && { deadline: deadline.type ? deadline : undefined });
    }),
  "todo.finish": (asked, company) => {
    let isShared = false;
    const { items } = todosOf(asked, company, (todo, { finished_all }) => {
      const isOthersToo = Array.isArray(todo.followers) && todo.followers.length > 0 && !finished_all;
      isShared ||= isOthersToo;
      Object.assign(todo, isOthersToo ? { user_status: "finished" } : { status: "finished" });
    });
    return { items, ask_finish_all: isShared };
  },
  "todo.delete": (asked, company) => todosOf(asked, company, (todo) => without(company.todos, todo)),

  "doc.search": ({ keywords }, { documents }) => ({
    docs: documents
      .filter(({ doc_name }) => keywords.length === 0 || keywords.some((word: string) => doc_name.includes(word)))
      .map(({ docid, doc_name }) => ({
        docid,
        doc_name,
        doc_type: kindOfId[docid.split("_")[0]!] ?? "doc",
        url: linkOf(docid),
      })),
    has_more: false,
  }),
  "doc.contents.get": (asked, company, folder) => {
    const { docid, doc_name, content } = documentOf(asked, company);
    return { name: doc_name, url: linkOf(docid), ...asText(folder, "content", content) };
  },
  "doc.import": importAs("w3"),
  "doc.names.update": (asked, company) => {
    documentOf(asked, company).doc_name = asked.new_name;
    return {};
  },
  "doc.contents.append": (asked, company) => {
    documentOf(asked, company).content += `\n${asked.content}`;
    return {};
  },
  "doc.contents.overwrite": (asked, company) => {
    documentOf(asked, company).content = asked.content;
    return {};
  },
  "doc.members.update": (asked, company) => ({ docid: documentOf(asked, company).docid }),
  "doc.rules.update": (asked, company) => ({ docid: documentOf(asked, company).docid }),

  "smartpage.pages.get": (asked, company, folder) => {
    const { doc_name, content } = documentOf(asked, company);
    const page = { page_id: "p1", page_title: "首页", parent_id: "" };
    const blocks = [{ id: "bl-1", type: "text", property: { title: { text: content } } }];
    // As `block` the document's text is wrapped into a single block and printed as JSON within a
    // string; otherwise it goes out as it is.
    const text = asked.content_type === "block" ? JSON.stringify(blocks) : content;
    const details = { content_type: asked.content_type ?? "markdown", ...asText(folder, "content_file_inner", text) };
    // Without a `page_id` the answer names the page but leaves its content out.
    return { doc_title: doc_name, pages: [{ ...page, ...(asked.page_id && details) }] };
  },
  "smartpage.create": ({ name }, company) => newDocument("a1", name, "", company),
  "smartpage.import": importAs("a1"),
  "smartpage.pages.append": (asked, company, folder) => {
    // Content in the request goes before a file, which is then not read. The template string turns
    // the bytes of a file into text.
    documentOf(asked, company).content += `\n${asked.content ?? fileOf(asked.file_path, folder)}`;
    return {};
  },
  "smartpage.pages.overwrite": (asked, company, folder) => {
    documentOf(asked, company).content = asked.content ?? `${fileOf(asked.file_path, folder)}`;
    return {};
  },
  "smartpage.pages.update": (asked, company) => ({ docid: documentOf(asked, company).docid }),
  "smartpage.blocks.update": (asked, company) => {
    documentOf(asked, company).content += `\n${asked.mdx}`;
    return {};
  },
  "smartpage.images.upload": uploadIntoDocument,
  "smartpage.files.upload": uploadIntoDocument,

  "sheet.get": (asked, company) => ({
    docid: documentOf(asked, company).docid,
    sheets: [{ sheet_id: "ws-1", title: "一月", data_range: "A1:B2", row_count: 2 }],
  }),
  "sheet.ranges.get": (asked, company) => ({ grid_data: { rows: [documentOf(asked, company).content] } }),
  "sheet.import": importAs("e3"),
  "sheet.contents.update": (asked, company) => {
    // The grid replaces the former content as JSON text, and `sheet.ranges.get` returns that text
    // as a single row.
    documentOf(asked, company).content = JSON.stringify(asked.grid_data);
    return {};
  },
  "sheet.rows.append": (asked, company) => {
    documentOf(asked, company).content += JSON.stringify(asked.row);
    return {};
  },
  "sheet.subsheets.delete": (asked, company) => ({ docid: documentOf(asked, company).docid }),

  ...tableCommands("sheets"),
  ...tableCommands("fields"),
  ...tableCommands("views"),
  ...tableCommands("charts"),
  ...tableCommands("records"),
  "smartsheet.records.query": ({ sql }, { table }) => ({
    values: sql.map(() => JSON.stringify({ rows: table.records })),
  }),
  "smartsheet.create": ({ name }, company) => newDocument("s3", name, "", company),
  "smartsheet.import": importAs("s3"),
  "smartsheet.images.upload": uploadIntoDocument,
  "smartsheet.files.upload": uploadIntoDocument,
};
