import { hash } from "node:crypto";
import { readFileSync, statSync } from "node:fs";
import { basename, dirname, extname, join } from "node:path";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isText } from "../../../shared/rules.ts";
import { sanitizeGeneratedFileContent } from "../../actions/generated-content.ts";
import { canonicalPath } from "../../core/path-identity.ts";
import { resolveToolPath } from "../policy/policy-context.ts";
import type { EditFileFailurePlan, WriteFilePlan } from "./plan-records.ts";

type Workspace = string | null | undefined;
type FileText = Pick<GeneratedFile, "content" | "editedFrom">;

export interface FileChanges {
  /** The calls that apply, in reply order. */
  toolCalls: ToolCallUse[];
  /** The final content of each path that they change. */
  files: GeneratedFile[];
  /** The edits that don't apply. */
  failures: EditFileFailurePlan[];
}

/** Plans the writes and edits of one reply, each on top of what the earlier ones made of the same file. */
export function planFileChanges(toolCalls: readonly ToolCallUse[], workspacePath: Workspace): FileChanges {
  const planned = new Map<string, GeneratedFile>();
  const currentText = (path: string) => planned.get(canonicalPath(path)) ?? readEditTarget(path);
  const applied: ToolCallUse[] = [];
  const failures: EditFileFailurePlan[] = [];
  for (const call of toolCalls) {
    const plan =
      call.name === "edit_file"
        ? planEdit(call, workspacePath, currentText)
        : buildWriteFileToolPlan(call, workspacePath);
    if (plan?.type === "edit_file_failed") failures.push(plan);
    if (plan?.type !== "write_file") continue;
    const { type: _type, toolCall, ...file } = plan;
    planned.set(canonicalPath(join(file.destinationDirectory, file.filename)), file);
    applied.push(toolCall);
  }
  return { toolCalls: applied, files: [...planned.values()], failures };
}

export function buildWriteFileToolPlan(toolCall: ToolCallUse, workspacePath: Workspace): WriteFilePlan | null {
  const { content } = toolCall.input;
  const given = toolInputString(toolCall, "path");
  const path = given && resolveToolPath(given, workspacePath);
  if (toolCall.name !== "write_file" || !path || !isText(content)) return null;
  return writePlan(toolCall, path, { content: sanitizeGeneratedFileContent(content) });
}

/** One edit alone, against the file on disk; the edits of a whole reply go through `planFileChanges`. */
export function buildEditFileToolPlan(toolCall: ToolCallUse, workspacePath: Workspace): WriteFilePlan | null {
  const plan = planEdit(toolCall, workspacePath, readEditTarget);
  return plan.type === "write_file" ? plan : null;
}

export function buildEditFileFailurePlan(toolCall: ToolCallUse, workspacePath: Workspace): EditFileFailurePlan | null {
  const plan = planEdit(toolCall, workspacePath, readEditTarget);
  return plan.type === "edit_file_failed" ? plan : null;
}

function planEdit(
  toolCall: ToolCallUse,
  workspacePath: Workspace,
  currentText: (path: string) => FileText | null,
): WriteFilePlan | EditFileFailurePlan {
  const { old_string: oldText, new_string: newText, replace_all: replaceAll } = toolCall.input;
  const given = toolInputString(toolCall, "path");
  if (!given || !isText(oldText) || !isText(newText)) {
    return editFailure(toolCall, given, "missing required edit_file arguments");
  }
  const path = resolveToolPath(given, workspacePath);
  const current = path && currentText(path);
  if (!path || !current) return editFailure(toolCall, path ?? given, "file not found or unreadable");

  // Split and join count without overlaps and insert literally, where `replace` would expand "$&".
  const pieces = oldText === "" ? [current.content] : current.content.split(oldText);
  const matches = pieces.length - 1;
  if (matches === 0) return editFailure(toolCall, path, "old_string did not match unambiguously", 0);
  if (matches > 1 && replaceAll !== true)
    return editFailure(toolCall, path, `old_string matched ${matches} times`, matches);
  return writePlan(toolCall, path, { content: pieces.join(newText), editedFrom: current.editedFrom });
}

/** Strict, and with its byte order mark: the whole text is written back, so nothing may be lost in decoding. */
function readEditTarget(path: string): FileText | null {
  try {
    if (!statSync(path).isFile()) return null;
    const bytes = readFileSync(path);
    const content = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
    return { content, editedFrom: hash("sha256", bytes) };
  } catch {
    // The model is told that the file is missing or unreadable, whatever the cause.
    return null;
  }
}

function writePlan(toolCall: ToolCallUse, path: string, { content, editedFrom }: FileText): WriteFilePlan {
  return {
    type: "write_file",
    toolCall,
    destinationDirectory: dirname(path),
    filename: basename(path),
    content,
    contentKind: inferGeneratedContentKindFromPath(path),
    ...(editedFrom && { editedFrom }),
  };
}

function editFailure(
  toolCall: ToolCallUse,
  path: string | null,
  reason: string,
  matchCount: number | null = null,
): EditFileFailurePlan {
  return { type: "edit_file_failed", toolCall, path, reason, matchCount };
}

const codeExtensions = [".js", ".mjs", ".cjs", ".ts", ".tsx", ".jsx", ".py", ".ps1", ".sh", ".css"];

export function inferGeneratedContentKindFromPath(path: string): "html" | "code" | "text" {
  const extension = extname(path).toLowerCase();
  if (extension === ".html" || extension === ".htm") return "html";
  return codeExtensions.includes(extension) ? "code" : "text";
}
