// The keyword, folder and report file of a scan of PDF resumes.
import { pathRulesFor } from "../local/path-rules.ts";
import { extractPromptOutputFilename } from "./generated-filename.ts";
import { normalizeDirectoryPath, pathExistsAndIsDirectory } from "./prompt-paths.ts";
import { wantsDirectoryScanCsvOutput } from "./prompt-wishes.ts";
import { resolveWriteTarget, type WriteTarget } from "./write-target.ts";

/**
 * The first form that matches wins, so a word the prompt itself calls a keyword comes before the
 * fixed list. “包含 CI/CD 关键词” gives CI/CD by the first form, “for Docker” gives Docker by the last.
 * The caller reads group 1 of each form.
 */
const keywordForms = [
  /(?:具备|包含|含有|带有|命中|匹配)\s*([\w.+#/-]{2,})\s*关键[词字]/,
  /关键[词字]\s*[为是:：]?\s*([\w.+#/-]{2,})/,
  /\b(jenkins|kubernetes|docker|devops|ci\/?cd|python|java|react|vue|node|golang|aws|azure)\b/i,
];

const isCsv = (name: string) => /\.csv$/i.test(name);

export function extractDirectoryScanKeyword(prompt: string): string | null {
  return keywordForms.map((form) => form.exec(prompt)?.[1]).find(Boolean) ?? null;
}

export function resolveDirectoryScanTarget(
  pathTokens: readonly string[],
  attachmentDirectory: string | null,
  workspacePath: string | null,
): string | null {
  // An existing folder among the paths wins over an attached one, and the workspace comes last.
  // Paths that are files or don't exist are passed over, and with || an empty string falls through
  // as null does.
  const folder = pathTokens.find(pathExistsAndIsDirectory) || attachmentDirectory || workspacePath;
  return folder ? normalizeDirectoryPath(folder) : null;
}

export function inferDirectoryScanOutputFilename(prompt: string, keyword: string): string {
  const stem = (keyword.toLowerCase().match(/[a-z0-9]+/g) ?? ["pdf", "scan"]).join("-");
  return statedCsvName(prompt) ?? `${stem}-candidates.csv`;
}

export function inferResumeSchoolRankingOutputFilename(prompt: string, rankLimit: number): string {
  return statedCsvName(prompt) ?? `resume-school-ranking-top${rankLimit}.csv`;
}

/** Null when the rows are only to be printed. */
export function resolveDirectoryScanOutputPath(
  prompt: string,
  pathTokens: readonly string[],
  attachmentDirectory: string | null,
  workspacePath: string | null,
  sourceDirectory: string,
  keyword: string,
): string | null {
  if (!wantsDirectoryScanCsvOutput(prompt)) return null;
  const stated = statedCsvName(prompt)?.toLowerCase();
  // A Windows path in the prompt that ends in the stated name is already the full answer. The
  // leading backslash keeps b.csv from matching D:\ab.csv.
  const token = stated && pathTokens.find((path) => path.toLowerCase().endsWith(`\\${stated}`));
  if (token) return token;
  const target = resolveWriteTarget(pathTokens, attachmentDirectory, workspacePath, prompt, false);
  return reportPath(target, sourceDirectory, inferDirectoryScanOutputFilename(prompt, keyword));
}

export function resolveResumeSchoolRankingOutputPath(
  prompt: string,
  pathTokens: readonly string[],
  attachmentDirectory: string | null,
  workspacePath: string | null,
  sourceDirectory: string,
  rankLimit: number,
): string {
  const target = resolveWriteTarget(pathTokens, attachmentDirectory, workspacePath, prompt, false);
  return reportPath(target, sourceDirectory, inferResumeSchoolRankingOutputFilename(prompt, rankLimit));
}

function statedCsvName(prompt: string): string | null {
  const name = extractPromptOutputFilename(prompt);
  return name && isCsv(name) ? name : null;
}

/**
 * Without a write target the report goes into the scanned folder. A target whose name isn't a CSV
 * still gives its folder: D:\out\notes.2 with generated-output.txt becomes docker-candidates.csv
 * in D:\out\notes.2.
 */
function reportPath(target: WriteTarget | null, sourceDirectory: string, inferredName: string): string {
  const folder = target?.destinationDirectory ?? sourceDirectory;
  return pathRulesFor(folder).join(folder, target && isCsv(target.filename) ? target.filename : inferredName);
}
