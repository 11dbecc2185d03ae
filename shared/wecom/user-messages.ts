/**
 * Turns WeCom error codes into the Chinese text that the user reads. A code is looked up in a
 * fixed table, and one that isn't there gets a general message. The code for a missing capability
 * stands outside the table, because its text also depends on the operation, whose first word leads
 * to the module's name. The two predicates tell a caller whether a code has a text of its own and
 * whether a new authorization would help.
 */
const messages: Readonly<Record<string, string>> = {
  WECOM_AUTH_REQUIRED: "企业微信尚未连接或授权已失效，请到企业微信连接器检查并连接。",
  WECOM_AUTH_FAILED: "企业微信连接未完成，请在连接器重试。",
  WECOM_AUTH_EXPIRED: "企业微信连接未完成，授权已失效，请到企业微信连接器重新连接。",
  WECOM_AUTH_CANCELLED: "企业微信连接已取消，未继续授权。",
  WECOM_RATE_LIMITED: "暂时触发企业微信调用频率限制，请稍后重试；无需重新扫码。",
  WECOM_STATUS_UNAVAILABLE: "暂时无法核验企业微信连接，请检查网络后重试；现有授权记录已保留，无需重新扫码。",
  WECOM_AGENDA_RECURRENCE_PARTIAL:
    "普通日程已读取，重复日程系列尚未完整展开。请在企业微信中核对重复安排；当前视图并非全部日程。",
  WECOM_INVALID_INPUT: "缺少必要信息或输入格式不正确，请检查目标、时间和内容后重试。",
  WECOM_TARGET_NOT_VERIFIED: "尚未确认操作目标，请先搜索并选择你有权限访问的企业微信资源。",
  WECOM_TARGET_LABEL_REQUIRED: "未能取得目标的可读名称，请先读取或重新选择目标。",
  WECOM_ACCOUNT_CHANGED: "企业微信账号已变化，请在当前账号下重新确认目标和操作。",
  WECOM_APPROVAL_MISMATCH: "目标或内容已变化，原审批已失效，请核对后重新提交审批。",
  WECOM_APPROVAL_REQUIRED: "此操作需要先审批，尚未执行远程写入。",
  WECOM_APPROVAL_PREPARATION_FAILED: "未能准备可核对的审批内容，尚未执行远程写入。",
  WECOM_REMOTE_REJECTED: "企业微信拒绝了此次请求，当前证据不足以确定原因。请检查目标和服务状态后再试。",
  WECOM_PARTLY_REJECTED: "部分项目已完成，其余被企业微信拒绝。请只重新处理未完成的项目，不要整批重复提交。",
  WECOM_COMPANY_UNSUPPORTED: "企业微信没有向你的企业开放这项操作，或你的企业规模超出了它的限制。请到企业微信中处理。",
  WECOM_REMOTE_OUTCOME_UNKNOWN: "操作结果暂时无法确认，请先到企业微信核查，不要重复提交。",
  WECOM_RECEIPT_PERSIST_FAILED: "未能保存完整操作回执，请先到企业微信核查，不要重复提交。",
  WECOM_SCHEMA_CHANGED: "企业微信接口格式已变化，已停止操作。请更新 Corvanta 后重试。",
  WECOM_INVALID_RESPONSE: "企业微信返回的信息不完整，暂时无法核验结果。",
  WECOM_INCOMPLETE_CONTENT: "未取得完整正文，无法据此确认文档中的具体内容，请重新选择文档或页面。",
  WECOM_TARGET_PREVIEW_INCOMPLETE: "目标内容尚未完整读取，无法安全准备写入，请缩小操作范围。",
  WECOM_RECURRING_WRITE_UNSUPPORTED: "暂不支持修改重复日程或会议系列，请到企业微信中处理。",
  WECOM_READ_ONLY_RESOURCE: "该资源当前只允许读取，请选择可编辑的原始文档。",
  WECOM_FILE_NOT_AUTHORIZED: "文件尚未授权或内容已变化，请重新选择本次要使用的文件。",
  WECOM_UNSAFE_RESULT: "企业微信返回内容未通过安全检查，已停止处理。",
  WECOM_INVALID_CONTENT: "提交内容包含不支持的格式，请改用普通正文后重试。",
  WECOM_CANCELLED: "操作已取消；已经提交的远程操作仍需核查实际结果。",
  WECOM_COMMAND_FAILED: "企业微信调用未完成，请检查网络和连接状态。",
  WECOM_STORAGE_FAILED: "本地企业微信记录暂时无法读取或保存，请检查磁盘空间后重试。",
};

/**
 * Stands in for codes that the table doesn't know. Such a code doesn't tell whether a write went
 * through, so the text asks the user to check first.
 */
const generalMessage = "企业微信操作未完成，请检查连接和目标后重试；如已提交写入，请先核查实际结果。";

/**
 * Keyed by what serviceOf returns. Services can share a module: "sheet.rows" and
 * "smartsheet.records" both lead to 文档与表格.
 */
const moduleWords = new Map(
  Object.entries({
    contact: "通讯录",
    doc: "文档",
    sheet: "文档与表格",
    smartsheet: "文档与表格",
    smartpage: "文档",
    calendar: "日程",
    meeting: "会议",
    todo: "待办",
    disk: "微盘",
    mail: "邮件",
    message: "消息",
    media: "媒体",
  }),
);

/**
 * Has no entry in the table, so the functions below that sort codes must name it themselves.
 */
export const CAPABILITY_REQUIRED = "WECOM_CAPABILITY_AUTHORIZATION_REQUIRED";

/** "todo" for "todo.delete". */
export const serviceOf = (operation: string): string => operation.split(".")[0]!;

/** What the user is told of a WeCom error code. The operation names the module whose capability is missing. */
export function wecomUserMessage(code: string, operation = ""): string {
  // The check for an own property keeps a code such as "toString" from finding an inherited
  // function instead of a text.
  if (code !== CAPABILITY_REQUIRED) return Object.hasOwn(messages, code) ? messages[code]! : generalMessage;
  const module = moduleWords.get(serviceOf(operation)) ?? "对应模块";
  return `当前机器人的${module}能力尚未授权或授权已到期。请打开授权链接，按页面提示扫码、续期或到机器人授权列表向管理员申请权限审批。任务已保留，授权生效后将自动继续。`;
}

/** True for the failures that end when the user authorizes again. */
export const isWecomAuthorizationRequired = (code: unknown): code is string =>
  code === "WECOM_AUTH_REQUIRED" || code === "WECOM_AUTH_EXPIRED" || code === CAPABILITY_REQUIRED;

/**
 * False means that wecomUserMessage would answer with the general message.
 */
export const hasWecomUserMessage = (code: string): boolean =>
  code === CAPABILITY_REQUIRED || Object.hasOwn(messages, code);
