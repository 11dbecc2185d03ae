// Names what a WeCom write sets, for its card.

import { words } from "../text/words.ts";

type Words = readonly [chinese: string, english: string];

/**
 * Looked up by one part of a setting's path, without its index. Keys that share a Chinese word,
 * such as sheet_title and sheet_id, must share the English one too, since the way back to English
 * starts from the Chinese word.
 */
const names: Record<string, Words> = {
  to: ["收件人", "To"],
  cc: ["抄送", "Cc"],
  bcc: ["密送", "Bcc"],
  reply: ["回复", "Reply"],
  forward: ["转发", "Forward"],
  last_mail_id: ["原邮件", "original mail"],
  reply_all: ["全部收件人", "to all"],
  content_type: ["正文格式", "Text format"],
  msg_type: ["消息类型", "Message type"],
  attachments: ["附件", "Attachment"],
  begin_time: ["开始时间", "Start"],
  end_time: ["结束时间", "End"],
  is_all_day: ["全天", "All day"],
  timezone: ["时区", "Time zone"],
  timezone_offset: ["偏移秒数", "offset in seconds"],
  location: ["地点", "Place"],
  meeting_room_id: ["会议室", "Meeting room"],
  attendees: ["参与人", "People"],
  add_attendees: ["新增参与人", "Added people"],
  remove_attendees: ["移除参与人", "Removed people"],
  followers: ["参与人", "People"],
  follower_ids: ["参与人", "People"],
  todo_id: ["待办", "To-do"],
  title: ["标题", "Title"],
  description: ["说明", "Description"],
  deadline: ["截止时间", "Deadline"],
  finished_all: ["所有人都完成", "Finished for all"],
  sheet_title: ["子表", "Table"],
  new_sheet_title: ["新子表名称", "New table name"],
  fields: ["字段", "Field"],
  field_title: ["名称", "name"],
  new_field_title: ["新名称", "new name"],
  field_type: ["类型", "type"],
  records: ["记录", "Record"],
  views: ["视图", "View"],
  view_title: ["名称", "name"],
  view_type: ["类型", "type"],
  charts: ["图表", "Chart"],
  type: ["类型", "type"],
  sheet_id: ["子表", "Table"],
  start_row: ["起始行", "First row"],
  start_column: ["起始列", "First column"],
  rows: ["行", "Row"],
  row: ["行", "Row"],
  data_type: ["数据类型", "data type"],
  create_page: ["新建页面", "New page"],
  rename_page: ["重命名页面", "Renamed page"],
  move_page: ["移动页面", "Moved page"],
  page_name: ["名称", "name"],
  new_name: ["新名称", "new name"],
  parent_page_id: ["上级页面", "parent page"],
  new_parent_page_id: ["上级页面", "parent page"],
  method: ["方式", "How"],
  block_id: ["段落", "Paragraph"],
  enable_member_join_admin_check: ["加入需管理员确认", "Joining needs an administrator's consent"],
  corp_internal_join_auth: ["企业内成员的权限", "Right of colleagues"],
  corp_external_join_auth: ["企业外人员的权限", "Right of people outside the company"],
};

/** They only wrap what they hold. */
const wrappers = words(`items emails userid userids value timezone_id file_path id record_id field_id view_id page_id
  grid_data values cell_value text`);
/** Below these, people have chosen the names. The values of a row have none. */
const chosen = /(?<!\brows?(?:\[\d+\])?)\.(?:values|property)\.(.+)$/;

/**
 * Keyed by the Chinese word, so of two entries with the same word the later one wins. 是 and 否 are
 * here for the answers, not for names.
 */
const inEnglish = new Map([...Object.values(names), ["是", "yes"], ["否", "no"]] as Words[]);

/** "第 2 项·截止时间" for "items[2].deadline.value". A name without words stays as it is. */
export function wecomSettingName(path: string): string {
  // The name that people chose comes off before the split, because it may hold dots itself.
  // "records[2].values.Due.date" gives the column "Due.date" and leaves "records[2]", which ends
  // as 记录·第 2 项·“Due.date”.
  const [, column] = chosen.exec(path) ?? [];
  const parts = path.replace(chosen, "").split(".");
  const named = parts.flatMap((part) => {
    // A part without an index doesn't match, so the name falls back to the whole part. The number
    // stays text, which makes "0" count as an index below.
    const [, name = part, number] = /^(\w+)\[(\d+)\]$/.exec(part) ?? [];
    const word = wrappers.includes(name) ? [] : [Object.hasOwn(names, name) ? names[name]![0] : name];
    return number ? [...word, `第 ${number} 项`] : word;
  });
  // A path made of wrappers alone, such as "userid", leaves nothing to join and is returned as it
  // came.
  return [...named, ...(column ? [`“${column}”`] : [])].join("·") || path;
}

/**
 * The words for true and false are the ones that wecomSettingsInEnglish turns into "yes" and "no".
 */
export const wecomSettingValue = (value: unknown): string =>
  typeof value === "boolean" ? (value ? "是" : "否") : String(value);

/** Takes settings as the card lists them. Values stay as they are. */
export const wecomSettingsInEnglish = (settings: string): string =>
  settings.replace(/(^|；)([^：；]+)：(?:([是否])(?=；|$))?/g, (_, start, name: string, answer = "") => {
    // "全天：是；地点：Room 3" becomes "All day: yes; Place: Room 3". The pattern takes in 是 or 否 only
    // when it is the whole value; a longer value stays outside the match and so is kept. Quoted
    // column names aren't in the map and pass unchanged.
    const english = name.split("·").map((word) => inEnglish.get(word) ?? word.replace(/^第 (\d+) 项$/, "item $1"));
    return `${start && "; "}${english.join(" ")}: ${inEnglish.get(answer) ?? ""}`;
  });
