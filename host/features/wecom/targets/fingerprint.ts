// Reads the present state of what a write would change, once for its card and again before it is sent.
import { setTimeout as sleep } from "node:timers/promises";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import type { WecomRequest } from "../catalog/operation-spec.ts";
import { invoke, type WecomCall } from "../connector/invoke.ts";
import { materialize } from "../connector/materialize.ts";
import type { WecomApprovalEvidence } from "../connector/records.ts";
import { ensure } from "../errors.ts";
import { digestOf, type Json, membersOf, recordsOf } from "../json.ts";
import { isSmartpageId } from "./document-links.ts";

type TargetEvidence = Pick<WecomApprovalEvidence, "targets" | "targetMembers">;
type TargetRead = (parameters: Json, operation: string) => [command: string, parameters: Json];

export const DOCUMENT_EDITS = /^doc\.(?:contents\.(?:append|overwrite)|names\.update)$/;

/** However often people change these while a write is on its way, each change counts. */
const WRITTEN_BY_PEOPLE = /(?:content|content_file_inner|text|title|name|subject|description|values|rows)$/i;
/** WeCom's times count in seconds. */
const CLOCK_TICK_MS = 1100;

/** The first pattern that fits an operation says how its target is read. */
const targetReads: [RegExp, TargetRead][] = [
  [
    /^smartpage\.(?:pages|blocks)\./,
    ({ docid, url, page_id }) => ["smartpage.pages.get", { docid, url, page_id, content_type: "markdown" }],
  ],
  [
    DOCUMENT_EDITS,
    ({ docid }) => [
      isSmartpageId(docid) ? "smartpage.pages.get" : "doc.contents.get",
      { docid, content_type: "markdown" },
    ],
  ],
  [
    /^todo\.(?:update|finish|delete)$/,
    ({ items }) => ["todo.get", { items: recordsOf(items).map(({ todo_id }) => ({ todo_id })) }],
  ],
  [
    /^calendar\.schedules\.(?:update|cancel)$/,
    ({ schedule_id }) => ["calendar.schedules.get", { schedule_ids: [schedule_id] }],
  ],
  [/^meeting\.(?:update|cancel)$/, ({ meeting_id }) => ["meeting.get", { meeting_ids: [{ meeting_id }] }]],
  [/^disk\.files\.rename$/, ({ file_id }) => ["disk.files.get", { file_id }]],
  [/^smartsheet\.sheets\./, ({ docid }) => ["smartsheet.sheets.list", { docid }]],
  [
    /^smartsheet\.(?:fields|views|charts)\./,
    ({ docid, sheet_title }, operation) => [operation.replace(/\w+$/, "list"), { docid, sheet_title }],
  ],
  [
    /^smartsheet\.records\./,
    ({ docid, sheet_title }) => ["smartsheet.records.list", { docid, sheet_title, limit: 100 }],
  ],
];

/** Returns undefined for a write that changes nothing readable, such as a new mail. */
export async function readTarget(call: WecomCall, { operation, parameters }: WecomRequest): Promise<unknown> {
  if (operation === "disk.files.upload" && parameters.folder_id) return readUploadFolder(call, parameters.folder_id);
  if (/^sheet\.(?:contents|rows|subsheets)\./.test(operation)) return readWorksheet(call, parameters);
  const read = targetReads.find(([operations]) => operations.test(operation))?.[1];
  if (!read) return undefined;
  const target = await materialize(await invoke(call, ...read(parameters, operation)), call.staging);
  ensure(membersOf(target).has_more !== true, "WECOM_TARGET_PREVIEW_INCOMPLETE");
  if (/^(?:calendar|meeting)\./.test(operation)) {
    // Without the event itself, nobody knows whether it repeats.
    ensure(Object.values(membersOf(target)).some(holdsRecord), "WECOM_TARGET_NOT_VERIFIED");
    ensure(!repeats(target), "WECOM_RECURRING_WRITE_UNSUPPORTED");
  }
  return inOneOrder(withoutAnswerDetails(target));
}

const holdsRecord = (value: unknown): boolean => isRecord(value) || recordsOf(value).length > 0;

/** A change or a cancellation would reach all dates. A schedule tells it within its rule, a meeting by having one. */
function repeats(value: unknown): boolean {
  if (Array.isArray(value)) return value.some(repeats);
  if (!isRecord(value)) return false;
  return (
    [value.is_repeat, value.is_repeat_meeting, value.recurring].some(Boolean) ||
    [value.repeat_rule, value.repeat_rule_list].flat().some(isRuleInForce) ||
    Object.values(value).some(repeats)
  );
}

/** In a rule a 0 is a value like others, such as the one for every day. */
function isRuleInForce(rule: unknown): boolean {
  if (typeof rule !== "object" || rule === null) return rule === 0 || Boolean(rule);
  return Boolean(membersOf(rule).is_repeat ?? Object.values(rule).some(isRuleInForce));
}

/** To-dos, events and people come in any order. Rows and paragraphs, which have none of these ids, stay in theirs. */
function inOneOrder(value: unknown): unknown {
  if (isRecord(value))
    return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, inOneOrder(member)]));
  if (!Array.isArray(value)) return value;
  const items = value.map(inOneOrder);
  const idKey = ["todo_id", "schedule_id", "meeting_id", "userid"].find((key) =>
    items.every((item) => isText(membersOf(item)[key])),
  );
  const idOf = (item: unknown) => String(membersOf(item)[idKey!]);
  return idKey ? items.sort((one, other) => (idOf(one) < idOf(other) ? -1 : 1)) : items;
}

/** Beside the target, an answer has details of its own, such as the request's id, which differ from call to call. */
const withoutAnswerDetails = (answer: unknown): Json =>
  Object.fromEntries(
    Object.entries(membersOf(answer)).filter(
      ([key, value]) => typeof value === "object" || /name|title|content|^url$/i.test(key),
    ),
  );

/** The target as the evidence of an approval holds it. */
export const targetFingerprint = (operation: string, target: unknown): TargetEvidence =>
  target === undefined
    ? { targets: {} }
    : { targets: { [operation]: digestOf(canonicalJson(target)) }, targetMembers: memberDigests(target) };

/**
 * Reads the target again. A member that is another at each call, such as a signed link or the time of the answer, is no
 * change of it.
 */
export async function isTargetUnchanged(
  call: WecomCall,
  request: WecomRequest,
  { targets, targetMembers: approved = {} }: TargetEvidence,
): Promise<boolean> {
  const read = async () => targetFingerprint(request.operation, await readTarget(call, request));
  const { targets: present, targetMembers: seen = {} } = await read();
  if (canonicalJson(present) === canonicalJson(targets)) return true;
  const isOther = (name: string) => !WRITTEN_BY_PEOPLE.test(name) && seen[name] !== approved[name];
  if (!Object.keys(seen).some(isOther)) return false;
  await sleep(CLOCK_TICK_MS);
  const { targetMembers: later = {} } = await read();
  return Object.keys({ ...approved, ...later })
    .filter((name) => later[name] !== approved[name])
    .every((name) => isOther(name) && later[name] !== seen[name]);
}

/** A digest for each name that members of the target have, over all their values and places. */
function memberDigests(target: unknown): Record<string, string> {
  const valuesByName = new Map<string, string[]>();
  function note(value: unknown, name: string, place: string): void {
    // Whatever lies within a text or a table counts under its name.
    if (typeof value === "object" && value !== null && !WRITTEN_BY_PEOPLE.test(name)) {
      for (const [key, member] of Object.entries(value))
        note(member, Array.isArray(value) ? name : key, `${place}/${key}`);
      return;
    }
    const values = valuesByName.get(name) ?? [];
    valuesByName.set(name, values);
    values.push(`${place} ${canonicalJson(value)}`);
  }
  note(target, "", "");
  return Object.fromEntries([...valuesByName].map(([name, values]) => [name, digestOf(values.join()).slice(0, 16)]));
}

async function readUploadFolder(call: WecomCall, folderId: unknown): Promise<Json> {
  const folder = membersOf(membersOf(await invoke(call, "disk.files.get", { file_id: folderId })).file);
  const isFolder = folder.id === folderId && folder.type === "folder";
  ensure(isFolder && isNonBlank(folder.file_name ?? folder.name), "WECOM_TARGET_NOT_VERIFIED");
  return folder;
}

async function readWorksheet(call: WecomCall, { docid, sheet_id }: Json): Promise<Json> {
  const { sheets } = membersOf(await invoke(call, "sheet.get", { docid }));
  const sheet = recordsOf(sheets).find((one) => one.sheet_id === sheet_id);
  ensure(sheet, "WECOM_TARGET_NOT_VERIFIED");
  if (!isNonBlank(sheet.data_range)) {
    ensure(sheet.row_count === 0, "WECOM_INCOMPLETE_CONTENT");
    return { sheet, empty: true };
  }
  const cells = await invoke(call, "sheet.ranges.get", { docid, sheet_id, mode: "default", range: sheet.data_range });
  return { sheet, data: withoutAnswerDetails(await materialize(cells, call.staging)) };
}
