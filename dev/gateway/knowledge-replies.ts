/*
 * Recognises a prompt by its wording and tries tagging first, then a question with excerpts, then
 * a wish to remember.
 */
import type { ModelReply } from "./model-call.ts";

/** What the practice partner says to the knowledge base's prompts and to "remember …"; null for any other prompt. */
export function knowledgeReply(prompt: string, results: readonly string[]): ModelReply | null {
  const tagged = /你是知识库打标助手.*?资料正文（摘录）：\n(.*)\n\n现有标签清单/s.exec(prompt)?.[1];
  if (tagged !== undefined) {
    // Skips blank and indented lines, headings and code fences, so that the summary quotes running
    // text.
    const opening = tagged.split("\n").find((line) => /^[^#`\s]/.test(line)) ?? "";
    return {
      text: JSON.stringify({ tags: ["资料", "导入", "练习"], summary: `这份资料的开头是：${opening.slice(0, 60)}` }),
    };
  }
  const excerpt = /\n资料片段：\n\[1\] .*\n([\s\S]*?)\n\n(?:\[2\] 《|用户问题：)/.exec(prompt)?.[1];
  if (excerpt) return { text: `资料里是这样写的 [1]：\n\n${excerpt.slice(0, 600).replace(/^#* ?/gm, "> ")}` };

  const [, verb, fact] = /^(请?记住|(?:please )?remember\b)[\s:：,，]*(.+)/is.exec(prompt) ?? [];
  if (!verb || !fact) return null;
  // A result means that the write was already proposed. Without this check the same tool call
  // would come again.
  if (results.length > 0) return { text: verb.includes("记住") ? "记下了。" : "I have noted it." };
  const input = { article_id: "30_Memory/notes", title: "随手记", mode: "append", content: fact };
  return { toolCalls: [{ name: "kb_propose_write", input }] };
}
