import { isUtf8 } from "node:buffer";
import { constants, existsSync } from "node:fs";
import { copyFile, lstat, realpath } from "node:fs/promises";
import { dirname } from "node:path";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { HtmlStudioPreview, HtmlStudioSavedEdit } from "../../../../shared/publishing/html-studio.ts";
import { isText } from "../../../../shared/rules.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { ProjectFileRefusal } from "../../../permissions/security/project-files.ts";
import { firstFreeName } from "../../knowledge/vault/article-id.ts";
import { unlessMissing } from "../../knowledge/vault/vault-files.ts";
import { editedCopyOf, originalOf } from "../site/edited-copy.ts";
import { hasMoreElements } from "./element-count.ts";
import { acceptedSourcePath } from "./source-rule.ts";

/** Replaced pictures are part of a saved page, so it can be large. */
const mostBytes = 128 * 1024 * 1024;

/** More would hold the window for minutes, and can take all of its memory. */
const mostElements = 200_000;

const refusals: Partial<Record<ProjectFileRefusal | "too_many_elements", Record<Language, string>>> = {
  guarded: {
    "zh-CN": "安全中心的文件规则保护着这个文件",
    "en-US": "The file rules of the Security Center protect this file",
  },
  too_large: {
    "zh-CN": "HTML Studio 最多打开 128 MB 的页面",
    "en-US": "HTML Studio opens pages of up to 128 MB",
  },
  too_many_elements: {
    "zh-CN": "页面内容过多，HTML Studio 最多打开含 20 万个元素的页面",
    "en-US": "The page holds too much: HTML Studio opens pages of up to 200,000 elements",
  },
};

export async function readHtmlStudioPreviewDocument(
  host: CorvantaBackendHost,
  sourcePath: string,
): Promise<Pick<HtmlStudioPreview, "sourceHtmlPath" | "html">> {
  const sourceHtmlPath = acceptedSourcePath(sourcePath);
  // A link that is named like a page can lead to any file.
  const realPath = acceptedSourcePath(await realpath(sourceHtmlPath));
  const { bytes, refusal } = await host.readProjectFile(dirname(realPath), realPath, mostBytes);
  const refuse = (reason: keyof typeof refusals) =>
    new Error(`${refusals[reason]?.[host.preferences.language] ?? "Unable to read HTML source"}: ${sourceHtmlPath}`);
  if (refusal) throw refuse(refusal);
  if (await hasMoreElements(bytes, mostElements)) throw refuse("too_many_elements");
  // Any other encoding would be saved full of replacement characters.
  if (!isUtf8(bytes)) throw new Error(`HTML Studio only supports pages saved as UTF-8: ${sourceHtmlPath}`);
  return { sourceHtmlPath, html: bytes.toString() };
}

export interface EditedPage {
  path: string;
  /** Of the text that the editor began with or last saved. */
  digest: string;
  /** When that was written. */
  writtenAt: number;
}

/** An edited copy that the new one doesn't continue is kept under another name. */
export async function saveHtmlStudioEditDocument(
  sourcePath: unknown,
  html: unknown,
  continued: EditedPage | null = null,
): Promise<Omit<HtmlStudioSavedEdit, "status" | "digest">> {
  // A build may have removed the copy that was saved last.
  const sourceHtmlPath = acceptedSourcePath(isText(sourcePath) ? originalOf(sourcePath.trim()) : sourcePath);
  if (typeof html !== "string" || !html.trim()) throw new Error("HTML Studio requires non-empty edited HTML.");
  const editableHtmlPath = editedCopyOf(sourceHtmlPath);
  const earlierHtmlPath = (await isContinued(editableHtmlPath, continued)) ? null : await keepEarlier(editableHtmlPath);
  // Replaces a link of that name instead of writing through it.
  await writeFileAtomic(editableHtmlPath, html);
  return { sourceHtmlPath, editableHtmlPath, ...(earlierHtmlPath && { earlierHtmlPath }) };
}

/** The agent or another editor may have changed the page meanwhile. */
export async function isContinued(path: string, continued: EditedPage | null): Promise<boolean> {
  if (path !== continued?.path) return false;
  return (await unlessMissing(hashFile(path)))?.sha256 === continued.digest;
}

async function keepEarlier(path: string): Promise<string | null> {
  if (!(await unlessMissing(lstat(path)))?.isFile()) return null;
  const stem = `${path.slice(0, -".html".length)}-earlier`;
  const earlierPath = `${firstFreeName(stem, (name) => existsSync(`${name}.html`))}.html`;
  await copyFile(path, earlierPath, constants.COPYFILE_EXCL);
  return earlierPath;
}
