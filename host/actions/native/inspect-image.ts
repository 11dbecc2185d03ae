// Tells an image's size and format. It never looks at what the image shows, and its reply says so.
import { readFile, stat } from "node:fs/promises";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { loadImageLibrary } from "../../core/image-library.ts";
import { recordOfRun } from "../results/run-record.ts";
import { failedAction, finishedAction } from "./action-outcome.ts";

/**
 * Turns an image path into a text report, and that report into the assistant's reply. A run goes
 * from executeNativeImageCommand through inspectLocalImageMetadata, which throws on bad input, to
 * the formatter; a thrown error becomes a failed record. The reply builder gets only the report's
 * text, so the labels the formatter writes and those the reply looks up must stay the same.
 */
export interface ImageInspectionMetadata {
  path: string;
  width: number;
  height: number;
  format: string;
  fileSize: number;
  ocrStatus: "ocr_unavailable";
  nextAction: "needs_vision_provider";
}

export async function inspectLocalImageMetadata(imagePath: string): Promise<ImageInspectionMetadata> {
  const path = imagePath.trim();
  if (!path) throw new Error("Source image path is required.");
  // Any failure of stat, a denied folder included, ends as "not found".
  const found = await stat(path).catch(() => null);
  if (!found) throw new Error(`Source image not found: ${path}`);
  if (!found.isFile()) throw new Error(`Source image must be a file: ${path}`);

  const openImage = await loadImageLibrary();
  // The format comes from the bytes and not from the ending: a JPEG saved as a.png is reported as
  // jpeg.
  const { width, height, format } = await openImage(await readFile(path)).metadata();
  if (!width || !height || !format) throw new Error(`Image metadata is incomplete: ${path}`);
  const fileSize = found.size;
  return { path, width, height, format, fileSize, ocrStatus: "ocr_unavailable", nextAction: "needs_vision_provider" };
}

export function formatImageInspectionMetadata(image: ImageInspectionMetadata): string {
  return [
    "Image metadata:",
    `- Path: ${image.path}`,
    `- Width: ${image.width}`,
    `- Height: ${image.height}`,
    `- Format: ${image.format}`,
    `- FileSize: ${image.fileSize}`,
    `- OCRStatus: ${image.ocrStatus}`,
    `- NextAction: ${image.nextAction}`,
  ].join("\n");
}

/** The assistant's reply, made from the output of an inspection. */
export function buildImageInspectionResponseV2(stdout: string): string {
  // Reads one labelled value back: "- Width: 3" gives "3". A label that is absent, as in the empty
  // output of a failed run, gives "unknown" and no error.
  const value = (name: string, form = "\\d+") =>
    new RegExp(`- ${name}:\\s*(${form})`, "i").exec(stdout)?.[1]?.trim() ?? "unknown";
  return [
    "已完成检查。本次仅检查了图片属性。",
    `尺寸：${value("Width")} × ${value("Height")} 像素`,
    `格式：${value("Format", ".+")}`,
    `文件大小：${value("FileSize")} 字节`,
    "",
    "本次未识别图片文字或分析画面内容。",
  ].join("\n");
}

export async function executeNativeImageCommand(
  suggestion: CommandSuggestion,
  executionId: string,
  startedAt: string,
): Promise<ExecutionRecord> {
  // The path is the second argument; a missing one becomes "" and so a failed record.
  const outcome = await inspectLocalImageMetadata(suggestion.args[1] ?? "").then(
    (image) => finishedAction(suggestion, formatImageInspectionMetadata(image)),
    (error) =>
      failedAction("Image metadata inspection failed.", `Image metadata inspection failed: ${errorMessage(error)}`),
  );
  return recordOfRun({ suggestion, executionId, startedAt }, outcome);
}
