// Keeps the text of a WeCom document among the sources of the knowledge base.
import { mkdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { nowIso } from "../../../core/clock.ts";
import { isProcessRunning } from "../../../core/programs/process-tree.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { sourcesFolder, updateSourceManifest } from "../../knowledge/sources/source-manifest.ts";
import { articleIdOfSource, type KnowledgeSourceRecord } from "../../knowledge/sources/source-record.ts";
import { ensure } from "../errors.ts";
import { digestOf, type Json, parseJson } from "../json.ts";

export interface WecomSourceInput {
  /** The fingerprint of the account. */
  account: string;
  /** The document's link or id, with "#" and a page's id if one page was read. */
  resource: string;
  title: string;
  content: string;
  revision?: number;
  coverage: { complete: boolean; pagesRead: number; pagesAvailable: number; warnings?: string[] };
}

export interface WecomSourceRecord extends Omit<WecomSourceInput, "account" | "revision"> {
  provider: "wecom";
  sourceId: string;
  /**
   * Null if the input has none, so the field stays in the stored JSON, which would drop undefined.
   */
  revision: number | null;
  contentHash: string;
  capturedAt: string;
  /**
   * "ready" for the first snapshot of a source, later whether its content differs from the one
   * before.
   */
  status: "ready" | "unchanged" | "changed";
}

/**
 * Must exceed the time that any staging holds a lock, or another process would take over the lock
 * of one that still runs.
 */
const LONGEST_STAGING_MS = 60_000;

/**
 * Without this queue, a second staging would take the lock of a running one in the same process
 * for a leftover and delete it.
 */
const stagings = createSerialQueue();

/**
 * Stores the document twice: as a JSON snapshot, whose revision and hash the next staging
 * compares, and as a Markdown file that the manifest points to. The lock of the source is taken
 * first and that of the manifest within it, an order to keep wherever both are needed.
 */
export const stageWecomSource = (vaultDir: string, input: WecomSourceInput): Promise<WecomSourceRecord> =>
  stagings(async () => {
    // Depends on account and resource alone, so the same document finds its earlier snapshot while
    // another account's copy stays apart. The NUL marks the border: without it, "ab" with "c"
    // would give the same id as "a" with "bc".
    const sourceId = `wecom-${digestOf(`${input.account}\0${input.resource}`).slice(0, 32)}`;
    const folder = join(sourcesFolder(vaultDir), "wecom");
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const path = join(folder, `${sourceId}.json`);
    return withLockFile(`${path}.lock`, async () => {
      // Goes first because it can refuse the input, before the Markdown file and the manifest are
      // touched. The steps after it also run for unchanged content, which completes a staging that
      // broke off after its snapshot.
      const snapshot = await writeSnapshot(path, sourceId, input);
      // All sources share the manifest, so the lock of a single source wouldn't keep two processes
      // from updating it at once.
      await withLockFile(`${folder}-manifest.lock`, async () => {
        await writeFileAtomic(join(folder, `${sourceId}.md`), input.content, { mode: 0o600 });
        await updateSourceManifest(vaultDir, (sources) => {
          const earlier = sources.find((source) => source.sourceId === sourceId);
          return [...sources.filter((source) => source !== earlier), manifestRecord(snapshot, input.account, earlier)];
        });
      });
      return snapshot;
    });
  });

async function writeSnapshot(path: string, sourceId: string, input: WecomSourceInput): Promise<WecomSourceRecord> {
  const { title, resource, revision = null, content, coverage } = input;
  const earlier = await readSnapshot(path);
  // Compares only if both revisions are known. With 7 stored, a 5 is refused, while another 7 or
  // an input without a revision passes.
  const isStale = revision !== null && typeof earlier?.revision === "number" && earlier.revision > revision;
  ensure(!isStale, "WECOM_STALE_SOURCE");
  const contentHash = digestOf(content);
  // Looks at the content alone, so a new title or revision still counts as unchanged.
  const change = earlier?.contentHash === contentHash ? "unchanged" : "changed";
  const snapshot: WecomSourceRecord = {
    provider: "wecom",
    sourceId,
    title,
    resource,
    revision,
    content,
    contentHash,
    capturedAt: nowIso(),
    coverage,
    status: earlier ? change : "ready",
  };
  await writeFileAtomic(path, JSON.stringify(snapshot), { mode: 0o600 });
  return snapshot;
}

async function readSnapshot(path: string): Promise<Json | null> {
  // Only a missing file means that there is no earlier snapshot. One that is there but holds no
  // record stops the staging, since overwriting it would lose the revision to compare with.
  const text = await readFile(path, "utf8").catch(({ code }) => (code === "ENOENT" ? null : ""));
  if (text === null) return null;
  const snapshot = parseJson(text);
  ensure(isRecord(snapshot), "WECOM_SOURCE_INVALID");
  return snapshot;
}

function manifestRecord(
  { sourceId, resource, title, content, contentHash, status, coverage, revision, capturedAt }: WecomSourceRecord,
  account: string,
  earlier: KnowledgeSourceRecord | undefined,
): KnowledgeSourceRecord {
  // Taken from the earlier record, because the new one starts without a promoted article and would
  // lose the link to it.
  const ownArticleId = earlier && articleIdOfSource(earlier);
  return {
    sourceId,
    kind: "wecom",
    originalPath: resource,
    originalName: title,
    extension: ".md",
    sha256: contentHash,
    sizeBytes: Buffer.byteLength(content),
    status,
    converter: "wecom-cli",
    converterVersion: "1.3.0",
    normalizedPath: `.sources/wecom/${sourceId}.md`,
    assetDir: null,
    quality: { status: coverage.complete ? "ready" : "needs-review", warnings: coverage.warnings ?? [] },
    createdAt: earlier?.createdAt ?? capturedAt,
    updatedAt: capturedAt,
    promotedArticleId: null,
    // The next promotion replaces the source's article instead of adding a second one.
    ...(ownArticleId && { ownArticleId }),
    wecomSource: {
      provider: "wecom",
      bindingHash: digestOf(account),
      canonicalUrl: resource,
      revisionId: revision,
      contentHash,
      capturedAt,
      complete: coverage.complete,
    },
  };
}

/**
 * The stagings of this process take turns, so a lock with its id, or with that of a dead one, was left by a crash. After
 * a restart of the machine that id may be a stranger's, but no staging takes as long as that.
 */
async function withLockFile<Result>(path: string, work: () => Promise<Result>): Promise<Result> {
  const holder = await readFile(path, "utf8").catch(() => null);
  const isOld = await stat(path).then(
    ({ mtimeMs }) => Date.now() - mtimeMs > LONGEST_STAGING_MS,
    () => false,
  );
  // A lock that can't be read is left alone, and if it exists, the write below reports it as busy.
  if (holder !== null && (isOld || !isOtherProcess(Number(holder)))) await rm(path, { force: true });
  // The "wx" flag fails if the file exists, so of two processes that both found no lock, one gets
  // it and the other gets WECOM_SOURCE_BUSY.
  await writeFile(path, String(process.pid), { flag: "wx", mode: 0o600 }).catch((error) => {
    throw error.code === "EEXIST" ? new Error("WECOM_SOURCE_BUSY") : error;
  });
  return work().finally(() => rm(path, { force: true }));
}

/**
 * A text that is no number becomes NaN, which isn't above 0, so a lock without a usable id counts
 * as left over.
 */
const isOtherProcess = (pid: number) => pid > 0 && pid !== process.pid && isProcessRunning(pid);
