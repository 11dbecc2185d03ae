/*
 * Decides which file operations an approved action stands for. Generated files come first: each is
 * prepared into a path with its final content and then turned into a write plan. Without files,
 * the plan inside the suggestion is used. The preparation is shared with the search for equal
 * earlier writes, so both see the same paths and contents.
 */
import { join } from "node:path";
import { type CommandSuggestion, HOST_NATIVE_EXECUTABLE } from "../../../shared/agent/command-suggestion.ts";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import { type FileHandlingPlan, filesOfPlan, generatedFileText } from "../../actions/generated-content.ts";
import { countBreaks } from "../../core/line-breaks.ts";
import { perRecord } from "../../core/records/per-record.ts";
import {
  type FilesystemActionPlan,
  type FileWritePlan,
  filesystemActionPlanFromSuggestion,
} from "./filesystem-action-plan.ts";

/** Decodes a binary file that may be written, and throws for any other. */
export type BinaryEvidenceDecoder = (file: GeneratedFile) => Uint8Array;

/**
 * Compared by identity in filesystemActionPlansForExecution, so a wrapper around it counts as
 * another decoder.
 */
export const fromBase64: BinaryEvidenceDecoder = ({ content }) => Buffer.from(content, "base64");

export interface PreparedFile {
  file: GeneratedFile;
  destinationPath: string;
  /** Bytes for a binary file, else the final text. */
  content: Uint8Array | string;
  /** The lines of a text; 0 for bytes. */
  added: number;
}

/**
 * Throws whatever the decoder throws, which the search for equal writes takes as "never written".
 */
export function prepareGeneratedFileForBatchWrite(file: GeneratedFile, decode: BinaryEvidenceDecoder): PreparedFile {
  const destinationPath = join(file.destinationDirectory, file.filename);
  if (file.encoding === "base64") return { file, destinationPath, content: decode(file), added: 0 };
  const content = generatedFileText(file);
  return { file, destinationPath, content, added: lineCount(content) };
}

/** The file operations by which an approved action runs; null for an ordinary command. */
export function filesystemActionPlansForExecution(
  plan: FileHandlingPlan | null,
  suggestion: CommandSuggestion,
  decode: BinaryEvidenceDecoder = fromBase64,
): FilesystemActionPlan[] | null {
  const files = filesOfPlan(plan);
  if (files.length > 0) {
    // writePlanOf takes the file alone, so it can only serve the default decoder; with any other,
    // the plans are built anew.
    return files.map(
      decode === fromBase64 ? writePlanOf : (file) => writePlan(prepareGeneratedFileForBatchWrite(file, decode)),
    );
  }

  const carried = filesystemActionPlanFromSuggestion(suggestion);
  if (carried) return [carried];
  const isFileAction = ["filesystem-action", "filesystem-action-batch"].includes(suggestion.args[0] ?? "");
  // A batch suggestion carries no plan of its own, so without files it ends here instead of
  // passing for an ordinary command.
  if (suggestion.executable === HOST_NATIVE_EXECUTABLE && isFileAction) {
    throw new Error("Approved filesystem action payload is missing or invalid.");
  }
  return null;
}

const writePlanOf = perRecord((file: GeneratedFile) => writePlan(prepareGeneratedFileForBatchWrite(file, fromBase64)));

/**
 * Bytes travel as base64 because a plan's content is a string that must survive JSON.
 */
function writePlan({ file, destinationPath, content }: PreparedFile): FileWritePlan {
  return {
    kind: "write_file",
    destinationPath,
    ...(typeof content === "string"
      ? { content, encoding: "utf8" }
      : { content: Buffer.from(content).toString("base64"), encoding: "base64" }),
    createParentDirectories: true,
    ...(file.editedFrom !== undefined && { replaces: file.editedFrom }),
  };
}

/**
 * A last line without a break counts too: "a\nb" has one break and two lines, "a\n" one and one,
 * "" none.
 */
export function lineCount(text: string): number {
  const breaks = countBreaks(text);
  return text === "" || text.endsWith("\n") ? breaks : breaks + 1;
}
