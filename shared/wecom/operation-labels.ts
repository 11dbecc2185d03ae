// Names a WeCom operation for the user, from the words of its dotted name.

type Words = readonly [chinese: string, english: string];

const verbs: Record<string, Words> = {
  add: ["添加", "Add"],
  append: ["追加", "Append"],
  cancel: ["取消", "Cancel"],
  connect: ["连接", "Connect"],
  create: ["创建", "Create"],
  delete: ["删除", "Delete"],
  download: ["下载", "Download"],
  finish: ["完成", "Finish"],
  get: ["读取", "Read"],
  import: ["导入", "Import"],
  list: ["查看", "List"],
  overwrite: ["覆盖", "Overwrite"],
  query: ["查询", "Query"],
  rename: ["重命名", "Rename"],
  search: ["搜索", "Search"],
  send: ["发送", "Send"],
  update: ["修改", "Update"],
  upload: ["上传", "Upload"],
  whoami: ["查看", "Show"],
};

const objects: Record<string, Words> = {
  auth: ["企业微信", "WeCom"],
  identity: ["当前身份", "the current identity"],
  "contact.users": ["联系人", "contacts"],
  doc: ["文档", "documents"],
  "doc.names": ["文档名称", "a document's name"],
  "doc.contents": ["文档正文", "a document's text"],
  "doc.members": ["文档成员权限", "a document's members"],
  "doc.rules": ["文档访问规则", "a document's access rules"],
  smartpage: ["智能文档", "a smart page"],
  "smartpage.pages": ["智能文档页面", "a smart page's pages"],
  "smartpage.blocks": ["智能文档内容块", "a smart page's blocks"],
  "smartpage.images": ["智能文档图片", "an image for a smart page"],
  "smartpage.files": ["智能文档附件", "a file for a smart page"],
  sheet: ["表格", "a spreadsheet"],
  "sheet.ranges": ["表格区域", "a spreadsheet's range"],
  "sheet.contents": ["表格内容", "a spreadsheet's cells"],
  "sheet.rows": ["表格行", "a spreadsheet row"],
  "sheet.subsheets": ["工作表", "a worksheet"],
  "smartsheet.images": ["智能表格图片", "an image for a smart sheet"],
  "smartsheet.files": ["智能表格附件", "a file for a smart sheet"],
  smartsheet: ["智能表格", "a smart sheet"],
  "smartsheet.sheets": ["智能表格子表", "smart sheet tables"],
  "smartsheet.fields": ["智能表格字段", "smart sheet fields"],
  "smartsheet.views": ["智能表格视图", "smart sheet views"],
  "smartsheet.charts": ["智能表格图表", "smart sheet charts"],
  "smartsheet.records": ["智能表格记录", "smart sheet records"],
  "calendar.schedules": ["日程", "calendar events"],
  meeting: ["会议", "meetings"],
  "meeting.rooms": ["会议室", "meeting rooms"],
  todo: ["待办", "to-dos"],
  mail: ["邮件", "mail"],
  "message.aibot": ["机器人消息", "a bot message"],
  "message.aibot.sessions": ["机器人会话", "the bot's chats"],
  "disk.files": ["微盘文件", "drive files"],
  "disk.folders": ["微盘文件夹", "a drive folder"],
  media: ["媒体文件", "media"],
};

function wordsOf(operation: string): [verb: Words, object: Words] | null {
  const [, object = "", verb = ""] = /^(.+)\.(\w+)$/.exec(operation) ?? [];
  return Object.hasOwn(verbs, verb) && Object.hasOwn(objects, object) ? [verbs[verb]!, objects[object]!] : null;
}

export function wecomOperationLabel(operation: string): string {
  const words = wordsOf(operation);
  return words ? words[0][0] + words[1][0] : "企业微信操作";
}

/** Returns null for a text that is no operation's label. */
export function wecomLabelInEnglish(label: string): string | null {
  const verb = Object.values(verbs).find(([chinese]) => label.startsWith(chinese));
  const object = verb && Object.values(objects).find(([chinese]) => verb[0] + chinese === label);
  return object ? `${verb[1]} ${object[1]}` : null;
}
