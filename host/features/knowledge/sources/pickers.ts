/*
 * Lets the user choose files or a folder through the desktop's dialogs, and shows the sources
 * folder there. The dialog texts come from one table in two languages, read by the host's language
 * preference. The pickers only return the chosen paths and import nothing themselves.
 */
import { mkdir } from "node:fs/promises";
import { textReader } from "../../../../shared/text/texts.ts";
import { words } from "../../../../shared/text/words.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import { sourcesFolder } from "./source-manifest.ts";

const texts = {
  filesTitle: { "zh-CN": "选择要导入我的知识库的资料", "en-US": "Select files to import into My knowledge base" },
  filesButton: { "zh-CN": "导入资料", "en-US": "Import files" },
  commonFiles: { "zh-CN": "常见资料文件", "en-US": "Common documents" },
  allFiles: { "zh-CN": "所有文件", "en-US": "All files" },
  folderTitle: { "zh-CN": "选择要导入我的知识库的资料夹", "en-US": "Select a folder to import into My knowledge base" },
  folderButton: { "zh-CN": "导入资料夹", "en-US": "Import folder" },
};

/**
 * These stand without a dot, unlike the extension in a source record.
 */
const commonExtensions = words("md txt csv tsv json html htm zip doc docx pdf ppt pptx xlsx xls png jpg jpeg webp");

export function pickLlmWikiSourceFiles(host: CorvantaBackendHost): Promise<string[]> {
  // The language is passed as a function and the reader is made at each call, so a changed
  // preference takes effect in the next dialog.
  const t = textReader(texts, () => host.preferences.language);
  return desktopOf(host).chooseFiles({
    title: t("filesTitle"),
    buttonLabel: t("filesButton"),
    several: true,
    filters: [
      { name: t("commonFiles"), extensions: commonExtensions },
      { name: t("allFiles"), extensions: ["*"] },
    ],
  });
}

/**
 * Resolves to null when no folder was chosen.
 */
export function pickLlmWikiSourceFolder(host: CorvantaBackendHost): Promise<string | null> {
  const t = textReader(texts, () => host.preferences.language);
  return desktopOf(host).chooseFolder({ title: t("folderTitle"), buttonLabel: t("folderButton") });
}

/** Returns false when the desktop could not open it. */
export async function openLlmWikiSourcesFolder(host: CorvantaBackendHost): Promise<boolean> {
  const folder = sourcesFolder(host.knowledgeBaseVaultDir);
  // Nothing may have been imported yet, so the folder can be absent. With recursive set, one that
  // exists already is no error.
  await mkdir(folder, { recursive: true });
  return desktopOf(host).openPath(folder);
}
