import type { KnowledgeBaseWriteApproval, SourcePromotion } from "../../../../shared/approvals/approval-payloads.ts";
import { isPromotable } from "../../../../shared/knowledge/sources.ts";
import { shorten } from "../../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { writeItemOf } from "../approvals/write-approval.ts";
import { readNormalizedFile } from "../sources/normalized-file.ts";
import { readSourceManifest } from "../sources/source-manifest.ts";
import type { KnowledgeSourceRecord } from "../sources/source-record.ts";
import type { KnowledgeBaseWriteProposal } from "../writes/vault-writer.ts";
import { createArticleNamer } from "./article-ids.ts";
import { buildPromotedMeetingArticleContent, buildPromotedSourceArticleContent } from "./promoted-articles.ts";

/** The approval is stored with its thread, so it can't hold the whole of large tables. */
const SHOWN_DIFF_CHARS = 60_000;

/** In the order of the ids. */
export function promotableSources(
  manifest: readonly KnowledgeSourceRecord[],
  sourceIds: readonly string[],
): KnowledgeSourceRecord[] {
  const byId = new Map(manifest.filter(isPromotable).map((source) => [source.sourceId, source]));
  return [...new Set(sourceIds)].flatMap((id) => byId.get(id) ?? []);
}

/** One article for each source; null when none can be promoted. The same promotion gives the same articles again. */
export async function proposePromotion(
  host: CorvantaBackendHost,
  promotion: SourcePromotion,
): Promise<KnowledgeBaseWriteApproval | null> {
  const { knowledgeBase, knowledgeBaseVaultDir: vaultDir } = host;
  const { builtAt, taggings } = promotion;
  const manifest = (await readSourceManifest(vaultDir)).sources;
  const sources = promotableSources(manifest, promotion.sourceIds);
  const articleIdOf = createArticleNamer(vaultDir, manifest);

  const articles: { articleId: string; content: string }[] = [];
  for (const source of sources) {
    const normalized = await readNormalizedFile(vaultDir, source);
    const content =
      source.kind === "meeting"
        ? buildPromotedMeetingArticleContent(source, normalized, builtAt)
        : buildPromotedSourceArticleContent(source, normalized.body, builtAt, taggings[source.sourceId]);
    articles.push({ articleId: await articleIdOf(source), content });
  }
  const proposals: KnowledgeBaseWriteProposal[] = [];
  for (const { articleId, content } of articles) proposals.push(await knowledgeBase.proposeWrite(articleId, content));

  const [first] = proposals;
  if (!first) return null;
  const share = Math.floor(SHOWN_DIFF_CHARS / proposals.length);
  const sourceIds = sources.map(({ sourceId }) => sourceId);
  return {
    ...writeItemOf(first),
    title: `整理 ${proposals.length} 份资料并入库`,
    changeKind: proposals.every(({ isNew }) => isNew) ? "create" : "update",
    diffText: proposals.map(({ articleId, diff }) => `@@ ${articleId}\n${shorten(diff, share)}`).join("\n\n"),
    sourcePromotion: { ...promotion, sourceIds },
    batch: proposals.map((proposal, index) => ({ ...writeItemOf(proposal), sourceIds: [sourceIds[index]!] })),
  };
}
