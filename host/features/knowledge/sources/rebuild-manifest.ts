// The converted texts and the articles say nearly all that the list of documents does.
import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { isNonBlank, isTextList } from "../../../../shared/rules.ts";
import { readFrontMatter } from "../../../core/front-matter.ts";
import { readPart } from "../../../core/session-log/file-lines.ts";
import { findAdapter, NORMALIZER } from "../conversion/adapter-table.ts";
import { needsReview, ready } from "../conversion/source-quality.ts";
import { articleIdOfPath } from "../vault/article-id.ts";
import { statIfPresent } from "../vault/vault-files.ts";
import { createBaseRecord, type KnowledgeSourceRecord } from "./source-record.ts";

/**
 * The front matter stands at the top, so 16,384 bytes of each file are read instead of a whole
 * converted text. A head must end within them to be read in full.
 */
const headBytes = 16 * 1024;

/** The imported files; a document that another feature has staged comes back when it is imported again. */
export function rebuildSourceRecords(vaultDir: string): KnowledgeSourceRecord[] {
  // Maps each source id to the article that names it: an article with two source_ids gives two
  // entries. If two articles name one source, the one read later wins.
  const articles = new Map(
    headsIn(join(vaultDir, "70_Sources")).flatMap(({ path, data: { source_ids: ids } }) =>
      isTextList(ids) ? ids.map((id): [string, string] => [id, articleIdOfPath(vaultDir, path)]) : [],
    ),
  );
  return headsIn(join(vaultDir, ".sources", "normalized")).flatMap(({ data }): KnowledgeSourceRecord[] => {
    const { source_id: sourceId, source_name: originalName, source_type: type, source_sha256: sha256 } = data;
    const { original_path: originalPath, normalized_at: at, quality_status: quality, normalizer } = data;
    const texts = [sourceId, originalName, type, sha256, originalPath, at];
    // One blank or absent field drops the file, since its record could not be filled. Texts with
    // another normalizer are passed over too.
    if (normalizer !== NORMALIZER || !texts.every(isNonBlank)) return [];
    // The cast rests on the check above, and the names must keep the order of the list they are
    // taken from.
    const [id, name, extension, digest, path, convertedAt] = texts as string[];
    // The head holds the type without its dot, so "pdf" becomes ".pdf" again.
    const file = { originalPath: path!, originalName: name!, extension: `.${extension}`, sha256: digest! };
    // The size is not in the head. It is taken from the original file as it is now, or is 0 if
    // that is gone.
    const sizeBytes = statIfPresent(path!)?.size ?? 0;
    // Any other quality, even an unknown one, leads to needs-review.
    const isReady = quality === "ready";
    const { converter = null, converterVersion = null } = findAdapter(file.extension) ?? {};
    return [
      {
        ...createBaseRecord({ ...file, sourceId: id!, sizeBytes }, convertedAt!),
        status: isReady ? "ready" : "needs-review",
        converter,
        converterVersion,
        normalizedPath: `.sources/normalized/${id}.md`,
        quality: isReady ? ready() : needsReview(),
        promotedArticleId: articles.get(id!) ?? null,
      },
    ];
  });
}

function headsIn(folder: string): { path: string; data: Record<string, unknown> }[] {
  // A missing folder counts as empty. The names are relative and include subfolders, such as
  // "a/b.md".
  const names = existsSync(folder) ? readdirSync(folder, { recursive: true, encoding: "utf8" }) : [];
  return names
    .filter((name) => name.endsWith(".md"))
    .flatMap((name) => {
      const path = join(folder, name);
      try {
        return { path, data: readFrontMatter(readPart(path, 0, headBytes).toString()).data };
      } catch {
        // One more damaged file costs only itself.
        return [];
      }
    });
}
