import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { damageIn } from "../../../controls/damaged-picture.ts";

export type FilesApi = Pick<
  CorvantaApi,
  "getPathForFile" | "resolveComposerAttachments" | "materializeComposerAttachments"
>;

/** What the host can edit. */
const looksLikeImage = ({ path }: PromptAttachmentSnapshot) => /\.(?:png|jpe?g|webp|gif|bmp)$/i.test(path);

/**
 * The pictures among files that were dropped or picked, as files that the host can read. One that has no path on disk is
 * stored there first, under `unnamed` if it has no name either. Rejects with the name of a damaged one.
 */
export async function materializeImageFiles(
  api: FilesApi,
  files: readonly File[],
  unnamed: string,
): Promise<PromptAttachmentSnapshot[]> {
  if (files.length === 0) return [];
  const damage = await damageIn(files);
  if (damage) throw new Error(damage);
  const located = await Promise.all(
    files.map(async (file) => ({ file, path: (await api.getPathForFile(file)).trim() })),
  );
  const paths = located.map(({ path }) => path).filter((path) => path !== "");
  const resolved = paths.length > 0 ? await api.resolveComposerAttachments(paths, "drop") : [];
  const uploads = await Promise.all(
    located
      .filter(({ path }) => path === "")
      .map(async ({ file }) => ({
        name: file.name || unnamed,
        mimeType: file.type || null,
        bytes: new Uint8Array(await file.arrayBuffer()),
      })),
  );
  const materialized = uploads.length > 0 ? await api.materializeComposerAttachments(uploads, "drop") : [];
  return [...resolved, ...materialized].filter(looksLikeImage);
}
