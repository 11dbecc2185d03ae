/*
 * Turns an intent into the one suggestion that would carry it out. The intent's type selects a
 * builder from a table, and a type without an entry is treated as a copy or a move. Web, image and
 * read actions name the host's own executable, the two scans run a managed Python, and writes and
 * transfers become filesystem plans. Absent fields turn into empty strings or defaults, not into
 * errors.
 */
import { type CommandSuggestion, HOST_NATIVE_EXECUTABLE } from "../../../shared/agent/command-suggestion.ts";
import { actionCommand } from "../../../shared/agent/display-commands.ts";
import type { LocalActionIntent, LocalActionType } from "../../../shared/agent/local-action-intent.ts";
import { timedId } from "../../core/clock.ts";
import { hostPlatform } from "../../core/platform.ts";
import { corvantaManagedPythonCommand } from "../platform/python-commands.ts";
import { buildFilesystemActionSuggestion } from "./filesystem-suggestion.ts";
import { pathRulesFor } from "./path-rules.ts";
import { newPythonScriptPath } from "./python-scripts.ts";

/**
 * Applies only when an intent has no limit; a limit of 0 is kept.
 */
export const DEFAULT_RANK_LIMIT = 250;

type Builder = (intent: LocalActionIntent, platform: string) => CommandSuggestion;

/**
 * The compiler doesn't ask for missing types, so a new action that is neither a copy nor a move
 * needs an entry here, or it becomes a file copy. The web builders hand the address or query to
 * the command text alone, not to the arguments.
 */
const builders: Partial<Record<LocalActionType, Builder>> = {
  "read-web": ({ sourceUrl }) => ({
    id: timedId("read-web"),
    label: "Fetch URL contents",
    command: actionCommand("Fetch-Url", sourceUrl ?? ""),
    executable: HOST_NATIVE_EXECUTABLE,
    args: ["read-web"],
    reason: "Fetch and normalize a web page through the official web reader route before summarizing it.",
    permissionLevel: "safe",
  }),
  "search-web": ({ searchQuery }) => ({
    id: timedId("search-web"),
    label: "Search web results",
    command: actionCommand("Search-Web", searchQuery ?? ""),
    executable: HOST_NATIVE_EXECUTABLE,
    args: ["search-web"],
    reason: "Search the web through the official web search route before summarizing grounded results.",
    permissionLevel: "safe",
  }),
  "inspect-image": ({ sourcePath }) => ({
    id: timedId("inspect-image"),
    label: "Inspect image metadata",
    command: actionCommand("Inspect-Image", sourcePath ?? ""),
    executable: HOST_NATIVE_EXECUTABLE,
    args: ["inspect-image", sourcePath ?? ""],
    reason: "Inspect local image metadata through the native Host without inferring OCR or visual content.",
    permissionLevel: "safe",
  }),
  "read-file": ({ sourcePath }) => ({
    id: timedId("read-file"),
    label: "Read file contents",
    command: actionCommand("Read-Document", sourcePath ?? ""),
    executable: HOST_NATIVE_EXECUTABLE,
    args: ["read-file", sourcePath ?? ""],
    reason: "Read the referenced local document through the structured DocumentEvidence extractor.",
    permissionLevel: "safe",
  }),
  "scan-pdf-directory": buildPdfScan,
  "resume-school-ranking": buildSchoolRanking,
  "write-file": buildWrite,
  "write-html": buildWrite,
};

/** The one suggestion that carries out an intent. */
export function buildLocalActionCommand(
  intent: LocalActionIntent,
  platform: string = hostPlatform(),
): CommandSuggestion {
  return (builders[intent.type] ?? buildTransfer)(intent, platform);
}

/** What the action is about, as its messages name it. */
export function resolveLocalActionTargetLabel(intent: LocalActionIntent): string {
  // With a folder the label is the full target: `/out` and the source `/in/a.txt` give
  // `/out/a.txt`. Otherwise the first non-empty field is used.
  if (intent.destinationDirectory) return destinationOf(intent, hostPlatform());
  return intent.sourceUrl || intent.outputPath || intent.sourcePath || intent.searchQuery || "the requested target";
}

function buildPdfScan({ sourcePath, searchQuery, outputPath }: LocalActionIntent, platform: string): CommandSuggestion {
  // The report goes last and is left out if there is none. Behind the script path it is the fourth
  // argument, where `reportsOf` looks for it, so an empty keyword must still hold its place.
  const values = [sourcePath ?? "", searchQuery ?? "", ...(outputPath ? [outputPath] : [])];
  // Without an output path the scan only prints; with one it writes a CSV, which is why the
  // permission level changes. The script doesn't exist yet: `writeTemporaryPythonScript` finds it
  // by the start of the id and this path, and then creates it.
  return {
    id: timedId("scan-pdf-directory"),
    label: "Scan PDF directory",
    command: actionCommand("Scan-Pdf-Directory", ...values),
    executable: corvantaManagedPythonCommand(platform),
    args: [newPythonScriptPath("scan-pdf-directory"), ...values],
    reason: outputPath
      ? "Scan local PDF files for the requested keyword, write the CSV report, and verify it on disk."
      : "Scan local PDF files for the requested keyword and print matched candidate rows.",
    permissionLevel: outputPath ? "approval_required" : "safe",
  };
}

function buildSchoolRanking(intent: LocalActionIntent, platform: string): CommandSuggestion {
  // Unlike the PDF scan, this list has a fixed length of three: without a limit and a report it
  // ends in `250` and an empty string.
  const values = [intent.sourcePath ?? "", String(intent.rankLimit ?? DEFAULT_RANK_LIMIT), intent.outputPath ?? ""];
  return {
    id: timedId("resume-school-ranking"),
    label: "Scan resume schools and rank",
    command: actionCommand("Scan-Pdf-Resume-School-Ranking", ...values),
    executable: corvantaManagedPythonCommand(platform),
    args: [newPythonScriptPath("resume-school-ranking"), ...values],
    reason:
      "Scan resume PDFs, extract school names, search alumni ranking evidence, export CSV, and verify it on disk.",
    permissionLevel: "approval_required",
  };
}

function buildWrite(intent: LocalActionIntent, platform: string): CommandSuggestion {
  const isHtml = intent.type === "write-html";
  // The name is settled before the path is built, because `destinationOf` would otherwise fall
  // back to the source's name.
  const filename = intent.filename || (isHtml ? "generated-output.html" : "generated-output.txt");
  // A leading byte order mark is dropped, so the file begins with its text.
  return buildFilesystemActionSuggestion(
    {
      kind: "write_file",
      destinationPath: destinationOf({ ...intent, filename }, platform),
      content: (intent.content ?? "").replace(/^\uFEFF/, ""),
      encoding: "utf8",
      createParentDirectories: true,
    },
    {
      label: isHtml ? "Write HTML file" : "Write file",
      reason: "Write the generated output to the approved path with the Host's file operations and verify it on disk.",
    },
  );
}

function buildTransfer(intent: LocalActionIntent, platform: string): CommandSuggestion {
  // As the fallback builder, this treats any type other than the two moves as a copy, and any
  // other than the two directory types as a file. `move-directory` gives the kind `move_directory`
  // and the label `Move folder to target folder`.
  const isMove = intent.type === "move-file" || intent.type === "move-directory";
  const isFolder = intent.type === "move-directory" || intent.type === "copy-directory";
  const [verb, subject] = [isMove ? "Move" : "Copy", isFolder ? "folder" : "file"];
  return buildFilesystemActionSuggestion(
    {
      kind: `${isMove ? "move" : "copy"}_${isFolder ? "directory" : "file"}`,
      sourcePath: intent.sourcePath ?? "",
      destinationPath: destinationOf(intent, platform),
      createParentDirectories: true,
    },
    {
      label: `${verb} ${subject} to target folder`,
      reason: `${verb} the approved local ${subject} with the Host's file operations and verify it on disk.`,
    },
  );
}

function destinationOf(intent: LocalActionIntent, platform: string): string {
  const folder = intent.destinationDirectory ?? "";
  const source = intent.sourcePath ?? "";
  // A stated name renames the target; otherwise the source's own name is kept. Source and folder
  // each follow their own path rules: on Linux, `C:\in\a.txt` and `/out` give `/out/a.txt`,
  // whereas POSIX rules would take the whole Windows path for a name. An empty folder leaves just
  // the name.
  const name = intent.filename || pathRulesFor(source, platform).basename(source);
  return pathRulesFor(folder, platform).join(folder, name);
}
