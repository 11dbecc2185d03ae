/*
 * Turns a transcript into a summary by way of the model and files it in the source manifest. The
 * transcript is archived first, then summarized chunk by chunk and merged, with each answer kept
 * in a checkpoint from which a retry goes on. A last question looks for the day of the meeting.
 * Only then is the manifest updated, after a check that the summary to be replaced is still the
 * one seen at the start. Failures reject, and all but an abort during the model's work on the text
 * also leave a failed record.
 */
import { rm } from "node:fs/promises";
import { join } from "node:path";
import {
  MEETING_ARTICLE_ID_PREFIX,
  parseExtractedMeetingDate,
} from "../../../../shared/knowledge/meeting-article-id.ts";
import type { NewMeetingSummary } from "../../../../shared/meetings/records.ts";
import { isTimestamp } from "../../../../shared/rules.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { dayLabel } from "../../../../shared/text/time-labels.ts";
import { nowIso } from "../../../core/clock.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { readNormalizedFile } from "../../knowledge/sources/normalized-file.ts";
import { readSourceManifest, sourcesFolder, updateSourceManifest } from "../../knowledge/sources/source-manifest.ts";
import { buildSourceId, type KnowledgeSourceRecord } from "../../knowledge/sources/source-record.ts";
import { slugForArticle } from "../../knowledge/vault/article-id.ts";
import { contentDigest } from "../../knowledge/vault/vault-files.ts";
import { Refusal } from "../results.ts";
import { type Checkpoint, openCheckpoint } from "./checkpoint.ts";
import { MEETING_SUMMARY_CHUNK_CHARS, planSummaryChunks } from "./chunks.ts";
import {
  buildMeetingDateExtractionPrompt,
  buildMeetingSummaryPrompt,
  buildMergeSummariesPrompt,
  isHeldInChinese,
  noteOnGaps,
} from "./prompts.ts";
import { isReadySummary, originalPath, removeSummaryFiles, writeSummaryFile } from "./summary-file.ts";

/**
 * `index` counts from 1 up to `total`.
 */
export type Stage = { phase: "part"; index: number; total: number } | { phase: "merge" | "date" };

export interface SummaryInput {
  vaultDir: string;
  meetingDir: string;
  meetingName: string;
  startedAt: string;
  transcript: string;
  /** Some of the sound isn't in it. */
  hasGaps?: boolean;
  /**
   * Wins over the search by folder in `findReplaced`.
   */
  previousSourceId?: string | undefined;
  /**
   * Used as the record's previous article only when the replaced record names none.
   */
  legacyKbArticleId?: string | undefined;
  /** Answers are reused only under the same key. */
  checkpointKey?: string;
  /**
   * Part of the checkpoint's identity: stored parts are matched to chunks by position alone, and
   * another size cuts elsewhere.
   */
  chunkChars?: number;
  /** Aborted when the meeting is deleted. */
  signal?: AbortSignal | undefined;
  /**
   * Has to reject when there is no answer, because whatever it returns for a part or the merge is
   * stored in the checkpoint.
   */
  complete(prompt: string, stage: Stage): Promise<string>;
}

/** Makes a transcript a source of the knowledge base, in place of the meeting's earlier one. */
export async function summarizeMeetingToSource(input: SummaryInput): Promise<NewMeetingSummary> {
  const {
    vaultDir,
    meetingName,
    startedAt,
    transcript,
    chunkChars = MEETING_SUMMARY_CHUNK_CHARS,
    checkpointKey = "",
    signal,
  } = input;
  const transcriptSha256 = contentDigest(transcript);
  const sourceId = buildSourceId(nowIso().slice(0, 10), meetingName, transcriptSha256);
  // Remembered before the model starts, so that an edit made during its work can be noticed below.
  const earlier = await summaryText(vaultDir, findReplaced(input, (await readSourceManifest(vaultDir)).sources));
  // Written before the model is asked, so that it is there after a failure, as the error message
  // promises. `lackOfMeetingSummary` later compares it with the current transcript.
  await writeFileAtomic(originalPath(vaultDir, sourceId), transcript);

  const chunks = planSummaryChunks(transcript, chunkChars);
  const identity = { meetingName, startedAt, transcriptSha256, chunkChars, checkpointKey };
  const checkpoint = openCheckpoint(failedFolder(vaultDir), identity, chunks.length);
  // Does nothing unless the signal is aborted, and otherwise always ends in a throw. The archived
  // transcript stays if a record in the manifest has the same id, since the file is then that
  // record's own.
  async function endIfDeleted(): Promise<void> {
    if (!signal?.aborted) return;
    const { sources } = await readSourceManifest(vaultDir);
    if (!sources.some((source) => source.sourceId === sourceId)) await rm(originalPath(vaultDir, sourceId));
    await checkpoint.remove();
    signal.throwIfAborted();
  }
  const written = await summarizeChunks(input, chunks, checkpoint).catch(async (error) => {
    // Comes first, so that a deleted meeting gets no failed record.
    await endIfDeleted();
    await recordFailure(input, sourceId, errorMessage(error));
    // The reason loses its final stop, as another one follows: "超时。" becomes "超时。原文已留档，可重试。"
    throw new Error(`${errorMessage(error).replace(/[。.]$/, "")}。原文已留档，可重试。`);
  });
  const summary = input.hasGaps ? `${noteOnGaps(isHeldInChinese(transcript))}\n\n${written}` : written;
  // The date is a nicety: without an answer the recording's own is used.
  const dateAnswer = await input.complete(buildMeetingDateExtractionPrompt(summary), { phase: "date" }).catch(() => "");
  // The `catch` on the date question swallows an abort as well, so it has to be looked for again
  // before anything is filed.
  await endIfDeleted();
  const meetingDate = parseExtractedMeetingDate(dateAnswer) ?? startedAt;

  const normalizedPath = `.sources/normalized/${sourceId}.md`;
  let replaced: KnowledgeSourceRecord | undefined;
  // The manifest is read only now: other sources may have been added while the model worked.
  await updateSourceManifest(vaultDir, async (sources) => {
    // Looked up anew in the list at hand, because `withRecord` finds the record by identity.
    replaced = findReplaced(input, sources);
    const current = await summaryText(vaultDir, replaced);
    // A summary that has appeared since the start is protected too: `earlier` is then undefined
    // and `current` is not. If there is none now, or it can't be read, there is nothing to keep.
    if (current !== undefined && current !== earlier)
      throw new Refusal("总结期间现有的总结被修改过，已保留修改后的内容。如需新的总结，请再总结一次。");
    const record = { ...buildRecord(input, sourceId, meetingDate, replaced), normalizedPath };
    // The file comes before the record that names it, so a failed write ends the update with the
    // manifest still pointing to the old summary.
    await writeSummaryFile(vaultDir, record, meetingDate, summary);
    return withRecord(sources, replaced, record);
  });
  // Removed only after the manifest has let go of them. With the same id, the paths already belong
  // to the new summary and must stay.
  if (replaced && replaced.sourceId !== sourceId) await removeSummaryFiles(vaultDir, replaced);
  // Kept until here, so that a retry after a refusal or a failed write starts from the finished
  // text.
  await checkpoint.remove();
  return {
    sourceId,
    suggestedArticleId: buildMeetingSuggestedArticleId(meetingDate, meetingName),
    content: summary.trim(),
  };
}

/** What a new summary would replace. */
async function summaryText(vaultDir: string, record?: KnowledgeSourceRecord): Promise<string | undefined> {
  const file = isReadySummary(record) ? await readNormalizedFile(vaultDir, record).catch(() => null) : null;
  return file?.body;
}

async function summarizeChunks(
  { meetingName, transcript, complete }: SummaryInput,
  chunks: readonly string[],
  checkpoint: Checkpoint,
): Promise<string> {
  // With 2 of 5 parts stored, the loop takes chunks 3 to 5, and `parts.length + 1` numbers them 3,
  // 4 and 5 as the list grows.
  const { parts = [], summary: finished } = await checkpoint.read();
  // The whole text was done, but an earlier run ended before it was filed.
  if (finished?.trim()) return finished;
  // Of the whole meeting: a part may be in another language.
  const isChinese = isHeldInChinese(transcript);
  for (const chunk of chunks.slice(parts.length)) {
    const stage = { phase: "part", index: parts.length + 1, total: chunks.length } as const;
    parts.push(await complete(buildMeetingSummaryPrompt(meetingName, chunk, isChinese), stage));
    // Saved after each answer, so that a failure costs no more than the chunk it hit.
    await checkpoint.write({ parts });
  }
  // A single part already covers the whole meeting and needs no merge.
  const summary =
    parts.length === 1
      ? parts[0]!
      : await complete(buildMergeSummariesPrompt(meetingName, parts, isChinese), { phase: "merge" });
  await checkpoint.write({ parts, summary });
  return summary;
}

/** A good earlier summary stays in the manifest. */
async function recordFailure(input: SummaryInput, sourceId: string, reason: string): Promise<void> {
  // The JSON file is written in either case. The manifest gets the failed record only if no ready
  // summary would be lost by it; `null` leaves the list as it is.
  await updateSourceManifest(input.vaultDir, async (sources) => {
    const replaced = findReplaced(input, sources);
    const record: KnowledgeSourceRecord = {
      ...buildRecord(input, sourceId, input.startedAt, replaced),
      status: "failed",
      quality: { status: "failed", warnings: [reason] },
    };
    await writeFileAtomic(
      join(failedFolder(input.vaultDir), `${sourceId}.json`),
      `${JSON.stringify(record, null, 2)}\n`,
    );
    return isReadySummary(replaced) ? null : withRecord(sources, replaced, record);
  });
}

const failedFolder = (vaultDir: string) => join(sourcesFolder(vaultDir), "failed");

/** A filed summary of the same folder may be that of an earlier meeting, whose folder was moved or deleted outside. */
const findReplaced = ({ previousSourceId, meetingDir }: SummaryInput, sources: readonly KnowledgeSourceRecord[]) =>
  sources.find(({ sourceId }) => sourceId === previousSourceId) ??
  sources.find(({ originalPath, promotedArticleId }) => originalPath === meetingDir && !promotedArticleId);

function withRecord(
  sources: readonly KnowledgeSourceRecord[],
  replaced: KnowledgeSourceRecord | undefined,
  record: KnowledgeSourceRecord,
) {
  // `replaced` must be the very object from `sources`. For a copy `indexOf` gives -1, which `with`
  // takes for the last record, and that one would be overwritten.
  return replaced ? sources.with(sources.indexOf(replaced), record) : [...sources, record];
}

/** The day is the user's own, as in the name of the recording's folder. */
function buildMeetingSuggestedArticleId(meetingDate: string, name: string): string {
  // `meetingDate` is either a day the model found or the timestamp of the recording. "2025-03-14"
  // gives "20250314-" and the slug. With neither, zeros fill the place, because
  // `renameMeetingSummary` counts on eight digits and a hyphen after the prefix.
  const startDay = isTimestamp(meetingDate) ? dayLabel(meetingDate) : "0000-00-00";
  const day = parseExtractedMeetingDate(meetingDate) ?? startDay;
  return `${MEETING_ARTICLE_ID_PREFIX}${day.replaceAll("-", "")}-${slugForArticle(name)}`;
}

/**
 * `normalizedPath` is null here, and only the successful path fills it in. The new record isn't
 * filed, but it remembers the article of the old one: if that was filed as A, `previousArticleId`
 * is A, and it stays A through further summaries until one of them is filed.
 */
function buildRecord(
  { meetingDir, meetingName, transcript, legacyKbArticleId }: SummaryInput,
  sourceId: string,
  meetingDate: string,
  replaced: KnowledgeSourceRecord | undefined,
): KnowledgeSourceRecord {
  const now = nowIso();
  return {
    sourceId,
    originalPath: meetingDir,
    originalName: meetingName,
    extension: ".md",
    sha256: "meeting-transcript",
    sizeBytes: Buffer.byteLength(transcript),
    status: "ready",
    converter: "meeting-summarizer",
    converterVersion: "0.1.0",
    normalizedPath: null,
    assetDir: null,
    quality: { status: "ready", warnings: [] },
    createdAt: replaced?.createdAt ?? now,
    updatedAt: now,
    promotedArticleId: null,
    kind: "meeting",
    suggestedArticleId: buildMeetingSuggestedArticleId(meetingDate, meetingName),
    previousArticleId: replaced?.promotedArticleId ?? replaced?.previousArticleId ?? legacyKbArticleId ?? null,
  };
}
