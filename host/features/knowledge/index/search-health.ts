import type { KnowledgeSearchHealth } from "../../../../shared/knowledge/articles.ts";
import type { KnowledgeVectorIndex } from "./index-file.ts";

const messages = {
  semantic: "语义检索正常",
  hybrid: "部分资料还没有向量，已自动回退",
  "local-text": "正在使用本地文字匹配",
};

export function searchHealthOf({ entries }: KnowledgeVectorIndex, chunkCount: number): KnowledgeSearchHealth {
  const vectorizedChunks = [...entries.values()].filter(({ vector }) => vector.length > 0).length;
  const mode = vectorizedChunks === 0 ? "local-text" : vectorizedChunks < chunkCount ? "hybrid" : "semantic";
  return { mode, indexedChunks: entries.size, vectorizedChunks, providerLabel: null, message: messages[mode] };
}
