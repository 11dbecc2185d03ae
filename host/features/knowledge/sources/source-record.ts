import { extname } from "node:path";
import type {
  LlmWikiRemoteSourceProvenance,
  LlmWikiWecomSourceProvenance,
  SourceFacts,
} from "../../../../shared/knowledge/sources.ts";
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
  /** Of a file that has changed since it was promoted: its article, which the next promotion updates. */
  ownArticleId?: string;
}

type FileFacts = Pick<SourceFacts, "sourceId" | "originalPath" | "originalName" | "extension" | "sha256" | "sizeBytes">;

const imageAdvice = "图片或扫描件暂时不能直接读取，请先 OCR 成可复制文字。";
const unsupportedWarnings: [RegExp, string][] = [
  [/^\.doc$/, "旧版 Word .doc 暂不支持，请另存为 .docx 后再导入。"],
  [/^\.ppt$/, "旧版 PowerPoint .ppt 暂不支持，请另存为 .pptx 后再导入。"],
  [/^\.xls$/, "旧版 Excel .xls 暂不支持，请另存为 .xlsx 或 .csv 后再导入。"],
  [/^\.(?:png|jpe?g|gif|svg|webp|bmp|tiff?|heic)$/, imageAdvice],
];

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
    quality: { status: "needs-review", warnings: [buildUnsupportedWarning(file.extension)] },
    createdAt: now,
    updatedAt: now,
    promotedArticleId: null,
  };
}

function buildUnsupportedWarning(extension: string): string {
  const warning = unsupportedWarnings.find(([extensions]) => extensions.test(extension))?.[1];
  return warning ?? `${extension || "file"} 暂时不能整理，请先转成 .txt/.md/.csv/.docx/.pptx/.xlsx 或文本层 PDF。`;
}
