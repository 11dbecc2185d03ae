// What the user has the system do; when that fails, a notice says so.

import { showToast } from "../controls/floating/toasts.ts";
import { t } from "../texts/shell-texts.ts";

/** False when the system didn't take the text. */
export async function copyToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

export async function copyWithNotice(text: string): Promise<void> {
  if (await copyToClipboard(text)) showToast(t("copied"), "positive");
  else showToast(t("copyFailed"), "danger");
}

export async function revealFolder(path: string): Promise<void> {
  if (path === "") return;
  const isShown = await corvantaApi.revealWorkspaceInExplorer(path).catch(() => false);
  if (!isShown) showToast(t("revealFailed"), "danger");
}
