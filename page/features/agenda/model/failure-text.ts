/*
 * Turns a caught failure of any type into one sentence, trying the most specific reading first: a
 * known Feishu or revision failure replaces the whole sentence, a disk failure is added to the
 * context, and other reasons are shown only if they look written for users.
 */
import { diskFailureIn, diskFailures } from "../../../../shared/text/disk-failures.ts";
import { feishuFailureText } from "../../../capabilities/connectors/feishu/failure-text.ts";
import { defineTexts } from "../../../texts/texts.ts";

const t = defineTexts({
  changedElsewhere: {
    "zh-CN": "该事项已在别处修改，请重新打开后再试。",
    "en-US": "This item was changed elsewhere. Open it again to continue.",
  },
  withReason: { "zh-CN": "{context}：{reason}", "en-US": "{context}: {reason}" },
  tryLater: { "zh-CN": "{context}，请稍后重试。", "en-US": "{context}. Try again later." },
});

const ofDisk = defineTexts(diskFailures);

/** One sentence for the user; `context` names what failed. */
export function formatAgendaErrorMessage(context: string, error: unknown): string {
  const message = error instanceof Error ? error.message : error;
  const reason = typeof message === "string" ? message.trim() : "";
  const known = feishuFailureText(reason) ?? (/agenda_revision_conflict/i.test(reason) ? t("changedElsewhere") : null);
  if (known) return known;
  const diskFailure = diskFailureIn(reason);
  if (diskFailure) return t("withReason", { context, reason: ofDisk(diskFailure) });
  // Chinese characters mark a reason as meant for users, unless it still carries the wrapper of a
  // remote call: "磁盘已满" is shown, "Error invoking remote method 'x': 磁盘已满" gives way to
  // `tryLater`.
  const isWrittenForUsers = /[\u3400-\u9fff]/.test(reason) && !/error invoking remote method/i.test(reason);
  return t(isWrittenForUsers ? "withReason" : "tryLater", { context, reason });
}
