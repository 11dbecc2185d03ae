// What becomes of a file's content between the model's reply and the disk.
import type { GeneratedFile } from "../../shared/agent/pending-intent.ts";

/** The plan of a reply, of which only the files matter here. */
export type FileHandlingPlan =
  | ({ type: "write_file" } & GeneratedFile)
  | { type: "write_files"; files: readonly GeneratedFile[] }
  | { type: "edit_file_failed" | "kb_propose_write" | "run_command" };

export function filesOfPlan(plan: FileHandlingPlan | null): readonly GeneratedFile[] {
  if (plan?.type === "write_file") return [plan];
  return plan?.type === "write_files" ? plan.files : [];
}

/** The text that is written for a file whose content is text. */
export function generatedFileText({ filename, content, editedFrom }: GeneratedFile): string {
  if (editedFrom !== undefined) return content;
  const text = addClientDirective(filename, sanitizeGeneratedFileContent(content));
  return text.endsWith("\n") ? text : text + (text.includes("\r\n") ? "\r\n" : "\n");
}

/** Removes what models put around a file: a byte order mark and one code fence that encloses it all. */
export function sanitizeGeneratedFileContent(content: string): string {
  const text = content.replace(/^\uFEFF/, "");
  const [, fence = "", body = ""] = /^(```|~~~)[^\n]*\n(.*)\n\1$/s.exec(text.trim()) ?? [];
  // A text with further fences is a document that happens to begin and end with a listing.
  return fence && !body.includes(fence) ? body : text;
}

/** Styles in JSX work only in a client component, which has to say so in its first statement. */
export function addClientDirective(filename: string, content: string): string {
  const needsDirective = /\.[jt]sx$/i.test(filename) && /<style\s+jsx\b/.test(content);
  return needsDirective && !/^\s*["']use client["']/m.test(content) ? `"use client";\n\n${content}` : content;
}
