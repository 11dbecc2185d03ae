import type { DramaAssetRevision, PromptCorvantaAsset } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";

/**
 * Gives the project its own copy of a library record. The library may answer a known record for a new picture, and a
 * project with two revisions of one id could never be saved again.
 */
export function addRevision(project: DramaProjectDocument, record: PromptCorvantaAsset): DramaAssetRevision {
  const held = project.assetRevisions.find(({ id }) => id === record.id);
  if (held) return held;
  const { libraryDeletedAt, ...revision } = copyPlainData(record);
  project.assetRevisions.push(revision);
  return revision;
}
