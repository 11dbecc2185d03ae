/*
 * Looks through the folders directly inside the data folder and the storage root, and names those
 * that can't be written in a single dialog. The caller can replace the check of a path through
 * `canWrite`. If all can be written, no dialog appears.
 */
import { accessSync, constants, readdirSync } from "node:fs";
import { join } from "node:path";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import { textReader } from "../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const texts = {
  title: { "zh-CN": "有文件夹无法写入", "en-US": "Some folders can't be written" },
  message: {
    "zh-CN": "Corvanta 无法写入下面的文件夹。里面的内容仍可查看，但改动暂时不会保存。请恢复写入权限。",
    "en-US":
      "Corvanta can't write to the folders below. You can still see what they hold, but no change is saved for now. Make them writable again.",
  },
  goOn: { "zh-CN": "继续", "en-US": "Continue" },
};

/** Says at the start what would otherwise show only once something is lost. */
export async function tellOfUnwritableFolders(
  { dialogs }: Pick<DesktopRuntime, "dialogs">,
  host: CorvantaBackendHost,
  dataFolder: string,
  canWrite = isWritable,
): Promise<void> {
  const closed = (parent: string) => foldersIn(parent).filter((path) => !canWrite(path));
  const folders = closed(dataFolder);
  // A closed storage root already stands in the list, and naming its subfolders too would only
  // repeat the same trouble.
  if (!folders.includes(host.storageRoot)) folders.push(...closed(host.storageRoot));
  if (folders.length === 0) return;
  const t = textReader(texts, () => host.preferences.language);
  await dialogs.ask({ title: t("title"), message: t("message"), detail: folders.join("\n"), buttons: [t("goOn")] });
}

/**
 * Files and symbolic links are left out. A parent that doesn't exist makes this throw, so both
 * have to be there before the call.
 */
const foldersIn = (parent: string): string[] =>
  readdirSync(parent, { withFileTypes: true }).flatMap((entry) =>
    entry.isDirectory() ? join(parent, entry.name) : [],
  );

function isWritable(path: string): boolean {
  try {
    accessSync(path, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}
