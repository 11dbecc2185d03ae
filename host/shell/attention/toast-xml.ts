// The documents from which Windows lays out a notification.
import type { NotificationCopy } from "./notification-copy.ts";

const entities: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&apos;" };

/**
 * One pass over the text, so the ampersand of an entity just put in is not escaped again: "a<b"
 * becomes "a&lt;b".
 */
const escapeXml = (text: string) => text.replace(/[&<>"']/g, (character) => entities[character]!);

/** Without buttons: a notification shows no command, so it only leads to the approval. */
export function taskAttentionApprovalToastXml(copy: NotificationCopy, iconUrl: string, openArgument: string): string {
  return toast(copy, iconUrl, openArgument, "");
}

/**
 * The button and the toast itself carry the same argument, so a click on either leads to the same
 * place.
 */
export function taskAttentionCompletionToastXml(copy: NotificationCopy, iconUrl: string, openArgument: string): string {
  const label = escapeXml(copy.actionLabel ?? "查看结果");
  const action = `<action content="${label}" activationType="foreground" arguments="${escapeXml(openArgument)}"/>`;
  return toast(copy, iconUrl, openArgument, `<actions>${action}</actions>`);
}

/**
 * The actions are put in as finished markup, so a caller must have escaped what they hold. The
 * other values are escaped here and must arrive raw.
 */
function toast({ title, body }: NotificationCopy, iconUrl: string, openArgument: string, actions: string): string {
  return [
    `<toast scenario="reminder" launch="${escapeXml(openArgument)}">`,
    `<visual><binding template="ToastGeneric">`,
    `<image placement="appLogoOverride" src="${escapeXml(iconUrl)}" hint-crop="circle"/>`,
    `<text>${escapeXml(title)}</text><text>${escapeXml(body)}</text>`,
    `</binding></visual>${actions}</toast>`,
  ].join("");
}
