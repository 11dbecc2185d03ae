/*
 * Tells how far vectors cover the vault, by comparing counts of the stored index with the present
 * chunks, and words this for the user together with a note on articles that were cut.
 */
import type { KnowledgeSearchHealth } from "../../../../shared/knowledge/articles.ts";
import type { VaultContents } from "../vault/inventory.ts";
import type { KnowledgeVectorIndex } from "./index-file.ts";

const messages = {
  semantic: "语义检索正常",
  hybrid: "部分资料还没有向量，已自动回退",
  "local-text": "正在使用本地文字匹配",
};

/** Names what a search doesn't reach; null when it reaches everything. */
export function leftOutNote({ cutArticles }: VaultContents): string | null {
  // With three cut articles the note names the first and gives 3, a count that includes the named
  // one.
  const [first] = cutArticles;
  if (!first) return null;
  const subject = cutArticles.length > 1 ? `《${first.title}》等 ${cutArticles.length} 篇资料` : `《${first.title}》`;
  return `${subject}过长，只检索了开头部分。`;
}

export function searchHealthOf({ entries }: KnowledgeVectorIndex, contents: VaultContents): KnowledgeSearchHealth {
  const chunkCount = contents.chunks.length;
  const vectorizedChunks = [...entries.values()].filter(({ vector }) => vector.length > 0).length;
  // Zero is tested first, so an empty vault is "local-text" although 0 of 0 chunks lack a vector.
  // With 12 chunks, 5 vectors give "hybrid".
  const mode = vectorizedChunks === 0 ? "local-text" : vectorizedChunks < chunkCount ? "hybrid" : "semantic";
  return {
    mode,
    indexedChunks: entries.size,
    vectorizedChunks,
    providerLabel: null,
    message: [messages[mode], leftOutNote(contents)].filter(Boolean).join("。"),
  };
}
