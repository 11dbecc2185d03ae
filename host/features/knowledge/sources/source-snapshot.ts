// The page's view of the manifest. Its fields are named one by one, since a record may hold tokens of a remote service.
import { join } from "node:path";
import type {
  LlmWikiRemoteSourceProvenance,
  LlmWikiSourceEntry,
  LlmWikiSourceNormalizerSnapshot,
  LlmWikiWecomSourceProvenance,
  SourceStatus,
} from "../../../../shared/knowledge/sources.ts";
import { sourcesFolder } from "./source-manifest.ts";
import type { FeishuProvenance, KnowledgeSourceRecord } from "./source-record.ts";

/**
 * Counts the records by status and lists them with the latest update first. The dates are compared
 * as text, which gives the order of time only while they share one sortable format. The folder is
 * withheld as soon as a single record is of kind "feishu", even if the others are local files.
 * Sorting works on the mapped copy, so the caller's records keep their order.
 */
export function buildLlmWikiSourceNormalizerSnapshot(
  vaultDir: string,
  records: readonly KnowledgeSourceRecord[],
): LlmWikiSourceNormalizerSnapshot {
  const count = (wanted: SourceStatus) => records.filter(({ status }) => status === wanted).length;
  return {
    sourcesPath: records.some(({ kind }) => kind === "feishu") ? null : sourcesFolder(vaultDir),
    total: records.length,
    ready: count("ready"),
    unchanged: count("unchanged"),
    changed: count("changed"),
    unsupported: count("unsupported"),
    failed: count("failed"),
    needsReview: count("needs-review"),
    sources: records
      .map((record) => entryOf(vaultDir, record))
      .sort((one, other) => other.updatedAt.localeCompare(one.updatedAt)),
  };
}

/**
 * A new field of the record reaches the page only when it is added here; ownArticleId, for one, is
 * left out. Optional parts are spread in conditionally, so their keys are absent instead of
 * undefined, while the two article ids of a meeting become null.
 */
function entryOf(vaultDir: string, record: KnowledgeSourceRecord): LlmWikiSourceEntry {
  const { kind, remoteSource, wecomSource } = record;
  // The manifest holds paths relative to the vault and the page gets full ones, except for
  // "feishu" sources, whose paths are hidden.
  const shownPath = (path: string | null) => (path && kind !== "feishu" ? join(vaultDir, path) : null);
  return {
    sourceId: record.sourceId,
    originalPath: record.originalPath,
    originalName: record.originalName,
    extension: record.extension,
    sha256: record.sha256,
    sizeBytes: record.sizeBytes,
    status: record.status,
    converter: record.converter,
    converterVersion: record.converterVersion,
    normalizedPath: shownPath(record.normalizedPath),
    assetDir: shownPath(record.assetDir),
    quality: record.quality,
    createdAt: record.createdAt,
    updatedAt: record.updatedAt,
    promotedArticleId: record.promotedArticleId,
    ...(record.promotedArticleId && record.isUntagged && { isUntagged: true }),
    ...(kind && { kind }),
    ...(remoteSource && { remoteSource: projectLlmWikiRemoteSourceProvenance(remoteSource) }),
    ...(wecomSource && { wecomSource: projectLlmWikiWecomSourceProvenance(wecomSource) }),
    suggestedArticleId: record.suggestedArticleId ?? null,
    previousArticleId: record.previousArticleId ?? null,
  };
}

/**
 * Leaves out resourceToken and wikiNodeToken. Embedded resources shrink to their distinct kinds:
 * three entries of kinds a, a and b give [a, b].
 */
function projectLlmWikiRemoteSourceProvenance(source: FeishuProvenance): LlmWikiRemoteSourceProvenance {
  const { provider, resourceKind, canonicalUrl, revisionId, contentHash, capturedAt } = source;
  const embeddedResourceKinds = [...new Set(source.embeddedResources.map(({ kind }) => kind))];
  return { provider, resourceKind, canonicalUrl, revisionId, contentHash, capturedAt, embeddedResourceKinds };
}

/**
 * Copied field by field as well, so that extra properties on the stored object don't get through.
 */
function projectLlmWikiWecomSourceProvenance(source: LlmWikiWecomSourceProvenance): LlmWikiWecomSourceProvenance {
  const { bindingHash, canonicalUrl, revisionId, contentHash, capturedAt, complete } = source;
  return { provider: "wecom", bindingHash, canonicalUrl, revisionId, contentHash, capturedAt, complete };
}
