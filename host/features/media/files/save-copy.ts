// Saves a generated file where the user wants it, never over another file.
import { basename, extname, join, parse } from "node:path";
import type { SavedMedia, SaveMediaRequest } from "../../../../shared/media/feed-media.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { SaveDialogOptions } from "../../../../shared/system/dialogs.ts";
import { realPathOf, statsOf } from "../../../core/path-identity.ts";

export interface SaveTools {
  language: Language;
  /** Returns null when the user cancels. */
  showSaveDialog(options: SaveDialogOptions): Promise<string | null>;
  /** Fails with "EEXIST" if the destination exists. */
  copyFile(source: string, destination: string): Promise<void>;
}

const TITLES = {
  image: { "zh-CN": "保存 4K 图片", "en-US": "Save image" },
  video: { "zh-CN": "保存视频", "en-US": "Save video" },
};
const IMAGE_EXTENSIONS = ["png", "jpg", "jpeg", "webp"];
const MAX_ATTEMPTS = 10_000;
const CANCELLED: SavedMedia = { filePath: null, cancelled: true };

const extensionOf = (path: string) => extname(path).slice(1).toLowerCase();

/** A project can put a pipe, or a link to a key, under a picture's name. A missing file is left for the copy to report. */
function isFileOfType(path: string, extensions: readonly string[]): boolean {
  const names = [path, realPathOf(path) ?? path];
  return names.every((name) => extensions.includes(extensionOf(name))) && statsOf(path)?.isFile() !== false;
}

export async function savePromptCorvantaImageFile(
  { sourcePath, suggestedName }: SaveMediaRequest,
  downloadsPath: string,
  { language, showSaveDialog, copyFile }: SaveTools,
): Promise<SavedMedia> {
  if (!isFileOfType(sourcePath, IMAGE_EXTENSIONS)) {
    throw new Error("Prompt Corvanta can only save PNG, JPG, or WebP images");
  }
  const chosen = await showSaveDialog({
    title: TITLES.image[language],
    startPath: join(downloadsPath, basename(suggestedName)),
    filters: [{ name: "Images", extensions: IMAGE_EXTENSIONS }],
    neverReplaces: true,
  });
  if (!chosen) return CANCELLED;
  return { filePath: await copyFileExclusively(sourcePath, chosen, copyFile, "image"), cancelled: false };
}

export async function savePromptCorvantaVideoFile(
  { sourcePath, suggestedName }: SaveMediaRequest,
  downloadsPath: string,
  { language, showSaveDialog, copyFile }: SaveTools,
): Promise<SavedMedia> {
  if (!isFileOfType(sourcePath, ["mp4"])) throw new Error("Prompt Corvanta can only save MP4 videos");
  const chosen = await showSaveDialog({
    title: TITLES.video[language],
    startPath: join(downloadsPath, `${parse(suggestedName).name || "prompt-corvanta-video"}.mp4`),
    filters: [{ name: "MP4 Video", extensions: ["mp4"] }],
    neverReplaces: true,
  });
  if (!chosen) return CANCELLED;
  const destination = extensionOf(chosen) === "mp4" ? chosen : `${chosen}.mp4`;
  return { filePath: await copyFileExclusively(sourcePath, destination, copyFile, "video"), cancelled: false };
}

/** Returns the path that was written: the destination, or the first free one of "name (2).png" and so on. */
async function copyFileExclusively(
  source: string,
  destination: string,
  copyFile: SaveTools["copyFile"],
  kind: "image" | "video",
): Promise<string> {
  const { dir, name, ext } = parse(destination);
  for (let attempt = 1; attempt <= MAX_ATTEMPTS; attempt++) {
    const candidate = attempt === 1 ? destination : join(dir, `${name} (${attempt})${ext}`);
    try {
      await copyFile(source, candidate);
      return candidate;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
  throw new Error(`Unable to find an available ${kind} filename`);
}
