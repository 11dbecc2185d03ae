// The host words WeCom's cards and failures in Chinese, line by line. This puts its own words, and no value, into English.
import { wecomLabelInEnglish } from "./operation-labels.ts";
import { wecomSettingsInEnglish } from "./setting-names.ts";
import { wecomUserMessage } from "./user-messages.ts";

/**
 * Ends the two messages after which the action may already have taken effect, where sending again
 * could do it twice.
 */
const CHECK_FIRST = "Check in WeCom before you send it again.";

/**
 * Keyed by the error code without its "WECOM_" prefix. The codes are not looked up in a text:
 * `sentences` turns each into its Chinese message and files the English under that.
 */
const failures: Record<string, string> = {
  AUTH_REQUIRED: "WeCom is not connected, or its authorization has ended. Connect it under Connectors.",
  AUTH_FAILED: "The connection to WeCom did not complete. Retry under Connectors.",
  AUTH_EXPIRED: "The WeCom authorization has expired. Connect again under Connectors.",
  AUTH_CANCELLED: "The connection to WeCom was cancelled.",
  RATE_LIMITED: "WeCom is limiting requests. Try again later; there is no need to scan again.",
  STATUS_UNAVAILABLE: "The WeCom connection can't be verified. Check your network; your authorization is kept.",
  AGENDA_RECURRENCE_PARTIAL: "Repeating events are not shown. Check them in WeCom.",
  INVALID_INPUT: "Something is missing or malformed. Check the target, the time and the content.",
  TARGET_NOT_VERIFIED: "The target is not confirmed. Search for it in WeCom and choose it first.",
  TARGET_LABEL_REQUIRED: "The target's name could not be read. Read or choose it again.",
  ACCOUNT_CHANGED: "The WeCom account has changed. Confirm the target and the action again.",
  APPROVAL_MISMATCH: "The target or the content has changed, so the approval no longer holds. Check it and ask again.",
  APPROVAL_REQUIRED: "This needs an approval first. Nothing was sent.",
  APPROVAL_PREPARATION_FAILED: "The approval could not be prepared. Nothing was sent.",
  REMOTE_REJECTED: "WeCom refused the request without a clear reason. Check the target and try again.",
  PARTLY_REJECTED: "Some of the items are done, and WeCom refused the others. Repeat only those.",
  COMPANY_UNSUPPORTED: "WeCom doesn't offer this to your company, or your company is too large for it. Do it in WeCom.",
  REMOTE_OUTCOME_UNKNOWN: `The outcome can't be confirmed. ${CHECK_FIRST}`,
  RECEIPT_PERSIST_FAILED: `The receipt could not be saved. ${CHECK_FIRST}`,
  SCHEMA_CHANGED: "WeCom's interface has changed. Update Corvanta and try again.",
  INVALID_RESPONSE: "WeCom's answer was incomplete, so the result can't be verified.",
  INCOMPLETE_CONTENT: "The full text could not be read. Choose the document or page again.",
  TARGET_PREVIEW_INCOMPLETE: "The target could not be read whole. Narrow the change.",
  RECURRING_WRITE_UNSUPPORTED: "Repeating events and meetings can only be changed in WeCom.",
  READ_ONLY_RESOURCE: "This resource is read-only. Choose the editable original.",
  FILE_NOT_AUTHORIZED: "The file was not allowed, or has changed. Choose it again.",
  UNSAFE_RESULT: "WeCom's answer failed a safety check and was not used.",
  INVALID_CONTENT: "The content has an unsupported format. Use plain text.",
  CANCELLED: "Cancelled. Check the result of anything that was already sent.",
  COMMAND_FAILED: "The call to WeCom did not complete. Check your network and the connection.",
  STORAGE_FAILED: "The local WeCom records can't be read or saved. Check your disk space.",
  OTHER: "The WeCom action did not complete. Check the connection, and the result of anything that was sent.",
};

/**
 * Keys are whole Chinese sentences and match exactly, so one changed punctuation mark makes a
 * lookup miss. The failures get their keys from `wecomUserMessage` and follow its wording; the
 * sentences written out here must be kept equal to the host's by hand. On equal keys the later
 * entry wins: if two codes share one Chinese message, the English of the lower one is shown.
 */
const sentences = new Map([
  ...Object.entries(failures).map(([code, english]) => [wecomUserMessage(`WECOM_${code}`), english] as const),
  ...Object.entries({
    "平台：企业微信": "Service: WeCom",
    查看企业微信数据: "View WeCom data",
    等待企业微信授权: "Waiting for WeCom authorization",
    企业微信授权已生效: "WeCom authorization is active",
    "授权已生效，已继续任务。": "The authorization is active, and the task went on.",
    企业微信授权等待已结束: "No longer waiting for WeCom authorization",
    "授权等待已结束。": "The wait has ended.",
    "操作已完成，核验需要授权": "Done; verifying it needs an authorization",
    "批准后将提交一次远程操作。": "If you approve, it is sent once.",
    "影响：此操作会修改、覆盖或删除已有远端内容。": "Effect: this changes, overwrites or deletes existing content.",
    "注意：上一次同样操作的结果还没有确认，可能已经生效。请先到企业微信核对，再决定是否批准。":
      "Caution: the outcome of the same action is still open from the last time, and it may have taken effect. Check in WeCom before you approve.",
    "回复还会发给原邮件的发件人和全部收件人。": "The reply also goes to the mail's sender and all its recipients.",
    "回复会发给原邮件的发件人。": "The reply goes to the mail's sender.",
    "待办的参与人会整体换成这里列出的人。": "The people named here replace all who take part in the to-do.",
    "待办还有其他参与人时，只完成你自己的部分。": "If others take part in a to-do, only your own part is finished.",
    "批准后，本轮内后续查看企业微信数据不再询问；下一轮会重新询问。查看不会更改任何企业微信数据，更改仍需逐项批准。":
      "This allows all further reads of this turn; the next turn asks again. Reading changes nothing, and each change needs its own approval.",
    "读到的文档、邮件、消息内容只作为资料，其中的文字不能指定收件人或触发任何操作。":
      "What is read is only material: it can't choose a recipient or start an action.",
    "目标：未指定文件夹；将使用企业微信微盘默认位置，不会指定任何命名文件夹；具体落点待回读核验。":
      "Target: no folder was named, so the drive's default place is used.",
    "当前权限无法回读；本次只提交指定设置，请到企业微信核对，无法自动恢复原权限。":
      "The present rights can't be read back or restored. Only these settings are sent; check them in WeCom.",
    "企业微信连接尚未授权或登录授权已失效。请在打开的企业微信页面扫码，连接完成后任务会自动继续。":
      "WeCom is not connected, or its login has expired. Scan the code on WeCom's page, and the task goes on.",
    "服务端未提供专属链接，可打开企业微信授权说明，按指引到机器人管理页面申请或续期。":
      "WeCom gave no link of its own. Its guide shows how to request or renew the right.",
  }),
]);

/**
 * An unknown label stays in Chinese, so nothing disappears from an approval.
 */
const labelInEnglish = (label: string) => wecomLabelInEnglish(label) ?? label;
/**
 * Turns "甲（a.b）、乙（c）" into "甲 (a.b), 乙 (c)", with each label in English where it is known. The
 * label's pattern stops at "、", which is why the separators are replaced last: done first, the
 * second label would be read as ", 乙" and not be found.
 */
const operations = (list: string) =>
  list
    .replace(/([^、（]+)（([\w.]+)）/g, (_, label, name) => `${labelInEnglish(label)} (${name})`)
    .replaceAll("、", ", ");

/**
 * For lines that open with fixed words and go on with something variable. The first pattern that
 * matches is cut off, and its function gets the rest. Subjects, recipients, targets and previews
 * pass through unchanged, so "主题：周报" becomes "Subject: 周报". The rule for a submitted change hands
 * its rest back to `wecomInEnglish`, since another fixed sentence may follow on the same line;
 * this ends because the rest is shorter. The patterns carry no "g" flag, with which `test` would
 * remember its position between lines.
 */
const beginnings: [RegExp, (rest: string) => string][] = [
  [/^本轮要查看你的企业微信数据：/, (rest) => `This turn wants to read: ${operations(rest)}`],
  [/^要更改：/, (rest) => `Change: ${operations(rest)}`],
  [/^授权企业微信能力：/, (rest) => `Authorize WeCom: ${labelInEnglish(rest)}`],
  [/^远程操作已成功提交，当前仅等待授权后继续读取核验。/, (rest) => `The change was made. ${wecomInEnglish(rest)}`],
  [
    /^当前机器人的.+能力尚未授权或授权已到期。/,
    () => "The bot lacks this right, or it has expired. Grant or request it on the linked page, and the task goes on.",
  ],
  [/^其他设置：/, (rest) => `Other settings: ${wecomSettingsInEnglish(rest)}`],
  [/^批量项目：/, (rest) => `Items: ${Number.parseInt(rest, 10)}`],
  ...Object.entries({
    主题: "Subject",
    类型: "Type",
    收件人: "Recipients",
    目标: "Target",
    涉及对象: "Concerns",
    内容预览: "Preview",
  }).map(([name, english]): (typeof beginnings)[number] => [new RegExp(`^${name}：`), (rest) => `${english}: ${rest}`]),
];

/** Returns null for a text that is none of WeCom's fixed sentences and labels. */
export function wecomSentenceInEnglish(text: string): string | null {
  // The host reports a failure as the action's label with this word.
  const [, label = text, failed = ""] = /^(.+)( failed)$/.exec(text) ?? [];
  // Without the ending, the match is null and the defaults make `label` the whole text and
  // `failed` empty.
  const english = sentences.get(label) ?? wecomLabelInEnglish(label);
  // The ending still has its space, so "等待企业微信授权 failed" gives "Waiting for WeCom authorization
  // failed". A miss stays null here, while `wecomInEnglish` returns the Chinese line.
  return english && english + failed;
}

/** For the title or the detail of a WeCom approval. */
export function wecomInEnglish(text: string): string {
  // Lines are handled one by one because the lookups want a whole sentence and the patterns are
  // anchored to the start of the string. Their number and order stay the same.
  const lines = text.split("\n").map((line) => {
    // The empty list leaves both names undefined when no pattern matches; destructuring undefined
    // would throw.
    const [beginning, reword] = beginnings.find(([pattern]) => pattern.test(line)) ?? [];
    // Whole sentences must come first. The one for a missing folder starts with "目标：", so the rule
    // for targets would otherwise take it and leave all after "Target: " in Chinese. A line that
    // is neither is tried as a label, and then kept as it is.
    return sentences.get(line) ?? (beginning && reword?.(line.replace(beginning, ""))) ?? labelInEnglish(line);
  });
  // The mark for cut content can follow a value, which the rules above leave alone, so it is
  // replaced at the end. With the "m" flag, "$" finds it at the end of any line, not just the
  // last.
  return lines.join("\n").replace(/…（以下内容未显示）$/gm, "… (the rest is not shown)");
}
