/*
 * Works out what part of an answer to save, where, and as what kind. The target path is looked up
 * first, because its extension decides the kind and how strictly code is checked. The content then
 * comes from the first source that applies: a here-string, the chosen code block, or the prose
 * before the line about saving.
 */
import { displayNameForPath } from "../../../shared/paths.ts";
import { isMerePath, readHereString } from "./code-blocks.ts";
import { detectSaveTargetPath, extensionOf } from "./target-path.ts";

export type GeneratedContentKind = "html" | "code" | "story" | "summary" | "text";

export interface GeneratedSavePayload {
  /** Null when the answer holds nothing that could be saved. */
  content: string | null;
  filename: string | null;
  explicitPath: string | null;
  contentKind: GeneratedContentKind;
}

/** The scripts whose statements `looksLikeCompleteCodePayload` can recognise. */
export const SCRIPT_TARGET_EXT_PATTERN = /\.py$/i;
export const SAVE_LINE_PATTERN = /^.*(?:保存(?:到|至|为)|写入|\b(?:save|write)\b.*\b(?:to|as|into)\b).*$/im;
export const STORY_PATTERN = /故事|小说|童话|冒险|从前|第[一1]章|\b(?:story|once upon a time|chapter (?:one|1))\b/i;
export const SUMMARY_PATTERN = /总结|摘要|概述|纪要|\b(?:summary|overview|key points)\b/i;

const commandPreview = /^\s*(?:命令预览|command preview)\s*[:：].*/ims;
const codeExtensions = [".py", ".ts", ".tsx", ".js", ".jsx", ".css", ".sql", ".sh", ".json"];
const planningWords = ["代码概要", "计划", "目标文件", "立即检查项", "核心依赖", "准备写入"];
const statement =
  /^[ \t]*(?:(?:import|from|class)\s+\w|(?:async\s+)?def\s+\w+\s*\(|if\s+__name__\s*==\s*["']__main__["']|\w+\s*=\s*\S|with\b.*:)/m;

/** `bestCode` is the text of the chosen code block, empty when the answer has none. */
export function extractGeneratedSavePayload(answer: string, bestCode: string): GeneratedSavePayload {
  const explicitPath = detectSaveTargetPath(answer);
  const filename = explicitPath && displayNameForPath(explicitPath);
  return { ...extractContent(answer, bestCode, explicitPath), filename, explicitPath };
}

function extractContent(
  answer: string,
  code: string,
  path: string | null,
): Pick<GeneratedSavePayload, "content" | "contentKind"> {
  // An empty body still counts, since only null moves on to the code block.
  const body = readHereString(answer);
  if (body !== null) return { content: body, contentKind: detectGeneratedContentKind(path, body, false) };
  if (code) {
    if (isMerePath(code)) return { content: null, contentKind: "text" };
    // Only a `.py` target makes a block prove itself; one for `.ts`, or without a path, passes
    // unchecked. A rejected block keeps the kind "code" with null content.
    const isIncomplete = SCRIPT_TARGET_EXT_PATTERN.test(path ?? "") && !looksLikeCompleteCodePayload(code);
    return { content: isIncomplete ? null : code, contentKind: detectGeneratedContentKind(path, code, true) };
  }
  // Without a save line the index is undefined and the slice keeps the whole answer; a save line
  // at the very start leaves no prose. A command preview is cut from its heading to the end.
  const prose = answer.slice(0, SAVE_LINE_PATTERN.exec(answer)?.index).replace(commandPreview, "").trim();
  if (!prose) return { content: null, contentKind: "text" };
  const contentKind = detectGeneratedContentKind(path, prose, false);
  // For a target such as `notes.json` prose counts as code, so plain sentences without a statement
  // give null.
  return { content: contentKind === "code" && !looksLikeCompleteCodePayload(prose) ? null : prose, contentKind };
}

/** False for a heading, or for a plan that only describes the code. */
export function looksLikeCompleteCodePayload(content: string): boolean {
  return !planningWords.some((word) => content.includes(word)) && statement.test(content);
}

export function detectGeneratedContentKind(
  explicitPath: string | null,
  content: string,
  fromCodeBlock: boolean,
): GeneratedContentKind {
  const extension = extensionOf(explicitPath);
  // The extension comes before the origin, so a code block for an `.html` target is "html", not
  // "code".
  if (extension === ".html") return "html";
  if (fromCodeBlock || codeExtensions.includes(extension)) return "code";
  if (STORY_PATTERN.test(content)) return "story";
  return SUMMARY_PATTERN.test(content) ? "summary" : "text";
}
