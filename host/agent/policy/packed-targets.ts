// Text written over a Word file or a picture destroys it, and makes no new one either.
import { basename, extname } from "node:path";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { words } from "../../../shared/text/words.ts";
import { textAtStart } from "../../core/storage/text-at-start.ts";
import { reject, type ToolCallValidation } from "./validation.ts";

/** The Python packages that open, change and save such a file. */
const libraries = new Map([
  [".docx", "python-docx (set the text only of runs that need it: others hold comments, notes and pictures)"],
  [".xlsx", "openpyxl"],
  [".xlsm", "openpyxl"],
  [".pptx", "python-pptx"],
  [".pdf", "pypdf for an existing PDF, reportlab for a new one"],
]);

const otherFormats = new Set(
  words(".doc .xls .ppt .odt .ods .odp .png .jpg .jpeg .gif .webp .mp3 .wav .mp4 .mov .zip .gz .7z .sqlite .sqlite3"),
);

/** Returns the rejection, or null for a file that holds text. */
export function refuseTextInPackedFile(toolCall: ToolCallUse, path: string): ToolCallValidation | null {
  const extension = extname(path).toLowerCase();
  const library = libraries.get(extension);
  if (!library && !otherFormats.has(extension) && textAtStart(path) !== null) return null;
  return reject(
    toolCall,
    `${basename(path)} is no text file: write_file and edit_file would destroy it. Nothing was written. Save a short Python script that opens or creates it with ${library ?? "a library for its format"}, changes only what the user wants and keeps the rest, then run the script with run_command. If a package is missing, the Host offers to install it.`,
  );
}
