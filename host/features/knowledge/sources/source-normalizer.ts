/*
 * Imports the user's files one after another: each is measured, converted to Markdown if an
 * adapter exists for its extension, and described by a record in the source manifest. Runs wait
 * for each other, since they share one converter. Within a run the records gather in memory and
 * are written in batches, with a last one at the end. The earlier record of the same path decides
 * whether a file's text is reused, its id is kept and its old artifacts are removed.
 */
import { existsSync } from "node:fs";
import { mkdir, stat } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { nowIso } from "../../../core/clock.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { isReadableSize } from "../conversion/adapter.ts";
import { findAdapter, type SourceAdapter } from "../conversion/adapter-table.ts";
import { Converter } from "../conversion/converter.ts";
import { failedBy, SourceFailure } from "../conversion/source-quality.ts";
import { firstFreeName } from "../vault/article-id.ts";
import { collectInputFiles } from "./collect-files.ts";
import { followMovedFiles } from "./moved-files.ts";
import { removeSourceNormalizerArtifacts, renderNormalizedHead } from "./normalized-file.ts";
import { readSourceManifest, type SourceManifest, sourcesFolder, updateSourceManifest } from "./source-manifest.ts";
import { articleIdOfSource, buildSourceId, createBaseRecord, type KnowledgeSourceRecord } from "./source-record.ts";
import type { WorkControl } from "./source-work.ts";

/** What a quit or a crash can lose of an import. Each recording writes the whole manifest. */
const RECORD_INTERVAL_MS = 1_000;

/**
 * Recorded instead of a SHA-256 when a file couldn't be measured or was too large to be worth
 * reading.
 */
const NO_DIGEST = "unavailable";

export interface NormalizerRun {
  manifest: SourceManifest;
  /** One for each file, in the order of processing. */
  records: KnowledgeSourceRecord[];
  /** How many files a stop has left. */
  remaining: number;
}

/** Turns the user's files into Markdown in the vault's source area. The files themselves are only read. */
export class SourceNormalizer {
  readonly #vaultDir: string;
  readonly #converter: Converter;
  readonly #inTurn = createSerialQueue();

  constructor(vaultDir: string, converter = new Converter()) {
    this.#vaultDir = vaultDir;
    this.#converter = converter;
  }

  /** A file that can't be converted gets a record that says why, and the run goes on. */
  normalizeSources(paths: readonly string[], control?: WorkControl): Promise<NormalizerRun> {
    // The converter is stopped even when the run fails. The queue keeps that from cutting off
    // conversions of the next run.
    return this.#inTurn(() => this.#run(paths, control).finally(() => this.#converter.stop()));
  }

  async #run(paths: readonly string[], { signal, onProgress }: Partial<WorkControl> = {}): Promise<NormalizerRun> {
    for (const folder of ["originals", "normalized", "assets", "failed"]) {
      await mkdir(join(sourcesFolder(this.#vaultDir), folder), { recursive: true });
    }
    const files = await collectInputFiles(paths);
    await followMovedFiles(this.#vaultDir, files);
    // Read only after followMovedFiles, so that earlier records are looked up by the paths it
    // leaves in the manifest.
    const { sources } = await readSourceManifest(this.#vaultDir);
    const earlierByPath = new Map(sources.map((record) => [record.originalPath, record]));
    const takenIds = new Set(sources.map(({ sourceId }) => sourceId));
    const records: KnowledgeSourceRecord[] = [];
    let recorded = 0;
    let recordedAt = performance.now();
    for (const path of files) {
      onProgress?.(records.length, files.length);
      // False before a file and null within one both end the loop. With ten files and a stop
      // during the fourth, three records are kept and seven files remain.
      const record = !signal?.aborted && (await this.#normalizeOne(path, earlierByPath.get(path), takenIds, signal));
      if (!record) break;
      // A new id depends on date, name and content but not on the folder. A second new copy of a
      // file in the same run would get the same id, and gets "-2" because the first is taken here.
      takenIds.add(record.sourceId);
      records.push(record);
      if (performance.now() - recordedAt < RECORD_INTERVAL_MS) continue;
      await this.#record(records.slice(recorded), earlierByPath);
      recorded = records.length;
      recordedAt = performance.now();
    }
    // Reached after a stop too, so that the files finished since the last batch are still
    // recorded.
    const manifest = await this.#record(records.slice(recorded), earlierByPath);
    return { manifest, records, remaining: files.length - records.length };
  }

  /**
   * The manifest is written before old artifacts are removed. In the other order, a crash in
   * between would leave records that point to deleted text.
   */
  async #record(
    records: readonly KnowledgeSourceRecord[],
    earlierByPath: ReadonlyMap<string, KnowledgeSourceRecord>,
  ): Promise<SourceManifest> {
    const manifest = await updateSourceManifest(this.#vaultDir, (present) => mergeRecords(present, records));
    for (const { originalPath, normalizedPath } of records) {
      const earlier = earlierByPath.get(originalPath);
      // A failed or unsupported file has no normalized path, so its earlier text goes too. Content
      // converted again under the same id has the same path and was simply overwritten.
      if (earlier && earlier.normalizedPath !== normalizedPath)
        await removeSourceNormalizerArtifacts(this.#vaultDir, earlier);
    }
    return manifest;
  }

  /** Null when the signal has stopped its conversion. */
  async #normalizeOne(
    originalPath: string,
    earlier: KnowledgeSourceRecord | undefined,
    takenIds: ReadonlySet<string>,
    signal?: AbortSignal,
  ): Promise<KnowledgeSourceRecord | null> {
    const now = nowIso();
    const originalName = basename(originalPath);
    const extension = extname(originalName).toLowerCase();
    // A new record starts without a promoted article, so the id is carried over here for the next
    // promotion to write to the same article.
    const ownArticleId = earlier && articleIdOfSource(earlier);
    const recordOf = (content: { sha256: string; sizeBytes: number }): KnowledgeSourceRecord => {
      // The same content keeps its id, even under a newer converter. Changed content gets a new
      // one, so its text doesn't overwrite the old file before the manifest has moved on.
      const sourceId =
        earlier?.sha256 === content.sha256
          ? earlier.sourceId
          : firstFreeName(buildSourceId(now.slice(0, 10), originalName, content.sha256), (id) => takenIds.has(id));
      const base = createBaseRecord({ sourceId, originalPath, originalName, extension, ...content }, now);
      return { ...base, ...(ownArticleId && { ownArticleId }) };
    };

    // Measuring can already fail, and the catch below needs a record with an id by then.
    let record = recordOf({ sha256: NO_DIGEST, sizeBytes: 0 });
    try {
      const adapter = findAdapter(extension);
      record = recordOf(await measure(originalPath, adapter));
      if (!adapter) return record;
      if (earlier?.sha256 === record.sha256 && this.#isReusable(earlier, adapter))
        return { ...earlier, status: "unchanged", updatedAt: now };
      // "changed" means that the path had a record before. The content may be the same, for
      // instance after a failed attempt or with another converter version.
      return await this.#convert({ ...record, status: earlier ? "changed" : "ready" }, adapter, signal);
    } catch (error) {
      // A stop isn't the file's failure: without a record the file counts as remaining, and its
      // earlier record stays as it was.
      if (signal?.aborted) return null;
      const failed: KnowledgeSourceRecord = { ...record, status: "failed", quality: failedBy(error) };
      await writeFileAtomic(
        join(sourcesFolder(this.#vaultDir), "failed", `${failed.sourceId}.json`),
        `${JSON.stringify(failed, null, 2)}\n`,
      );
      return failed;
    }
  }

  /** A flagged file is converted again, since as "unchanged" it could be promoted. */
  #isReusable(earlier: KnowledgeSourceRecord, adapter: SourceAdapter): boolean {
    const { converter, converterVersion, normalizedPath, quality } = earlier;
    const isSameConverter = converter === adapter.converter && converterVersion === adapter.converterVersion;
    // The text may have been deleted from the vault since, and then the file has to be converted
    // again.
    const hasText = normalizedPath !== null && existsSync(join(this.#vaultDir, normalizedPath));
    return isSameConverter && hasText && quality.status === "ready";
  }

  async #convert(
    base: KnowledgeSourceRecord,
    { converter, converterVersion }: SourceAdapter,
    signal?: AbortSignal,
  ): Promise<KnowledgeSourceRecord> {
    const { originalPath: filePath, originalName, extension, sourceId } = base;
    const { markdown, quality } = await this.#converter.convert({ filePath, originalName, extension }, signal);
    const status = quality.status === "needs-review" ? "needs-review" : base.status;
    const normalizedPath = `.sources/normalized/${sourceId}.md`;
    const record = { ...base, status, converter, converterVersion, normalizedPath, quality };
    // Written before the record is returned, so that the manifest doesn't name a text that isn't
    // there yet.
    await writeFileAtomic(join(this.#vaultDir, normalizedPath), [Buffer.from(renderNormalizedHead(record)), markdown]);
    return record;
  }
}

async function measure(path: string, adapter?: SourceAdapter): Promise<{ sha256: string; sizeBytes: number }> {
  const stats = await stat(path);
  if (!stats.isFile()) throw new SourceFailure({ code: "not_a_file" });
  // Reading gigabytes of a file that won't be converted would only hold up the import, and its stop.
  const isWorthReading = isReadableSize(stats.size) || adapter?.readsInParts;
  return { sha256: isWorthReading ? (await hashFile(path)).sha256 : NO_DIGEST, sizeBytes: stats.size };
}

/** While the run converted, an unchanged source may have been promoted or cleared: that is kept. */
function mergeRecords(
  present: readonly KnowledgeSourceRecord[],
  records: readonly KnowledgeSourceRecord[],
): KnowledgeSourceRecord[] {
  const byPath = new Map(records.map((record) => [record.originalPath, record]));
  // Suppose A is unchanged and B changed: A keeps its present fields with a new status and date,
  // while B is dropped here and its new record is appended below. An unchanged source that was
  // cleared meanwhile is in neither list and stays away.
  const kept = present.flatMap((source) => {
    const record = byPath.get(source.originalPath);
    if (!record) return [source];
    return record.status === "unchanged" ? [{ ...source, status: record.status, updatedAt: record.updatedAt }] : [];
  });
  return [...kept, ...records.filter(({ status }) => status !== "unchanged")];
}
