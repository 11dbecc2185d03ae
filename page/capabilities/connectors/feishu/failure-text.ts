/*
 * Sorts a raw failure reason into one of nine kinds and gives the sentence that tells the user
 * what to do about it. feishuFailureText walks the ordered patterns in rules, takes the key paired
 * with the first that fits, and looks that key up in the texts. A reason that fits no pattern
 * gives null, which leaves the wording to the caller.
 */
import { defineTexts } from "../../../texts/texts.ts";
import { noFeishuClientText } from "./no-client.ts";

/**
 * The keys here are the second members of the pairs in rules, so a renamed key must change in both
 * places.
 */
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
] as const;

/** Null for a failure that isn't about the connection to Feishu. */
export function feishuFailureText(reason: string): string | null {
  // Order decides when a reason fits several patterns: "network timeout" gives timeout, since that
  // rule stands before the one for network. The patterns carry no g flag, so test keeps no
  // position between calls.
  const known = rules.find(([pattern]) => pattern.test(reason));
  return known ? t(known[1]) : null;
}
