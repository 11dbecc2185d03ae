import { oneLine } from "../../../../shared/text/one-line.ts";
import { textStart } from "../../../core/cut-text.ts";
import { writeFrontMatter } from "../../../core/front-matter.ts";
import type { WriteOptions } from "../writes/vault-writer.ts";

export interface KnowledgeWriteIntent extends WriteOptions {
  articleId: string;
  /** The whole article, or the fragment of an append. */
  content: string;
}

export const shortLine = (text: string, length: number): string => textStart(oneLine(text), length);

/** An article that was asked for in the composer. */
export function composerNote(name: string, tags: string[], updated: string, body: string): string {
  return writeFrontMatter({ data: { name, tags, confidence: "medium", source: "/doz-ariz", updated }, body });
}
