/*
 * Turns a set of chosen sources into one approval that holds a write for each article.
 * `promotableSources` picks the records from the manifest, and `proposePromotion` builds the text
 * and preview of each article, adds new titles for older articles whose file name is no longer
 * unique, and has the knowledge base propose the writes. Nothing is written to the vault here. The
 * build time and the taggings come in with the promotion, so a later call can build the same
 * content again from the same state.
 */
import type {
  KnowledgeBaseWriteApproval,
  KnowledgeWriteItem,
  SourcePromotion,
} from "../../../../shared/approvals/approval-payloads.ts";
import { distinctName } from "../../../../shared/knowledge/distinct-name.ts";
import { rebuildMeetingArticleIdWithDate } from "../../../../shared/knowledge/meeting-article-id.ts";
import { isPromotable } from "../../../../shared/knowledge/sources.ts";
import { shorten } from "../../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { writeItemOf } from "../approvals/write-approval.ts";
import { readNormalizedFile } from "../sources/normalized-file.ts";
import { readSourceManifest } from "../sources/source-manifest.ts";
import type { KnowledgeSourceRecord } from "../sources/source-record.ts";
import { pathForArticle } from "../vault/article-id.ts";
import { parseNote } from "../vault/read-article.ts";
import { readTextIfPresent } from "../vault/vault-files.ts";
import type { KnowledgeBaseWriteProposal } from "../writes/vault-writer.ts";
import { createArticleNamer } from "./article-ids.ts";
import {
  buildPromotedMeetingArticleContent,
  buildPromotedSourceArticleContent,
  linesLostIn,
  titleOfFile,
  withTagging,
  withTitle,
} from "./promoted-articles.ts";

/** The approval is stored with its thread, so it can't hold the whole of large tables. */
const SHOWN_DIFF_CHARS = 60_000;
/**
 * An upper limit for one preview; in large batches the share from `SHOWN_DIFF_CHARS` is smaller
 * and counts instead.
 */
const PREVIEW_CHARS = 1_200;

/** In the order of the ids, with those whose article still lacks its tags and summary. */
export function promotableSources(
  manifest: readonly KnowledgeSourceRecord[],
  sourceIds: readonly string[],
): KnowledgeSourceRecord[] {
  const isWanted = (source: KnowledgeSourceRecord) => isPromotable(source) || source.isUntagged;
  const byId = new Map(manifest.filter(isWanted).map((source) => [source.sourceId, source]));
  // Repeated ids count once, and ids that are unknown or no longer wanted drop out silently.
  return [...new Set(sourceIds)].flatMap((id) => byId.get(id) ?? []);
}

/** One article for each source; null when none can be promoted. The same promotion gives the same articles again. */
export async function proposePromotion(
  host: CorvantaBackendHost,
  promotion: SourcePromotion,
): Promise<KnowledgeBaseWriteApproval | null> {
  const { knowledgeBase, knowledgeBaseVaultDir: vaultDir } = host;
  const { builtAt, taggings, meetingDate = "" } = promotion;
  const manifest = (await readSourceManifest(vaultDir)).sources;
  // A source that already has its article is here just for its missing tags. Without a tagging
  // there would be nothing to change, so it is left out.
  const sources = promotableSources(manifest, promotion.sourceIds).filter(
    (source) => !source.promotedArticleId || taggings[source.sourceId],
  );
  const articleIdOf = await createArticleNamer(vaultDir, manifest);
  const byName = Map.groupBy(manifest, ({ originalName }) => originalName);
  // The batch shares one budget: 3 sources get 20,000 characters each, while 100 get 600, which
  // then also cuts the previews below 1,200. Without sources the division gives Infinity, but then
  // both loops add nothing and the result is null.
  const diffChars = Math.floor(SHOWN_DIFF_CHARS / sources.length);

  const articles = [];
  for (const stored of sources) {
    const normalized = await readNormalizedFile(vaultDir, stored);
    // The chosen meeting date applies to the first source alone. The copy below carries the new
    // id, and the stored record stays as it is.
    const redatedId =
      stored === sources[0] && rebuildMeetingArticleIdWithDate(stored.suggestedArticleId ?? "", meetingDate);
    const source = redatedId ? { ...stored, suggestedArticleId: redatedId } : stored;
    if (redatedId) normalized.data.meeting_started_at = meetingDate;
    const tagging = taggings[source.sourceId];
    const isMeeting = source.kind === "meeting";
    // An article that exists keeps its id; the namer is asked only for sources without one.
    const articleId = source.promotedArticleId ?? (await articleIdOf(source));
    // A meeting's earlier article is removed once the new one is written.
    const replacedId = (isMeeting && source.previousArticleId) || articleId;
    const present = await readTextIfPresent(pathForArticle(vaultDir, replacedId));
    const sourceName = distinctName(source, byName.get(source.originalName) ?? []);
    // Three cases: a meeting gets its minutes, an article still in the vault gets tags added to
    // its present text so that edits survive, and anything else is built from the normalized body.
    const content = isMeeting
      ? buildPromotedMeetingArticleContent(source, normalized, builtAt)
      : source.promotedArticleId && present !== null
        ? withTagging(present, tagging!)
        : buildPromotedSourceArticleContent({ ...source, originalName: sourceName }, normalized.body, builtAt, tagging);
    const previewChars = Math.min(diffChars, PREVIEW_CHARS);
    // Compared with the article being replaced, which for a meeting can be the earlier one under
    // another id.
    const lost = linesLostIn(present ?? "", content);
    const preview = {
      sourceName,
      tags: tagging?.tags ?? [],
      text: shorten(normalized.body, previewChars),
      ...(!isMeeting && !tagging && ({ isUntagged: true } as const)),
      ...(lost.length > 0 && { lost: { lines: lost.length, text: shorten(lost.join("\n"), previewChars) } }),
      ...(isMeeting && { lack: await host.lackOfMeetingSummary(source) }),
    };
    articles.push({ sourceId: source.sourceId, articleId, content, preview });
  }
  // An article that was the only one of its name has no folder in its title yet.
  const promoted = new Set(sources);
  const names = new Set(sources.filter(({ kind }) => !kind).map(({ originalName }) => originalName));
  for (const source of manifest) {
    const { sourceId, kind, originalName, promotedArticleId: articleId, isUntagged } = source;
    // Leaves out meetings, sources without an article, names that this batch doesn't touch, and
    // sources whose article was already handled above.
    if (kind || !articleId || !names.has(originalName) || promoted.has(source)) continue;
    const former = titleOfFile(originalName);
    const present = await readTextIfPresent(pathForArticle(vaultDir, articleId));
    // A title that differs from the bare file name was already extended or changed by hand, so it
    // stays.
    if (present === null || parseNote(present).data.name !== former) continue;
    const sourceName = distinctName(source, byName.get(originalName)!);
    const title = titleOfFile(sourceName);
    // The old title is the one line lost. A missing tag mark is passed on, as a new title brings
    // no tags.
    const preview = { sourceName, tags: [], text: title, lost: { lines: 1, text: former }, isUntagged };
    articles.push({ sourceId, articleId, content: withTitle(present, title), preview });
  }
  const proposals: KnowledgeBaseWriteProposal[] = [];
  const batch: KnowledgeWriteItem[] = [];
  for (const { sourceId, articleId, content, preview } of articles) {
    const proposal = await knowledgeBase.proposeWrite(articleId, content, { diffChars });
    proposals.push(proposal);
    batch.push({ ...writeItemOf(proposal), sourceIds: [sourceId], preview: { ...preview, isNew: proposal.isNew } });
  }

  const [first] = proposals;
  if (!first) return null;
  // The first write also fills the fields of a single one. `changeKind` is "create" only if no
  // article in the batch exists yet. Retitled articles are in `batch`, but their sources aren't in
  // `sourcePromotion.sourceIds`.
  return {
    ...writeItemOf(first),
    title: "整理资料并入库",
    changeKind: proposals.every(({ isNew }) => isNew) ? "create" : "update",
    diffText: proposals.map(({ articleId, diff }) => `@@ ${articleId}\n${shorten(diff, diffChars)}`).join("\n\n"),
    sourcePromotion: { ...promotion, sourceIds: sources.map(({ sourceId }) => sourceId) },
    batch,
  };
}
