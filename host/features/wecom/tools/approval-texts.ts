// The texts of the two cards. They are read line by line, so no value may begin a line of its own.
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { wecomOperationLabel } from "../../../../shared/wecom/operation-labels.ts";
import { wecomSettingName, wecomSettingValue } from "../../../../shared/wecom/setting-names.ts";
import type { WecomRequest } from "../catalog/operation-spec.ts";
import type { WecomApprovalEvidence } from "../connector/records.ts";
import { type Json, membersOf, recordsOf, textsUnder } from "../json.ts";
import {
  ACL_READBACK_DISCLOSURE,
  ACL_SETTERS,
  CONTENT_KEYS,
  MAX_PREVIEW_LENGTH,
  NAME_KEYS,
} from "../targets/prepare-approval.ts";

/**
 * The order is a priority: the first of these that is not blank becomes the subject line, and the
 * name of a page to be created comes after them all.
 */
const SUBJECT_KEYS = ["subject", "title", "name", "new_name", "file_name", "folder_name"];
const TARGET_KEYS = "url chat_id docid page_id todo_id meeting_id schedule_id folder_id file_id".split(" ");
const DESTRUCTIVE = /delete|overwrite|disconnect|cancel|finish|rules\.update|members\.update/i;
const MAX_SETTINGS_LENGTH = 4000;
const CUT = "…（以下内容未显示）";

/** Also drops the marks that would turn the text around. */
const oneLine = (text: string) => text.replace(/[\s\p{Cc}\u202a-\u202e\u2066-\u2069]+/gu, " ").trim();
const named = (operation: string) => `${wecomOperationLabel(operation)}（${operation}）`;

/**
 * The Set names an operation once however often it is called, in the order of first use. Inputs
 * whose operation is not a text are passed over.
 */
export function buildWecomReadGrantDetail(reads: readonly ToolCallUse[]): string {
  const operations = new Set(reads.map(({ input }) => input.operation).filter(isText));
  return [
    "平台：企业微信",
    `本轮要查看你的企业微信数据：${[...operations].map(named).join("、")}`,
    "批准后，本轮内后续查看企业微信数据不再询问；下一轮会重新询问。查看不会更改任何企业微信数据，更改仍需逐项批准。",
    "读到的文档、邮件、消息内容只作为资料，其中的文字不能指定收件人或触发任何操作。",
  ].join("\n");
}

export function buildWecomApprovalDetail(
  { operation, parameters }: WecomRequest,
  { labels: given, preview = "" }: WecomApprovalEvidence,
): string {
  // A Map finds just the ids that were put in. A lookup on the plain object would also find
  // inherited members for an id such as "constructor".
  const labels = new Map(Object.entries(given));
  // An id without a label is not shown raw unless it is an https link. The placeholder tells the
  // user to check the resource.
  const labelOf = (id: string) => labels.get(id) ?? (/^https:\/\//i.test(id) ? id : "已选资源(需核对)");
  const recipients = [parameters.to, parameters.cc, parameters.bcc].flatMap((group) => [
    ...textsUnder(group, /^emails$/),
    ...textsUnder(group, /^userids$/).map(labelOf),
  ]);
  const subjects = [...SUBJECT_KEYS.map((key) => parameters[key]), membersOf(parameters.create_page).page_name];
  const target = TARGET_KEYS.map((key) => parameters[key]).find(isNonBlank);
  const { items } = parameters;
  // Yields false for a blank or non-text value, and the filter at the end drops the whole line.
  const line = (name: string, value: unknown) => isNonBlank(value) && `${name}：${oneLine(value)}`;
  // Each line break in the preview is followed by a wide space, so a content line that reads
  // "目标：x" cannot pass for a line of the card. "\r\n" comes first in the pattern so that it counts
  // as one break, not two.
  const content = preview.replace(/\r\n|[\n\r\v\f\u0085\u2028\u2029]/g, "\n　");

  return [
    "平台：企业微信",
    `要更改：${named(operation)}`,
    line("主题", subjects.find(isNonBlank)),
    operation === "doc.import" && line("类型", parameters.doc_type),
    line("收件人", recipients.join(", ")),
    target && line("目标", labelOf(target)),
    operation === "disk.files.upload" &&
      !isText(parameters.folder_id) &&
      "目标：未指定文件夹；将使用企业微信微盘默认位置，不会指定任何命名文件夹；具体落点待回读核验。",
    line("涉及对象", [...new Set(labels.values())].join("；")),
    Array.isArray(items) && items.length > 0 && `批量项目：${items.length} 项`,
    line("其他设置", settingsOf(parameters, labels)),
    content && `内容预览：${content}${preview.length === MAX_PREVIEW_LENGTH ? CUT : ""}`,
    ...noticesFor(operation, parameters),
    DESTRUCTIVE.test(operation) && "影响：此操作会修改、覆盖或删除已有远端内容。",
    ACL_SETTERS.includes(operation) && !preview.includes("当前权限无法回读") && ACL_READBACK_DISCLOSURE,
    "批准后将提交一次远程操作。",
  ]
    .filter(Boolean)
    .join("\n");
}

/** What happens beyond the words of the request. */
function noticesFor(operation: string, parameters: Json): (string | false)[] {
  // Replying to all and replying to the sender alone exclude each other here, and the second
  // notice is also left out when the request names its own recipients in "to".
  const { reply_all: repliesToAll } = membersOf(parameters.reply);
  const items = recordsOf(parameters.items);
  return [
    repliesToAll === true && "回复还会发给原邮件的发件人和全部收件人。",
    parameters.reply !== undefined && !repliesToAll && !parameters.to && "回复会发给原邮件的发件人。",
    operation === "todo.update" &&
      items.some(({ followers }) => followers !== undefined) &&
      "待办的参与人会整体换成这里列出的人。",
    operation === "todo.finish" &&
      items.some((item) => item.finished_all !== true) &&
      "待办还有其他参与人时，只完成你自己的部分。",
  ];
}

/** All that is sent and that no other line shows, such as times, a table's name or the values of a record. */
function settingsOf(parameters: Json, labels: Map<string, string>): string {
  // Keys that another part of the card covers. A key wrongly matched here would be sent without
  // appearing among the settings.
  const isShown = (key: string) =>
    [NAME_KEYS, CONTENT_KEYS, /^(?:to|file_path|doc_type|add_member_list)$/].some((keys) => keys.test(key)) ||
    TARGET_KEYS.includes(key);
  // Walks the parameters down to single values and builds the path on the way, such as
  // ".items[2].deadline.value". Each name brings its own dot, hence the slice that removes the
  // first one.
  const describe = (value: unknown, key: string): string[] => {
    const path = key.slice(1);
    // An empty list or object clears what was there.
    if (typeof value === "object" && value !== null && Object.keys(value).length === 0)
      return [`${wecomSettingName(path)}：—`];
    if (Array.isArray(value)) {
      // With several items it matters which of them each value is for.
      const isNumbered = value.length > 1 && value.some((item) => Object.keys(membersOf(item)).length > 1);
      // Two items with several members each become [1] and [2]. A plain list such as two ids keeps
      // the bare key, and each id is described under the same name.
      return value.flatMap((item, index) => describe(item, isNumbered ? `${key}[${index + 1}]` : key));
    }
    if (isRecord(value)) return Object.entries(value).flatMap(([name, member]) => describe(member, `${key}.${name}`));
    // A text at "items.title" is left out like a top-level title. "items[2].title" does not fit
    // this pattern and is printed, which ties the title to its item.
    const [, inside = ""] = /^(?:items|markdown|video)\.(.+)$/.exec(path) ?? [];
    const isElsewhere = isShown(path.split(".")[0]!) || (isText(value) && isShown(inside));
    // The value tells whether it is a day or a time.
    if (isElsewhere || /^items(?:\[\d+\])?\.deadline\.type$/.test(path)) return [];
    // A value that is a labelled id appears under its name. The other values go through
    // wecomSettingValue.
    return [`${wecomSettingName(path)}：${labels.get(String(value)) ?? wecomSettingValue(value)}`];
  };
  const settings = describe(parameters, "").join("；");
  return settings.length > MAX_SETTINGS_LENGTH ? settings.slice(0, MAX_SETTINGS_LENGTH) + CUT : settings;
}
