/*
 * Writes the head of a converted text, reads such a file back and deletes what a record has left
 * in the vault. The front matter carries fields of the record itself, from which the list of
 * documents can be made anew. The paths stored in a record go through one check before they are
 * read or deleted, so a path that leads out of the vault is treated as if there were none.
 */
import { readFile, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { type FrontMatterDocument, readFrontMatter, writeFrontMatter } from "../../../core/front-matter.ts";
import { isInside } from "../../../core/path-identity.ts";
import { NORMALIZER, NORMALIZER_VERSION } from "../conversion/adapter-table.ts";
import { type KnowledgeSourceRecord, withoutExtension } from "./source-record.ts";

export const NORMALIZED_SOURCE_NOTICE =
  "> This file is a normalized source. It is not a final DOZ Ariz article until promoted.";

/** All of the normalized file that comes before the converted text. */
export function renderNormalizedHead(record: KnowledgeSourceRecord): string {
  // The extension loses its dot, so ".pdf" is written as "pdf". An empty one becomes "unknown",
  // since a rebuild drops a head whose source_type is blank.
  return writeFrontMatter({
    data: {
      source_id: record.sourceId,
      source_name: record.originalName,
      source_type: record.extension.slice(1) || "unknown",
      source_sha256: record.sha256,
      original_path: record.originalPath,
      normalized_at: record.updatedAt,
      normalizer: NORMALIZER,
      normalizer_version: NORMALIZER_VERSION,
      quality_status: record.quality.status,
      llm_wiki_role: "normalized_source",
      promoted_article_id: record.promotedArticleId,
    },
    body: `# ${withoutExtension(record.originalName)}\n\n${NORMALIZED_SOURCE_NOTICE}\n\n`,
  });
}

/** The body comes without the title line and the notice. */
export async function readNormalizedFile(
  vaultDir: string,
  { kind, sourceId, normalizedPath }: KnowledgeSourceRecord,
): Promise<FrontMatterDocument> {
  const path = pathInVault(vaultDir, normalizedPath);
  if (!path) throw new Error(`${kind ?? "file"} source ${sourceId} missing normalizedPath`);
  const { data, body } = readFrontMatter(await readFile(path, "utf8"));
  // The pattern has no g or m flag, so it takes only a heading at the very start. A "# Plan" that
  // belongs to the converted text stands after the notice and stays.
  return {
    data,
    body: body
      .replace(/^\s*# .*/, "")
      .replace(NORMALIZED_SOURCE_NOTICE, "")
      .trim(),
  };
}

/**
 * basename drops folder parts of the id, so "a/b" leads to b.json in the same folder.
 */
export const taggingPath = (vaultDir: string, sourceId: string): string =>
  join(vaultDir, ".sources", "taggings", `${basename(sourceId)}.json`);

export async function removeSourceNormalizerArtifacts(
  vaultDir: string,
  { sourceId, normalizedPath, assetDir }: KnowledgeSourceRecord,
): Promise<void> {
  await rm(taggingPath(vaultDir, sourceId), { force: true }).catch(() => {});
  for (const stored of [normalizedPath, assetDir]) {
    const path = pathInVault(vaultDir, stored);
    // A file that stays behind does no harm, since no record names it any more.
    if (path) await rm(path, { recursive: true, force: true }).catch(() => {});
  }
}

/** Null for a path that leads to the vault itself or out of it. */
function pathInVault(vaultDir: string, stored: string | null): string | null {
  // For null, join gives the vault folder itself. Without the second test, clearing a record that
  // has no assetDir would delete the whole vault.
  const path = join(vaultDir, stored ?? "");
  return isInside(path, vaultDir) && !isInside(vaultDir, path) ? path : null;
}
