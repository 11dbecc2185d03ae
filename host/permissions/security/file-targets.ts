// The files and folders that a tool call touches.
import { basename, isAbsolute, join, resolve } from "node:path";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isNonBlank, isText } from "../../../shared/rules.ts";
import { isTransferOperation } from "../../agent/policy/run-command-operation.ts";
import { isDirectory } from "./is-directory.ts";

export interface FileTarget {
  path: string;
  /** The target stands for a whole directory tree. */
  recursive?: boolean | undefined;
}

type Workspace = string | null | undefined;

export const fileSearchTools: readonly string[] = ["glob_search", "grep_search"];
export const fileReadingTools: readonly string[] = ["read_file", "view_image", ...fileSearchTools];
export const fileWritingTools: readonly string[] = ["write_file", "edit_file"];

/**
 * An empty list means that no file is named: another tool, or a blank path with nothing to stand
 * in for it. In workspace /w, `read_file` of "a.txt" gives /w/a.txt, while a search without a path
 * takes all of /w as a tree.
 */
export function fileToolTargets(call: Pick<ToolCallUse, "name" | "input">, workspace: Workspace): FileTarget[] {
  const { name, input } = call;
  if (name === "run_command") return transferTargets(call, workspace);
  if (fileSearchTools.includes(name)) {
    const path = absolutePath(input.path, workspace) ?? absolutePath(workspace, null);
    return path ? [{ path, recursive: true }] : [];
  }
  if (!fileReadingTools.includes(name) && !fileWritingTools.includes(name)) return [];
  const path =
    absolutePath(input.path, workspace) ?? (name === "read_file" ? absolutePath(input.file_path, workspace) : null);
  return path ? [{ path }] : [];
}

/** The name under which an access is approved: the tool, or for `run_command` its operation. */
export function fileOperationName({ name, input }: Pick<ToolCallUse, "name" | "input">): string {
  return name === "run_command" && isText(input.operation) ? input.operation.trim().toLowerCase() : name;
}

/** The call in the form that is fingerprinted, so that two spellings of one access are the same access. */
export function normalizeFilePolicyToolCall(call: ToolCallUse, workspace: Workspace): ToolCallUse {
  if (!fileReadingTools.includes(call.name) && !fileWritingTools.includes(call.name)) return call;
  const input = { ...call.input };
  const [target] = fileToolTargets(call, workspace);
  // A search without a path gets the workspace written in, so it equals the same search that names
  // the workspace. With no target the input keeps its path as it came.
  if (target) input.path = target.path;
  if (fileSearchTools.includes(call.name) && isText(input.pattern)) input.pattern = input.pattern.trim();
  return { ...call, input };
}

/**
 * Copying /a/x.txt to an existing folder /b gives /a/x.txt, /b and /b/x.txt, since the file lands
 * beneath the folder under its own name. If /b is no folder, the targets are /a/x.txt and /b. The
 * slash is looked for in the raw input because `resolve` has already removed it from
 * `destination`.
 */
function transferTargets(call: Pick<ToolCallUse, "name" | "input">, workspace: Workspace): FileTarget[] {
  const operation = fileOperationName(call);
  if (!isTransferOperation(operation)) return [];
  const source = absolutePath(call.input.source_path, workspace);
  const destination = absolutePath(call.input.destination_path, workspace);
  if (!source || !destination) return [];
  const target = (path: string) => (operation.endsWith("_directory") ? { path, recursive: true } : { path });
  // A new folder is named with a slash at the end.
  return isDirectory(destination) || /[\\/]$/.test(String(call.input.destination_path))
    ? [target(source), { path: destination }, target(join(destination, basename(source)))]
    : [target(source), target(destination)];
}

/**
 * Gives null for a blank value, which callers take as "not named". A relative path without a
 * workspace throws instead, since resolving it would silently use the working directory of the
 * process. `resolve` also folds "..", so /w/a/../b becomes /w/b.
 */
function absolutePath(value: unknown, workspace: Workspace): string | null {
  if (!isNonBlank(value)) return null;
  const path = value.trim();
  if (isAbsolute(path)) return resolve(path);
  if (!workspace) throw new Error("File access requires an absolute path or workspace.");
  return resolve(workspace, path);
}
