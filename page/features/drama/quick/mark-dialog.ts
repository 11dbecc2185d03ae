import type { Dialog } from "../../../controls/floating/dialog.ts";

/** Names a dialog, and its main button if given, for the tutorial and for tests. */
export function markDialog<Answer extends string>({ form }: Dialog<Answer>, name: string, mainName?: string): void {
  const dialog = form.closest("dialog");
  dialog?.setAttribute(`data-drama-quick-${name}`, "");
  if (mainName) dialog?.querySelector(".actions > :last-child")?.setAttribute(`data-drama-quick-${mainName}`, "");
}
