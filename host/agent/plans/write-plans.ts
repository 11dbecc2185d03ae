import { isUtf8 } from "node:buffer";
import { hash } from "node:crypto";
import { readFileSync } from "node:fs";
import { basename, dirname, extname, join } from "node:path";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isText } from "../../../shared/rules.ts";
import { sanitizeGeneratedFileContent } from "../../actions/generated-content.ts";
import { decodeText } from "../../core/decode-text.ts";
import { encodeLike } from "../../core/encode-text.ts";
import { canonicalPath, statsOf } from "../../core/path-identity.ts";
import { textAtStart } from "../../core/storage/text-at-start.ts";
import { letOthersRun } from "../../core/time-slices.ts";
import { resolveToolPath } from "../policy/policy-context.ts";
import { fitsOneRead } from "../tools/file-pages.ts";
import type { EditFileFailurePlan, WriteFilePlan } from "./plan-records.ts";
import { isMostlyCrlf, replaceText } from "./replace-text.ts";

/** Reading, decoding and comparing a longer file would hold everything else. */
const MAX_EDITED_BYTES = 4 * 1024 * 1024;

type Workspace = string | null | undefined;
type FileText = Pick<GeneratedFile, "content" | "editedFrom">;
type TextReader = (path: string) => FileText | null;

export interface FileChanges {
  /** The calls that apply, in reply order. */
  toolCalls: ToolCallUse[];
  /** The final content of each path that they change. */
  files: GeneratedFile[];
  /** The edits that don't apply. */
  failures: EditFileFailurePlan[];
}

/** Plans the writes and edits of one reply, each on top of what the earlier ones made of the same file. */
export async function planFileChanges(
  toolCalls: readonly ToolCallUse[],
  workspacePath: Workspace,
): Promise<FileChanges> {
  const planned = new Map<string, GeneratedFile>();
  const currentText = (path: string) => planned.get(canonicalPath(path)) ?? readEditTarget(path);
  const applied: ToolCallUse[] = [];
  const failures: EditFileFailurePlan[] = [];
  for (const call of toolCalls) {
    // Each edit reads and copies its whole file.
    await letOthersRun();
    const isEdit = call.name === "edit_file";
    const plan = isEdit
      ? buildEditFileToolPlan(call, workspacePath, currentText)
      : buildWriteFileToolPlan(call, workspacePath);
    if (!plan) {
      const failure = isEdit && buildEditFileFailurePlan(call, workspacePath, currentText);
      if (failure) failures.push(failure);
      continue;
    }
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
  return writePlan(toolCall, path, { content: withLineEndsOf(path, sanitizeGeneratedFileContent(content)) });
}

/** Models write "\n" whatever the file has that they replace. */
function withLineEndsOf(path: string, content: string): string {
  const replaced = content.includes("\r") ? "" : (textAtStart(path) ?? "");
  return isMostlyCrlf(replaced) ? content.replaceAll("\n", "\r\n") : content;
}

/** The whole edited file, or null when the edit doesn't apply. */
function buildEditFileToolPlan(
  toolCall: ToolCallUse,
  workspacePath: Workspace,
  read: TextReader,
): WriteFilePlan | null {
  const { path, current, edit } = tryEdit(toolCall, workspacePath, read);
  if (!path || !current || !edit?.applies) return null;
  return writePlan(toolCall, path, { content: edit.content, editedFrom: current.editedFrom });
}

/** Why the edit doesn't apply, or null when it does. */
function buildEditFileFailurePlan(
  toolCall: ToolCallUse,
  workspacePath: Workspace,
  read: TextReader,
): EditFileFailurePlan | null {
  const { given, path, current, edit, isComplete } = tryEdit(toolCall, workspacePath, read);
  if (edit?.applies) return null;
  const isLongFile = !!path && !fitsOneRead(current?.content ?? textAtStart(path) ?? "");
  const failure = { type: "edit_file_failed", toolCall, path: path ?? given, matchCount: null, isLongFile } as const;
  if (!isComplete) return { ...failure, path: given, reason: "missing required edit_file arguments" };
  if (!edit && path && isTooLarge(path)) return { ...failure, reason: "the file is too large", isTooLarge: true };
  if (!edit) return { ...failure, reason: "file not found or unreadable" };
  const { matchCount } = edit;
  return {
    ...failure,
    matchCount,
    reason: matchCount ? `old_string matched ${matchCount} times` : "old_string was not found",
  };
}

function tryEdit(toolCall: ToolCallUse, workspacePath: Workspace, read: TextReader) {
  const { old_string: oldText, new_string: newText, replace_all: replaceAll } = toolCall.input;
  const given = toolInputString(toolCall, "path");
  const path = given && resolveToolPath(given, workspacePath);
  const current = path ? read(path) : null;
  const isComplete = !!given && isText(oldText) && isText(newText);
  const replaced = isComplete && current ? replaceText(current.content, oldText, newText) : null;
  const edit = replaced && {
    ...replaced,
    applies: replaced.matchCount === 1 || (replaced.matchCount > 1 && replaceAll === true),
  };
  return { given, path, current, isComplete, edit };
}

const isTooLarge = (path: string) => (statsOf(path)?.size ?? 0) > MAX_EDITED_BYTES;

/** With its byte order mark. Null when the text can't be written back without a loss. */
function readEditTarget(path: string): FileText | null {
  try {
    if (!statsOf(path)?.isFile() || isTooLarge(path)) return null;
    const bytes = readFileSync(path);
    const editedFrom = hash("sha256", bytes);
    // Nothing is lost on the way back from it, and no other encoding is as quick.
    if (isUtf8(bytes)) return { content: bytes.toString(), editedFrom };
    const encoding = decodeText(bytes)?.encoding;
    const content = new TextDecoder(encoding, { fatal: true, ignoreBOM: true }).decode(bytes);
    return encodeLike(content, bytes).equals(bytes) ? { content, editedFrom } : null;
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

const codeExtensions = [".js", ".mjs", ".cjs", ".ts", ".tsx", ".jsx", ".py", ".ps1", ".sh", ".css"];

export function inferGeneratedContentKindFromPath(path: string): "html" | "code" | "text" {
  const extension = extname(path).toLowerCase();
  if (extension === ".html" || extension === ".htm") return "html";
  return codeExtensions.includes(extension) ? "code" : "text";
}
