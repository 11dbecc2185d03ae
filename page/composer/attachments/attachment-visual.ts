/*
 * Derives what can be said of an attachment without opening it: a badge from its kind and file
 * extension, and a line with its kind and size.
 */
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  file: { "zh-CN": "文件", "en-US": "File" },
  image: { "zh-CN": "图片", "en-US": "Image" },
  directory: { "zh-CN": "文件夹", "en-US": "Folder" },
});

export interface AttachmentVisual {
  type: string;
  label: string;
}

const visualsByExtension: readonly [extensions: string, visual: AttachmentVisual][] = [
  ["xls xlsx csv tsv", { type: "sheet", label: "X" }],
  ["pdf", { type: "pdf", label: "PDF" }],
  ["doc docx rtf", { type: "doc", label: "W" }],
  ["ppt pptx key", { type: "deck", label: "PPT" }],
  ["sql", { type: "sql", label: "SQL" }],
  ["html htm xml css js ts tsx jsx json md py sh yaml yml", { type: "code", label: "</>" }],
];

/** The badge that stands for an attachment without a picture. */
export function attachmentVisual({ kind, name }: Pick<PromptAttachmentSnapshot, "kind" | "name">): AttachmentVisual {
  // Comes before the extension, so a folder named "notes.md" is not taken for code.
  if (kind === "directory") return { type: "folder", label: "DIR" };
  // Without a dot the whole name counts as the extension: "Makefile" ends as FILE, but a file
  // named just "pdf" gets the PDF badge.
  const extension = name.slice(name.lastIndexOf(".") + 1).toLowerCase();
  const known = visualsByExtension.find(([extensions]) => extensions.split(" ").includes(extension));
  return known?.[1] ?? { type: "file", label: "FILE" };
}

/** Such as "Image · 1.2 MB". */
export function attachmentMeta({ kind, size }: PromptAttachmentSnapshot): string {
  return size === null || kind === "directory" ? t(kind) : `${t(kind)} · ${byteSize(size)}`;
}

function byteSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const units = ["KB", "MB", "GB"];
  // Each unit spans ten powers of two. 1536 bytes give 10.58 / 10, so power 1 and "1.5 KB"; 15360
  // give "15 KB". Beyond the last unit the number just grows, as in "2048 GB".
  const power = Math.min(units.length, Math.floor(Math.log2(bytes) / 10));
  const amount = bytes / 1024 ** power;
  return `${amount.toFixed(amount < 10 ? 1 : 0)} ${units[power - 1]}`;
}
