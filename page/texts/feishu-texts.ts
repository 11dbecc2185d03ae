/*
 * Rewords the host's Chinese lines about a new Feishu document. The link is made first, in either
 * language; English then runs each line through the table, and a line without an entry stays as it
 * is.
 */
import { currentLanguage } from "./texts.ts";

/**
 * The patterns that begin with a colon are anchored only at the end, so an error code before it is
 * kept.
 */
const inEnglish: readonly [chinese: RegExp, english: string][] = [
  [/^已创建：/, "Created: "],
  [
    /^回读或内容尚未确认，请打开已有链接核对，不要重复创建。$/,
    "Its text could not be confirmed. Open the link to check it, and don't create it again.",
  ],
  [
    /：飞书文档权限不足，本次未发送创建请求，未创建文档。请完成文档授权后重新提交。$/,
    ": Feishu has not allowed access to documents, so nothing was sent. Allow it, then ask again.",
  ],
  [
    /：飞书账号已变化，本次未发送创建请求，未创建文档。请在当前账号下重新提交。$/,
    ": Another Feishu account is signed in now, so nothing was sent. Ask again to create it there.",
  ],
  [
    /：飞书未连接或授权未完成，本次未发送创建请求，未创建文档。请检查网络和飞书连接后重新提交。$/,
    ": Feishu is not connected or not authorized, so nothing was sent. Check your network and the connection, then ask again.",
  ],
  [
    /：无法确认创建结果，请先到飞书核对，不要重复创建。$/,
    ": The document may have been created. Check Feishu before you create it again.",
  ],
];

/** What the host has written into the thread about a new Feishu document, in the user's language and with its link. */
export function feishuResultText(text: string): string {
  // The m flag lets the address line stand anywhere in the text, but the address must fill the
  // rest of that line.
  const lines = text.replace(/^(已创建：)(https:\S+)$/m, "$1[$2]($2)").split("\n");
  if (currentLanguage() === "zh-CN") return lines.join("\n");
  // Split into lines because the patterns have no m flag: their ^ and $ mean the ends of one line.
  return lines.map((line) => inEnglish.reduce((reworded, wording) => reworded.replace(...wording), line)).join("\n");
}
