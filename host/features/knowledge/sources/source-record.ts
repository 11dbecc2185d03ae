import { extname } from "node:path";
import type { SourceNotice } from "../../../../shared/knowledge/notices.ts";
import type {
  LlmWikiRemoteSourceProvenance,
  LlmWikiWecomSourceProvenance,
  SourceFacts,
} from "../../../../shared/knowledge/sources.ts";
import { needsReview } from "../conversion/source-quality.ts";
import { slugForArticle } from "../vault/article-id.ts";
import { contentDigest } from "../vault/vault-files.ts";

export interface FeishuProvenance extends Omit<LlmWikiRemoteSourceProvenance, "embeddedResourceKinds"> {
  resourceToken: string;
  wikiNodeToken: string | null;
  embeddedResources: { kind: string }[];
}

/** One imported file, or a document or meeting that another feature has staged. */
export interface KnowledgeSourceRecord extends SourceFacts {
  remoteSource?: FeishuProvenance;
  wecomSource?: LlmWikiWecomSourceProvenance;
  /** Of a meeting: the id proposed for its article. */
  suggestedArticleId?: string;
  /** Of a meeting: the article of an earlier version, which the next promotion replaces. */
  previousArticleId?: string | null;
  /** Of a promoted source that has changed or lost its article: the id that the next promotion writes to. */
  ownArticleId?: string;
}

type FileFacts = Pick<SourceFacts, "sourceId" | "originalPath" | "originalName" | "extension" | "sha256" | "sizeBytes">;

const refusals: [RegExp, SourceNotice["code"]][] = [
  [/^\.doc$/, "old_word"],
  [/^\.ppt$/, "old_powerpoint"],
  [/^\.xls$/, "old_excel"],
  [/^\.(?:png|jpe?g|gif|svg|webp|bmp|tiff?|heic)$/, "picture"],
];

/** The article that the source has, or had before it changed. */
export const articleIdOfSource = (record: KnowledgeSourceRecord): string | undefined =>
  record.promotedArticleId ?? record.ownArticleId;

export const withoutExtension = (name: string): string => name.slice(0, name.length - extname(name).length);

/** The digits come first: promotion tells articles of the same name apart by the start of this id. */
export function buildSourceId(date: string, name: string, sha256: string): string {
  return `${contentDigest(`${date}\n${name}\n${sha256}`).slice(0, 16)}-${slugForArticle(name)}`;
}

/** The record of a file that nothing converts. */
export function createBaseRecord(file: FileFacts, now: string): KnowledgeSourceRecord {
  return {
    ...file,
    status: "unsupported",
    converter: null,
    converterVersion: null,
    normalizedPath: null,
    assetDir: null,
    quality: needsReview(refusalOf(file.extension)),
    createdAt: now,
    updatedAt: now,
    promotedArticleId: null,
  };
}

function refusalOf(extension: string): SourceNotice {
  const code = refusals.find(([extensions]) => extensions.test(extension))?.[1];
  return code ? { code } : { code: "unsupported", values: { extension: extension || "file" } };
}
