import type { KnowledgeFailureCategory } from "../../../../shared/knowledge/questions.ts";
import { classifyKnowledgeBaseFailure } from "./failure-category.ts";

/** Returns one vector for each text, in their order. */
export type Embedder = (texts: string[]) => Promise<number[][]>;

export const noVector = new Float32Array();

/** The embedder's calls in one reindex. A group that is too large is halved; any other failure ends the calls. */
export class EmbeddingRun {
  failure: KnowledgeFailureCategory | null = null;
  readonly #embedder: Embedder;

  constructor(embedder: Embedder) {
    this.#embedder = embedder;
  }

  get hasGivenUp(): boolean {
    return this.failure !== null && this.failure !== "request_limit";
  }

  /** Never fails: a text that can't be embedded gets an empty vector. */
  async embed(texts: string[]): Promise<Float32Array[]> {
    if (this.hasGivenUp) return texts.map(() => noVector);
    try {
      const vectors = await this.#embedder(texts);
      return texts.map((_, index) => new Float32Array(vectors[index] ?? []));
    } catch (error) {
      this.failure = classifyKnowledgeBaseFailure(error);
      if (texts.length === 1) return [noVector];
      const half = Math.floor(texts.length / 2);
      return [...(await this.embed(texts.slice(0, half))), ...(await this.embed(texts.slice(half)))];
    }
  }
}
