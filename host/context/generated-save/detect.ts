// Turns an answer that offers to save its own code block into a proposed write.
import { existsSync } from "node:fs";
import { dirname, isAbsolute, join, resolve } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { canonicalPath, isInside } from "../../core/path-identity.ts";
import { readCodeBlocks, readHereString, selectBestSaveCodeBlock } from "./code-blocks.ts";
import { detectFilenameFromContent } from "./filename.ts";
import { extractGeneratedSavePayload } from "./payload.ts";
import { detectSaveTargetPath } from "./target-path.ts";

/**
 * There is no source file to copy from: the content itself travels with the write.
 */
export interface GeneratedFileWrite {
  type: "write-file" | "write-html";
  sourcePath: null;
  destinationDirectory: string;
  filename: string;
  content: string;
}

/**
 * Looked for anywhere in the answer, and it overrules an offer elsewhere in it. Up to two words
 * may stand between the negation and the verb, so "not going to save" counts. In the first Chinese
 * branch up to eight characters may, but no comma or full stop.
 */
export const NO_SAVE_REQUEST_PATTERN =
  /(?:不会|不要|不用|不再|不需要?|无需|无法|不能|请勿|暂不)[^，。\n]{0,8}(?:保存|写入)|不(?:保存|写入)|(?:\bnot|n['’]t|\bcannot|\bnever|\bwithout|\bno need to)\s+(?:\w+\s+){0,2}(?:sav(?:e|ing)|writ(?:e|ing))\b/i;
/** The answer offers or announces a save of its own; advice on what the user could do is none. */
export const SAVE_REQUEST_PATTERN =
  /(?:我(?:将|会|来|可以|现在|这就)|准备|即将|将(?:会|被)?|是否|要不要|需要我|确认后|批准后)[^。\n]{0,40}(?:保存|写入|写到|存为)|\b(?:I(?:['’]ll| will| can| am going to|['’]m going to)|(?:shall|should) I|let me|(?:want|like) me to|ready to)\s+(?:\w+\s+){0,2}(?:save|write)\b|\bwill be (?:saved|written)\b/i;

/** The write never leaves the workspace and never replaces a file. */
export function detectPendingIntentFromAssistant(
  message: { id: string; content: string },
  workspacePath: string,
  turnMessageId: string,
  buildWriteCommand: (write: GeneratedFileWrite) => CommandSuggestion | null,
): PendingIntent | null {
  const answer = message.content;
  if (!workspacePath || NO_SAVE_REQUEST_PATTERN.test(answer) || !SAVE_REQUEST_PATTERN.test(answer)) return null;
  // The target path is found first because its extension decides which block is taken.
  const block = selectBestSaveCodeBlock(readCodeBlocks(answer), detectSaveTargetPath(answer));
  // Without a usable block a PowerShell here-string must be present; the payload is then extracted
  // with empty code.
  if (!block && readHereString(answer) === null) return null;
  const payload = extractGeneratedSavePayload(answer, block?.code ?? "");
  const { content, explicitPath, contentKind } = payload;
  // A relative path is refused rather than resolved against the workspace or the process's folder.
  if (!content || !explicitPath || !isAbsolute(explicitPath)) return null;

  // Resolving first removes any "..": "/work/../out.py" gives the folder "/", which then fails the
  // test for a workspace of "/work".
  const destinationDirectory = dirname(resolve(explicitPath));
  // Both sides are made canonical before they are compared, so a folder reached through a link is
  // judged by where it leads.
  if (!isInside(canonicalPath(destinationDirectory), canonicalPath(workspacePath))) return null;
  const filename = payload.filename || detectFilenameFromContent(answer, block?.language ?? null, contentKind);
  const path = join(destinationDirectory, filename);
  // This tells only that nothing is there at the time of detection, not when the write is carried
  // out later.
  if (existsSync(path)) return null;

  // Nothing is written here; the result only describes the save. The command may be null if the
  // builder declines, and its content ends in a line break that the intent's own content may lack.
  return {
    id: timedId("pending"),
    kind: "save_generated_file",
    title: "Save generated file",
    detail: `Save the generated ${contentKind} into ${path}.`,
    commandSuggestion: buildWriteCommand({
      type: contentKind === "html" ? "write-html" : "write-file",
      sourcePath: null,
      destinationDirectory,
      filename,
      content: content.endsWith("\n") ? content : `${content}\n`,
    }),
    sourceMessageId: message.id,
    turnMessageId,
    content,
    destinationDirectory,
    filename,
    contentKind,
    createdAt: nowIso(),
  };
}
