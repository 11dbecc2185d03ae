// A summary is a source of the knowledge base, which the user can edit until it is promoted.
import { rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { MEETING_ARTICLE_ID_PREFIX } from "../../../../shared/knowledge/meeting-article-id.ts";
import type { MeetingResult, MeetingSummary, SummaryLack } from "../../../../shared/meetings/records.ts";
import { isText } from "../../../../shared/rules.ts";
import { nowIso } from "../../../core/clock.ts";
import { writeFrontMatter } from "../../../core/front-matter.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import {
  NORMALIZED_SOURCE_NOTICE,
  readNormalizedFile,
  removeSourceNormalizerArtifacts,
} from "../../knowledge/sources/normalized-file.ts";
import { readSourceManifest, sourcesFolder, updateSourceManifest } from "../../knowledge/sources/source-manifest.ts";
import type { KnowledgeSourceRecord } from "../../knowledge/sources/source-record.ts";
import { slugForArticle } from "../../knowledge/vault/article-id.ts";
import { readTextIfPresent } from "../../knowledge/vault/vault-files.ts";
import { Refusal, resultOf } from "../results.ts";
import { readTranscript } from "../saved-transcript.ts";
import { hasTranscriptGaps } from "../transcription/kept-speech.ts";

/**
 * The path is known to be there, so it can be joined without a check.
 */
type ReadySummary = KnowledgeSourceRecord & { normalizedPath: string };

/**
 * Takes `undefined`, so that the result of a `find` can be passed straight in. A failed record is
 * out by its status.
 */
export const isReadySummary = (record?: KnowledgeSourceRecord): record is ReadySummary =>
  record?.kind === "meeting" && record.status === "ready" && Boolean(record.normalizedPath);

/**
 * Writes the whole file anew from its arguments. The meeting's date and the mark of an edit live
 * only in the front matter, so a caller that rewrites an existing file must read them first and
 * hand them back.
 */
export function writeSummaryFile(
  vaultDir: string,
  record: ReadySummary,
  meetingDate: string,
  summary: string,
  isEdited = false,
): Promise<void> {
  const data = {
    source_id: record.sourceId,
    source_name: record.originalName,
    source_type: "meeting",
    meeting_dir: basename(record.originalPath),
    meeting_started_at: meetingDate,
    normalized_at: record.updatedAt,
    ...(isEdited && { edited: true }),
    llm_wiki_role: "normalized_source",
  };
  const body = `# ${record.originalName}\n\n${NORMALIZED_SOURCE_NOTICE}\n\n${summary.trimEnd()}\n`;
  return writeFileAtomic(join(vaultDir, record.normalizedPath), writeFrontMatter({ data, body }));
}

/**
 * An unknown id, a source of another kind and a failed summary all get the same refusal. The
 * record returned is the one in `sources`, as the later `indexOf` needs.
 */
function requireSummary(sources: readonly KnowledgeSourceRecord[], sourceId: string): ReadySummary {
  const record = sources.find((source) => source.sourceId === sourceId);
  if (!isReadySummary(record)) throw new Refusal("未找到会议总结记录");
  return record;
}

export function readMeetingSummarySource(vaultDir: string, sourceId: string): Promise<MeetingResult<MeetingSummary>> {
  return resultOf("读取会议总结失败：", async () => {
    const record = requireSummary((await readSourceManifest(vaultDir)).sources, sourceId);
    const { data, body } = await readNormalizedFile(vaultDir, record);
    const lack = await lackOfMeetingSummary({ knowledgeBaseVaultDir: vaultDir }, record);
    // Line ends become "\n" alone: "a\r\nb" is returned as "a\nb". Anything but a literal `true`
    // in the front matter counts as not edited.
    return { sourceId, content: body.replace(/\r\n?/g, "\n"), isEdited: data.edited === true, lack };
  });
}

export function saveMeetingSummarySource(
  vaultDir: string,
  { sourceId, content }: MeetingSummary,
): Promise<MeetingResult<{ sourceId: string }>> {
  return resultOf("保存会议总结失败：", async () => {
    // Reading the date, writing the file and replacing the record all happen within one update, on
    // the list that it hands over.
    await updateSourceManifest(vaultDir, async (sources) => {
      const record = requireSummary(sources, sourceId);
      // The record has no field for the date, so it must be taken from the file before that is
      // overwritten.
      const { meeting_started_at: date } = (await readNormalizedFile(vaultDir, record)).data;
      const edited = { ...record, updatedAt: nowIso() };
      // A missing or odd date becomes an empty text and doesn't stop the user's edit from being
      // saved.
      await writeSummaryFile(vaultDir, edited, isText(date) ? date : "", content, true);
      return sources.with(sources.indexOf(record), edited);
    });
    return { sourceId };
  });
}

/** A summary that isn't filed yet goes by its meeting's name. A filed one keeps its own until it is added again. */
export async function renameMeetingSummary(
  vaultDir: string,
  from: string,
  to: { meetingDir: string; name: string },
): Promise<void> {
  await updateSourceManifest(vaultDir, async (sources) => {
    const record = sources.find(({ originalPath }) => originalPath === from);
    if (!record) return null;
    // A failed summary has no file to rewrite, and a filed one keeps its name. The folder is
    // changed for both, because a deletion and the next summary find the record by it.
    if (!isReadySummary(record) || record.promotedArticleId)
      return sources.with(sources.indexOf(record), { ...record, originalPath: to.meetingDir });
    const { data, body } = await readNormalizedFile(vaultDir, record);
    // The date in the slice below serves only for its length. What follows the prefix, such as
    // "20250314-weekly", keeps its first nine characters and gets a new slug, so the day survives
    // the rename. A missing id stays missing.
    const { suggestedArticleId: id } = record;
    const renamed = {
      ...record,
      originalName: to.name,
      originalPath: to.meetingDir,
      suggestedArticleId:
        id && id.slice(0, MEETING_ARTICLE_ID_PREFIX.length + "20250314-".length) + slugForArticle(to.name),
    };
    // Passed on, as the rewritten file would otherwise lose the date and count as not edited.
    const { meeting_started_at: date, edited } = data;
    await writeSummaryFile(vaultDir, renamed, isText(date) ? date : "", body, edited === true);
    return sources.with(sources.indexOf(record), renamed);
  });
}

/** Of a deleted meeting, with its transcript. An article that was made of it stays. */
export async function forgetMeetingSummary(vaultDir: string, meetingDir: string): Promise<void> {
  // The kind is checked as well as the path, so that another sort of source with the same path is
  // left alone. One folder can have several records, since a filed summary isn't replaced by a
  // search for the folder.
  const isOfMeeting = ({ kind, originalPath }: KnowledgeSourceRecord) =>
    kind === "meeting" && originalPath === meetingDir;
  let forgotten: KnowledgeSourceRecord[] = [];
  await updateSourceManifest(vaultDir, (sources) => {
    forgotten = sources.filter(isOfMeeting);
    return forgotten.length > 0 ? sources.filter((source) => !isOfMeeting(source)) : null;
  });
  // Only after the update, so that the manifest doesn't name files that are already gone.
  for (const record of forgotten) await removeSummaryFiles(vaultDir, record);
}

/** Where the transcript lies that was summarized. */
export const originalPath = (vaultDir: string, sourceId: string) =>
  join(sourcesFolder(vaultDir), "originals", `${basename(sourceId)}.md`);

/**
 * A changed transcript is reported before gaps, as a new summary would be out of date without it.
 * If either text is missing there is nothing to compare, and only the gaps are looked at.
 */
export async function lackOfMeetingSummary(
  { knowledgeBaseVaultDir: vaultDir }: { knowledgeBaseVaultDir: string },
  { sourceId, originalPath: meetingDir }: Pick<KnowledgeSourceRecord, "sourceId" | "originalPath">,
): Promise<SummaryLack | undefined> {
  const transcript = await readTranscript(meetingDir).catch(() => null);
  const summarized = await readTextIfPresent(originalPath(vaultDir, sourceId));
  if (transcript !== null && summarized !== null && transcript !== summarized) return "newer_transcript";
  return hasTranscriptGaps(meetingDir) ? "untranscribed" : undefined;
}

export async function removeSummaryFiles(vaultDir: string, record: KnowledgeSourceRecord): Promise<void> {
  await removeSourceNormalizerArtifacts(vaultDir, record);
  // With `force`, a transcript that is already gone is no error and doesn't keep
  // `forgetMeetingSummary` from the records that follow.
  await rm(originalPath(vaultDir, record.sourceId), { force: true });
}
