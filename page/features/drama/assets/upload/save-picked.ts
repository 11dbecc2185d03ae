import type { DramaAssetKind } from "../../../../../shared/drama/asset-records.ts";
import { displayNameForPath } from "../../../../../shared/paths.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { refreshQuietly } from "../lists.ts";
import { type AssetLibrary, whileBusy } from "../state.ts";
import { t } from "./texts.ts";

/** What the user has entered to save files as assets. */
export interface AssetUpload {
  /** Paths, in the order of the file picker. Those that have been saved leave it. */
  picked: string[];
  name: string;
  kind: DramaAssetKind;
  status: string;
}

/** What the library takes, by the extension of the file. */
const mimeTypes: Readonly<Record<string, string>> = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  webp: "image/webp",
  gif: "image/gif",
  mp4: "video/mp4",
  mov: "video/quicktime",
};

export function mimeTypeOf(path: string): string | undefined {
  const extension = /\.([^.]*)$/.exec(displayNameForPath(path))?.[1]?.toLowerCase() ?? "";
  return Object.hasOwn(mimeTypes, extension) ? mimeTypes[extension] : undefined;
}

/** Saves the picked files one after another. Resolves to true if all of them have been saved. */
export async function savePicked(library: AssetLibrary, upload: AssetUpload): Promise<boolean> {
  const refusal = refusalOf(library, upload);
  if (refusal) {
    upload.status = refusal;
    return false;
  }
  let saved = 0;
  let isDone = false;
  await whileBusy(library, async () => {
    const files = [...upload.picked];
    const name = upload.name.trim();
    try {
      for (const [index, path] of files.entries()) {
        if (!library.alive) return;
        upload.status = t("saving", { position: index + 1, count: files.length });
        library.render();
        await saveFile(library, path, displayName(path, name, files.length > 1), upload, () => saved++);
      }
      await refreshQuietly(library);
      library.status = t(library.project === undefined ? "saved" : "savedInProject", { count: saved });
      upload.status = "";
      upload.name = "";
      isDone = true;
    } catch (error) {
      if (!library.alive) return;
      upload.status = (saved > 0 ? t("partly", { count: saved }) : "") + dramaAuthoringErrorMessage(error);
      await refreshQuietly(library);
    }
  });
  return isDone;
}

function refusalOf({ api }: AssetLibrary, { picked }: AssetUpload): string | undefined {
  if (picked.length === 0) return t("none");
  if (!api.createPromptCorvantaDramaAsset) return t("noService");
  return picked.every(mimeTypeOf) ? undefined : t("unsupported");
}

async function saveFile(
  { api, project }: AssetLibrary,
  path: string,
  name: string,
  upload: AssetUpload,
  onSaved: () => void,
): Promise<void> {
  const { id } = await api.createPromptCorvantaDramaAsset!({
    // Only what names the format: "v1.2 hero" and "v1.3 villain" are no revisions of one asset.
    assetId: mimeTypeOf(name) ? name.replace(/\.[^.]+$/, "") : name,
    name,
    kind: upload.kind,
    uri: path,
    mimeType: mimeTypeOf(path)!,
    source: { kind: "upload", path },
  });
  onSaved();
  upload.picked = upload.picked.filter((picked) => picked !== path);
  if (project === undefined) return;
  if (!api.attachPromptCorvantaDramaAsset) throw new Error(t("notAttached"));
  // Which shots refer to it is chosen on the canvas: each reference changes what their next clips look like.
  await api.attachPromptCorvantaDramaAsset({ projectId: project, assetRevisionId: id, referenceAllShots: false });
}

function displayName(path: string, name: string, isOneOfSeveral: boolean): string {
  const file = displayNameForPath(path);
  if (name === "") return file;
  return isOneOfSeveral ? `${name} · ${file}` : name;
}
