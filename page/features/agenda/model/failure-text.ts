import { noFeishuClientText } from "../../../capabilities/connectors/feishu/no-client.ts";
import { defineTexts } from "../../../texts/texts.ts";

const t = defineTexts({
  notConfigured: noFeishuClientText,
  download: {
    "zh-CN": "飞书连接组件下载失败，请检查网络后重试。",
    "en-US": "The Feishu component could not be downloaded. Check the network and try again.",
  },
  integrity: {
    "zh-CN": "飞书连接组件校验失败，请重新尝试。",
    "en-US": "The Feishu component failed its check. Try again.",
  },
  timeout: { "zh-CN": "飞书连接超时，请稍后重试。", "en-US": "Feishu took too long to respond. Try again later." },
  offline: {
    "zh-CN": "飞书暂时无法连接，请检查网络后重试。",
    "en-US": "Feishu can't be reached. Check the network and try again.",
  },
  otherAccount: {
    "zh-CN": "当前飞书账号与已有授权不一致，请重新连接。",
    "en-US": "This Feishu account isn't the authorized one. Connect again.",
  },
  unreadable: {
    "zh-CN": "飞书返回的数据暂时无法识别，请稍后重试。",
    "en-US": "Feishu's response could not be read. Try again later.",
  },
  notPermitted: {
    "zh-CN": "飞书登录已过期，或没有所需的权限。请重新授权；权限由企业管理时，请联系管理员。",
    "en-US":
      "The Feishu login has expired or lacks a permission. Authorize again, or ask your company's administrator for it.",
  },
  unauthorized: {
    "zh-CN": "飞书连接未完成，请按浏览器提示完成配置与授权后重试。",
    "en-US": "Feishu isn't connected yet. Finish the steps in your browser and try again.",
  },
  changedElsewhere: {
    "zh-CN": "该事项已在别处修改，请重新打开后再试。",
    "en-US": "This item was changed elsewhere. Open it again to continue.",
  },
  withReason: { "zh-CN": "{context}：{reason}", "en-US": "{context}: {reason}" },
  tryLater: { "zh-CN": "{context}，请稍后重试。", "en-US": "{context}. Try again later." },
});

/** The first match wins. An error of the host names its message key and its code, which differ in "." and "_". */
const rules = [
  [/agenda external sources are not configured|agenda\.runtimeUnavailable/i, "notConfigured"],
  [/agenda[._]runtime_?install_?failed|runtime download failed/i, "download"],
  [/agenda[._]runtime_?integrity_?failed|archive contains an unsafe path/i, "integrity"],
  [/timed out|timeout/i, "timeout"],
  [/agenda[._]source_?offline|fetch failed|network/i, "offline"],
  [/agenda[._]source_?policy_?denied|profile account/i, "otherAccount"],
  [/agenda[._]provider_?schema_?invalid/i, "unreadable"],
  [/agenda\.(?:write)?permissionmissing/i, "notPermitted"],
  [/agenda\.(connection|authorization)failed|agenda[._]source_?disconnected/i, "unauthorized"],
  [/agenda_revision_conflict/i, "changedElsewhere"],
] as const;

/** One sentence for the user; `context` names what failed. */
export function formatAgendaErrorMessage(context: string, error: unknown): string {
  const message = error instanceof Error ? error.message : error;
  const reason = typeof message === "string" ? message.trim() : "";
  const known = rules.find(([pattern]) => pattern.test(reason));
  if (known) return t(known[1]);
  const isWrittenForUsers = /[\u3400-\u9fff]/.test(reason) && !/error invoking remote method/i.test(reason);
  return t(isWrittenForUsers ? "withReason" : "tryLater", { context, reason });
}
