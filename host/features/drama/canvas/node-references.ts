import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import { PROMPT_CORVANTA_REFERENCE_MAX_BYTES } from "../../../../shared/media/reference-limits.ts";
import { isOneOf } from "../../../../shared/rules.ts";
import { statsOf } from "../../../core/path-identity.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { encodeReference } from "../../media/references/reference-image.ts";
import type { NodeInProject } from "./find-node.ts";

const isReferenceType = isOneOf(["image/png", "image/jpeg", "image/webp"]);

/** The pictures that the node is drawn from: its own assets, then those of the nodes that it refers to. */
export function referencesOfNode({ project, node }: NodeInProject): DramaAssetRevision[] {
  const revisions = new Map(project.assetRevisions.map((revision) => [revision.id, revision]));
  const ofNodes = node.referenceNodeIds.map((id) => {
    const other = project.canvas?.nodes.find((candidate) => candidate.id === id);
    const revisionId = other?.status === "succeeded" ? other.assetRevisionId : undefined;
    if (revisionId === undefined || !revisions.has(revisionId)) {
      const name = other?.title || id;
      throw new Error(`参考节点“${name}”尚未完成或结果已失效，请先生成该参考图后再生成当前画面。`);
    }
    return revisionId;
  });
  return [...new Set([...node.referenceAssetRevisionIds, ...ofNodes])].map((id) => {
    const revision = revisions.get(id);
    if (!revision) throw new Error("画布参考图必须属于当前项目。");
    const { name, mimeType, uri } = revision;
    if (!/^image\//i.test(mimeType)) throw new Error(`参考素材“${name}”不是图片，无法用于画布生图。`);
    if (!statsOf(uri)?.isFile()) throw new Error(`参考图“${name}”不存在，请重新导入或先生成该参考图。`);
    return revision;
  });
}

/**
 * The picture as a generation takes it. Generated pictures are far larger than a reference may be, so they are handed over
 * as smaller copies, each made once: the file of a revision never changes.
 */
export async function referenceFile({ id, uri, mimeType }: DramaAssetRevision, storageFile: string): Promise<string> {
  const { size } = await stat(uri);
  if (size < PROMPT_CORVANTA_REFERENCE_MAX_BYTES && isReferenceType(mimeType.toLowerCase())) return uri;
  const name = createHash("sha256").update(`${id}\0${uri}`).digest("hex").slice(0, 32);
  const copy = join(dirname(storageFile), "prompt-corvanta-canvas-references", `${name}.jpg`);
  if (!(statsOf(copy)?.size ?? 0))
    await writeFileAtomic(copy, await encodeReference(await readFile(uri), "画布参考图"));
  return copy;
}
