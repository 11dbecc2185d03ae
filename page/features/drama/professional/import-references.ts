/*
 * Takes files from the host's picker to assets attached to a project, and returns the changed
 * project with the new asset ids in picking order. Binding those ids to a shot is left to the
 * caller.
 */
import type { DramaAssetRole } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument, DramaReferenceRole } from "../../../../shared/drama/project-records.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { mimeTypeOf } from "../assets/upload/save-picked.ts";
import { accept, type DramaWorkspace } from "../studio/workspace.ts";

const t = defineTexts({
  oneFrame: { "zh-CN": "每个帧位置请选择一张图片", "en-US": "Choose one picture for each frame" },
  notVideo: { "zh-CN": "请选择 MP4 或 MOV 视频", "en-US": "Choose MP4 or MOV videos" },
  notImage: { "zh-CN": "请选择 PNG、JPG 或 WebP 图片", "en-US": "Choose PNG, JPG or WebP pictures" },
});

const VIDEOS = ["video/mp4", "video/quicktime"];
const IMAGES = ["image/png", "image/jpeg", "image/webp"];

/** Lets the user pick files and puts them into the project, where a shot may refer to them. All are checked before the first. */
export async function importReferences(
  workspace: DramaWorkspace,
  project: DramaProjectDocument,
  role: DramaReferenceRole,
): Promise<{ project: DramaProjectDocument; assetIds: string[] }> {
  const { api } = workspace;
  // A path of unknown type gets "", which is in neither list of accepted types and is therefore
  // refused below.
  const files = (await api.pickPromptCorvantaDramaAssets()).map((path) => ({ path, mimeType: mimeTypeOf(path) ?? "" }));
  if (files.length > 1 && role.endsWith("_frame")) throw new Error(t("oneFrame"));
  const isVideo = role === "reference_video";
  const accepted = isVideo ? VIDEOS : IMAGES;
  // An empty choice passes, since every is true for an empty list. The loop then doesn't run, and
  // the project comes back as it was.
  if (!files.every(({ mimeType }) => accepted.includes(mimeType)))
    throw new Error(t(isVideo ? "notVideo" : "notImage"));

  const assetIds: string[] = [];
  let changed = project;
  // One file after the other, because each attachment answers with a whole project and the last
  // answer is the one returned. If the second of three files fails, the first stays imported and
  // accepted.
  for (const { path, mimeType } of files) {
    const { id } = await api.createPromptCorvantaDramaAsset({
      assetId: `shot-reference-${crypto.randomUUID()}`,
      name: displayNameForPath(path),
      kind: "subject",
      uri: path,
      mimeType,
      roles: [role.replace("_", "-") as DramaAssetRole],
      source: { kind: "upload", path },
    });
    // Only the shot whose slot was filled refers to it.
    changed = await api.attachPromptCorvantaDramaAsset({
      projectId: project.id,
      assetRevisionId: id,
      referenceAllShots: false,
    });
    accept(workspace, changed);
    assetIds.push(id);
  }
  return { project: changed, assetIds };
}
