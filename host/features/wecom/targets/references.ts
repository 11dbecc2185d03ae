// Finds the resources that a request or a result names.
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { serviceOf } from "../../../../shared/wecom/user-messages.ts";
import { DOCUMENT_KINDS } from "../catalog/documents.ts";
import { type Json, membersOf, parseJson, recordsOf } from "../json.ts";
import { isResourceHost, linkedDocument, plainLink } from "./document-links.ts";

export interface WecomResourceReference {
  /** For the kind "url" the normalised link. */
  id: string;
  kind: string;
  operation: string;
  capturedAt: number;
  label?: string | undefined;
}

type Found = Pick<WecomResourceReference, "id" | "kind" | "label">;

export const ID_KEY = /(?:_ids?|userids?|^docid|^open_vid|^file_content_media)$/i;

const kindsOfService: Record<string, string[]> = {
  identity: ["person"],
  contact: ["person"],
  doc: ["document", "person"],
  smartpage: ["document", "page_id", "block_id", "sheet_id", "media_id"],
  sheet: ["document", "sheet_id"],
  smartsheet: ["document", "sheet_id", "field_id", "record_id", "view_id", "chart_id", "person", "media_id"],
  calendar: ["schedule_id", "meeting_id", "meeting_room_id", "person"],
  meeting: ["meeting_id", "sub_meeting_id", "meeting_room_id", "building_id", "person"],
  todo: ["todo_id", "person"],
  mail: ["mail_id", "media_id", "person"],
  message: ["chat_id", "media_id"],
  disk: ["file_id", "folder_id", "space_id", "document", "media_id"],
  media: ["media_id"],
};

const kindsOfKeys: [RegExp, string][] = [
  [/userids?$|^(?:user_ids?|open_vid|follower_ids)$/, "person"],
  [/^(?:docid|document_id)$/, "document"],
  [/^(?:new_)?parent_page_id$/, "page_id"],
  [/^file_content_media$/, "media_id"],
  [/^last_mail_id$/, "mail_id"],
];

const LABEL_KEYS =
  "doc_name doc_title title name user_name chat_name subject page_title file_name field_title view_title".split(" ");

export function resourceReferences(value: unknown, operation: string): WecomResourceReference[] {
  const capturedAt = Date.now();
  // Whoever edits a smart sheet names its columns. A column called "name" must not put a false name on a card.
  const canLabel = (kind: string) => kind === "record_id" || !operation.startsWith("smartsheet.records.");
  return referencesIn(value, "", operation).map(({ id, kind, label }) => ({
    id,
    kind,
    operation,
    capturedAt,
    label: canLabel(kind) ? label?.slice(0, 200) : undefined,
  }));
}

function referencesIn(value: unknown, key: string, operation: string): Found[] {
  if (isText(value)) return referencesOfText(value, key.toLowerCase(), serviceOf(operation));
  if (Array.isArray(value)) return value.flatMap((item) => referencesIn(item, key, operation));
  if (!isRecord(value)) return [];
  const label = [timedLabel(value), ...LABEL_KEYS.map((name) => value[name]), recordLabel(value)].find(isNonBlank);
  const personName = personLabel(value);
  const inMembers = Object.entries(value).flatMap(([name, member]) =>
    referencesIn(member, name, operation).map((found) => {
      // An event's subject is no name for its room.
      if (found.kind === "meeting_room_id" && isText(value.subject)) return found;
      if (found.kind !== "person") return { ...found, label: found.label ?? label };
      // A card must never show a to-do's title or a document's name in place of a recipient.
      const isOwnId = /^(?:userid|user_id|open_userid|open_vid)$/.test(name);
      return isOwnId ? { ...found, label: personName } : found;
    }),
  );
  const own = ownReferences(value, key, operation).map((found) => ({ ...found, label: found.label ?? label }));
  return [...own, ...inMembers];
}

/** Many events and to-dos go by the same words, so a card needs the time to name one. */
function timedLabel({ subject, title, begin_time: begin, deadline }: Json): string | undefined {
  const [name, time] = [subject ?? title, begin ?? membersOf(deadline).value];
  return isNonBlank(name) && isNonBlank(time) ? `${name}（${time.slice(0, 16)}）` : undefined;
}

/** Two colleagues may have the same name, and a card must tell them apart. */
function personLabel({ name, user_name, email, alias }: Json): string | undefined {
  const [called, detail] = [
    [name, user_name],
    [email, alias],
  ].map((texts) => texts.find(isNonBlank));
  return called && detail ? `${called}（${detail}）` : called;
}

/** A calendar lists people without the detail that tells them apart, which an earlier search has shown. */
export function labelOf({ kind, label }: WecomResourceReference, earlier: string | undefined): string | undefined {
  return kind === "person" && earlier?.startsWith(`${label}（`) ? earlier : (label ?? earlier);
}

function referencesOfText(text: string, key: string, service: string): Found[] {
  if (key === "url" || key === "doc_url") {
    const url = plainLink(text);
    if (!url || !isResourceHost(url)) return [];
    const document = DOCUMENT_KINDS.includes(service) && linkedDocument(text);
    return [{ id: url.href, kind: "url" }, ...(document ? [{ id: document.id, kind: "document" }] : [])];
  }
  if (!ID_KEY.test(key)) return [];
  const kind = kindsOfKeys.find(([keys]) => keys.test(key))?.[1] ?? key.replace(/_ids$/, "_id");
  return kindsOfService[service]?.includes(kind) ? [{ id: text, kind }] : [];
}

/** Charts, drive items and blocks have a plain "id". */
function ownReferences(record: Json, key: string, operation: string): Found[] {
  const { id, type } = record;
  if (operation === "smartpage.pages.get") return blocksOf(record);
  if (!isText(id)) return [];
  if (operation.startsWith("smartsheet.charts.") && key === "charts") return [{ id, kind: "chart_id" }];
  const isDriveItem = operation.startsWith("disk.") && (type === "file" || type === "folder" || type === "space");
  return isDriveItem ? [{ id, kind: `${type}_id`, label: [record.file_name, record.name].find(isText) }] : [];
}

function blocksOf(page: Json): Found[] {
  const content = page.content_file_inner ?? page.fileContent;
  if (page.content_type !== "block" || !isText(page.page_id) || !isText(content)) return [];
  return recordsOf(parseJson(content)).flatMap(({ id, type, property }) => {
    if (!isText(id) || !/^[\w-]{1,256}$/.test(id) || !isText(type) || type === "page") return [];
    const { text } = membersOf(membersOf(property).title);
    return { id, kind: "block_id", label: isNonBlank(text) ? text : `${page.page_title ?? "Page"} · ${type}` };
  });
}

/** A smart sheet's record goes by its first three texts. */
function recordLabel(record: Json): string | undefined {
  if (!("RECORD_ID" in record || "record_id" in record)) return;
  const joined = (parts: unknown[]) => recordsOf(parts).reduce((all, { text }) => all + (isText(text) ? text : ""), "");
  return Object.entries(isRecord(record.values) ? record.values : record)
    .map(([name, value]) => [name, Array.isArray(value) ? joined(value) : value] as const)
    .filter(([name, value]) => !ID_KEY.test(name) && isText(value))
    .slice(0, 3)
    .map(([name, value]) => `${name}: ${value}`)
    .join(" · ");
}
