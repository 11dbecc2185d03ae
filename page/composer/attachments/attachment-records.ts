// From paths, file objects and drag data to attachment records, which the host makes where it can.
import { displayNameForPath } from "../../../shared/paths.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { showToast } from "../../controls/floating/toasts.ts";
import { defineTexts } from "../../texts/texts.ts";
import {
  normalizeAttachmentPath,
  parsePlainWindowsPaths,
  pathsFromFileUriText,
  uniqueByPath,
} from "./attachment-paths.ts";

const t = defineTexts({
  empty: { "zh-CN": "空文件未添加：{names}", "en-US": "Empty files were not attached: {names}" },
});

type Source = PromptAttachmentSnapshot["source"];
type Attachments = Promise<PromptAttachmentSnapshot[]>;

/** A record made without looking at the file. */
export function createPromptAttachment(givenPath: string, source: Source): PromptAttachmentSnapshot {
  const path = normalizeAttachmentPath(givenPath);
  const id = `${source}-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`;
  return { id, name: displayNameForPath(path), path, kind: kindOfPath(path), source, mimeType: null, size: null };
}

function kindOfPath(path: string): PromptAttachmentSnapshot["kind"] {
  if (/[\\/]$/.test(path)) return "directory";
  return /\.(png|jpe?g|gif|webp|bmp|svg)$/i.test(path) ? "image" : "file";
}

export async function resolveComposerAttachmentsByPaths(givenPaths: readonly string[], source: Source): Attachments {
  const paths = givenPaths.map(normalizeAttachmentPath).filter((path) => path !== "");
  if (paths.length === 0) return [];
  try {
    return await corvantaApi.resolveComposerAttachments(paths, source);
  } catch {
    // The paths still go with the prompt, without size and preview.
    return paths.map((path) => createPromptAttachment(path, source));
  }
}

/** Files that have no path on disk are uploaded to the host. */
export async function attachmentsFromFileList(files: Iterable<File>, source: Source): Attachments {
  const located = await Promise.all(
    [...files].map(async (file) => ({ file, path: await corvantaApi.getPathForFile(file) })),
  );
  const resolved = await resolveComposerAttachmentsByPaths(
    located.map(({ path }) => path),
    source,
  );
  const pathless = located.filter(({ path }) => path === "");
  if (pathless.length === 0) return resolved;
  const uploads = await Promise.all(
    pathless.map(async ({ file }) => ({
      name: file.name || "attachment",
      mimeType: file.type || null,
      bytes: new Uint8Array(await file.arrayBuffer()),
    })),
  );
  // The host skips them.
  const emptyNames = uploads.filter(({ bytes }) => bytes.length === 0).map(({ name }) => name);
  if (emptyNames.length > 0) showToast(t("empty", { names: emptyNames.join(", ") }), "warning");
  return uniqueByPath([...resolved, ...(await corvantaApi.materializeComposerAttachments(uploads, source))]);
}

/** The disk paths of the data's file items. */
export async function extractFilePathsFromDataTransfer(data: DataTransfer): Promise<string[]> {
  const files = [...data.files, ...[...data.items].flatMap((item) => item.getAsFile() ?? [])];
  const paths = await Promise.all(files.map((file) => corvantaApi.getPathForFile(file)));
  return paths.filter((path) => path !== "");
}

export async function attachmentsFromDataTransfer(data: DataTransfer | null, source: Source): Attachments {
  if (!data) return [];
  // The data can be read only until the event's handler first waits.
  const files = [...data.files];
  const [uriList, text] = [data.getData("text/uri-list"), data.getData("text/plain")];
  const itemPaths = files.length === 0 ? await extractFilePathsFromDataTransfer(data) : [];
  const paths = [...itemPaths, ...pathsFromFileUriText(uriList), ...parsePlainWindowsPaths(text)];

  const offersNothing = files.length === 0 && paths.length === 0 && `${uriList}${text}`.trim() === "";
  if (offersNothing && source === "drop") return handlePasteClipboardFileFallback();
  return uniqueByPath([
    ...(await attachmentsFromFileList(files, source)),
    ...(await resolveComposerAttachmentsByPaths(paths, source)),
  ]);
}

/** The files that the system's clipboard holds, which a page's own paste data may not show. */
export async function handlePasteClipboardFileFallback(): Attachments {
  try {
    return await corvantaApi.readClipboardFileAttachments();
  } catch {
    // Asked on every paste of text too, which must not fail for it.
    return [];
  }
}
