/*
 * Tries to show a prepared editable copy, first through the default program for its path, then
 * through `openPageFile`. The result is always built from the given preparation, so the session's
 * paths survive every outcome and only the opening fields differ.
 */
import type { HtmlStudioPreparation } from "../../../../shared/publishing/html-studio.ts";
import type { HostDesktop } from "../../../host-desktop.ts";

const noProgram = "No default application opened the file";
const noBrowser = "No browser opened its address";

/** Never throws: the session's files are there whether or not they could be shown. */
export async function openEditableCopy(
  desktop: Pick<HostDesktop, "openPath" | "openPageFile">,
  prepared: HtmlStudioPreparation,
): Promise<HtmlStudioPreparation> {
  const opened = { ...prepared, status: "opened", opened: true } as const;
  if (await desktop.openPath(prepared.editableHtmlPath)) return { ...opened, opener: "path" };
  if (await desktop.openPageFile(prepared.editableHtmlPath))
    return { ...opened, opener: "address", openError: noProgram };
  // With both ways exhausted, status, `opened` and `opener` stay as they were prepared.
  return { ...prepared, openError: `${noProgram}; ${noBrowser}` };
}
