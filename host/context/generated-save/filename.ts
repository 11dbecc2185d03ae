/*
 * Falls back from the most specific hint to the least: a file name mentioned in the content, the
 * language's default, a name for certain stories, and last a default for the content's kind, which
 * the record holds for every kind.
 */
import type { GeneratedContentKind } from "./payload.ts";

/**
 * The closing `\b` makes `a.json` match whole, although the pattern tries `js` first.
 */
const namedFile = /\b[\w-]+\.(?:py|tsx?|jsx?|json|md|txt|html|css|sh|sql)\b/i;

const namesByLanguage = new Map([
  ["python", "generated.py"],
  ["py", "generated.py"],
  ["typescript", "generated.ts"],
  ["ts", "generated.ts"],
  ["javascript", "generated.js"],
  ["js", "generated.js"],
  ["html", "generated.html"],
  ["css", "generated.css"],
]);

const namesByKind: Record<GeneratedContentKind, string> = {
  story: "story.txt",
  summary: "summary.txt",
  html: "generated-output.html",
  code: "generated.py",
  text: "generated-output.txt",
};

/** A name for generated content whose target gives none. */
export function detectFilenameFromContent(
  content: string,
  language: string | null,
  contentKind: GeneratedContentKind,
): string {
  // The first name in the content wins, even over the language.
  const name = namedFile.exec(content)?.[0] ?? namesByLanguage.get(language?.toLowerCase() ?? "");
  if (name) return name;
  if (contentKind === "story" && content.includes("雷电将军")) return "raiden_adventure.txt";
  if (contentKind === "story" && /林克|塞尔达/.test(content)) return "link_adventure.txt";
  return namesByKind[contentKind];
}
