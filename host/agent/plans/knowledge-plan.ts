import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isText } from "../../../shared/rules.ts";
import type { KnowledgeBaseWritePlan } from "./plan-records.ts";

/** The article in which the knowledge base keeps a decision, a profile or a work preference. */
export type RememberIntent = Pick<KnowledgeBaseWritePlan, "articleId" | "title" | "mode" | "heading" | "tags">;

/** The write as the model asked for it; the knowledge base normalises it when it stages the approval. */
export function buildKnowledgeBaseWritePlan(toolCall: ToolCallUse): KnowledgeBaseWritePlan | null {
  const text = (key: string) => toolInputString(toolCall, key);
  const articleId = text("article_id") ?? text("articleId");
  const content = text("content");
  if (!articleId || !content) return null;
  const { tags } = toolCall.input;
  return {
    type: "kb_propose_write",
    toolCall,
    articleId,
    content,
    title: text("title"),
    mode: (text("mode") ?? text("write_mode")) === "append" ? "append" : "replace",
    heading: text("heading"),
    ...(Array.isArray(tags) && { tags: tags.filter(isText) }),
  };
}

/** Redirects a memory to its canonical article, so that the model can't scatter memories over articles of its own. */
export function normalizeKnowledgeBaseWritePlan(
  plan: KnowledgeBaseWritePlan,
  rememberIntentOf: (text: string) => RememberIntent | null,
): KnowledgeBaseWritePlan {
  const intent = rememberIntentOf([plan.title, plan.articleId, plan.content].filter(Boolean).join("\n"));
  if (!intent) return plan;
  const { articleId, title, mode, heading, tags } = intent;
  return {
    ...plan,
    articleId,
    title,
    mode,
    heading,
    tags,
    content: normalizeKnowledgeBaseMemoryFragment(plan.content),
  };
}

/** The content lines of a text, without front matter and headings. */
export function normalizeKnowledgeBaseMemoryFragment(content: string): string {
  const text = content.trim();
  if (!text.includes("\n")) return text;
  const lines = text
    .replace(/^---.*?---\s*/s, "")
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line !== "" && !line.startsWith("#"));
  return lines.join("\n") || text;
}
