// The policy that every tool call passes before it runs: is this what the user named or handed over in this turn?
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isText } from "../../../shared/rules.ts";
import { hostPlatform } from "../../core/platform.ts";
import { looksLikeProviderManagedPythonInstall, looksLikeTransfer } from "./command-predicates.ts";
import {
  validateFeishuDocumentCreate,
  validateFeishuSource,
  validateWecomToolCall,
  type WecomCatalog,
} from "./connector-requests.ts";
import { refuseTextInPackedFile } from "./packed-targets.ts";
import { BLANK_AT_END, endsInBlank, isAllowedPath, PATH_NOT_ALLOWED } from "./path-policy.ts";
import { type FilePolicyContext, resolveToolPath } from "./policy-context.ts";
import { normalizeReadFileToolCall, validateReadFileArguments } from "./read-arguments.ts";
import { isTransferOperation, resolveRunCommandOperation } from "./run-command-operation.ts";
import { validateTransfer } from "./transfers.ts";
import { accept, reject, type ToolCallValidation } from "./validation.ts";
import { type EvidenceResolver, validateWriteProvenance } from "./write-provenance.ts";

export interface PolicyOptions {
  platform?: NodeJS.Platform;
  wecomCatalog?: WecomCatalog;
}

/**
 * What each validator gets. The platform is required here, unlike in the options, because the
 * entry point has already filled in the default.
 */
interface Policy extends PolicyOptions {
  context: FilePolicyContext;
  evidence: EvidenceResolver | null;
  platform: NodeJS.Platform;
}

/**
 * A validator returns a whole validation and not a yes or no, because accepting may also change
 * the call, for example by making its path absolute.
 */
type Validator = (toolCall: ToolCallUse, policy: Policy) => ToolCallValidation;

/**
 * Keyed by the tool's name. A new tool that takes a path, a command or text to write needs an
 * entry here, or its input goes through unchecked. A Map also finds nothing for a name such as
 * `constructor`, which a plain object would inherit.
 */
const validators = new Map<string, Validator>([
  ["read_file", validateRead],
  ["view_image", (toolCall, policy) => missingText(toolCall, "path") ?? validatePath(toolCall, policy)],
  ["glob_search", validateSearch],
  ["grep_search", validateSearch],
  ["write_file", (toolCall, policy) => validateWrite(toolCall, policy, "content")],
  ["edit_file", (toolCall, policy) => validateWrite(toolCall, policy, "new_string")],
  ["run_command", validateRunCommand],
  ["search_web", (toolCall, policy) => validateWebCall(toolCall, policy, "query")],
  ["fetch_url", (toolCall, policy) => validateWebCall(toolCall, policy, "url")],
  ["wecom_read", (toolCall, { context, wecomCatalog }) => validateWecomToolCall(toolCall, context, wecomCatalog)],
  ["wecom_write", (toolCall, { context, wecomCatalog }) => validateWecomToolCall(toolCall, context, wecomCatalog)],
  ["feishu_doc_create", (toolCall, { context }) => validateFeishuDocumentCreate(toolCall, context)],
  ["feishu_source", (toolCall, { context }) => validateFeishuSource(toolCall, context)],
]);

/** Callers go on with the accepted call, never with the one that the model sent. Tools without rules here pass. */
export function validateProviderToolCall(
  toolCall: ToolCallUse,
  context: FilePolicyContext,
  evidence: EvidenceResolver | null = null,
  { platform = hostPlatform(), wecomCatalog }: PolicyOptions = {},
): ToolCallValidation {
  const validate = validators.get(toolCall.name);
  return validate ? validate(toolCall, { context, evidence, platform, wecomCatalog }) : accept(toolCall);
}

/**
 * Normalizing comes first, so that a lone `file_path` has become `path` by the time the arguments
 * are checked. With both `path` and `file_path` given, the call stays as it is, and the check then
 * rejects it for the leftover `file_path`.
 */
function validateRead(given: ToolCallUse, policy: Policy): ToolCallValidation {
  const toolCall = normalizeReadFileToolCall(given);
  const result = validateReadFileArguments(toolCall);
  if (result) return { ok: false, result };
  // A bare resource_ref is judged once the ledger has turned it into a path.
  return toolInputString(toolCall, "path") ? validatePath(toolCall, policy) : accept(toolCall);
}

/**
 * Only the pattern is required. A search without a path covers the workspace, whereas `view_image`
 * must name its file.
 */
function validateSearch(toolCall: ToolCallUse, policy: Policy): ToolCallValidation {
  return missingText(toolCall, "pattern") ?? validatePath(toolCall, policy);
}

/** Accepts the call with its `path` made absolute; without one it names the workspace. */
function validatePath(toolCall: ToolCallUse, { context, platform }: Policy): ToolCallValidation {
  const path = resolveToolPath(toolInputString(toolCall, "path")?.trim() ?? ".", context.workspacePath, platform);
  if (!path) return reject(toolCall, "Use an absolute path or select a workspace first.");
  if (endsInBlank(path)) return reject(toolCall, BLANK_AT_END);
  if (!isAllowedPath(path, context, platform)) return reject(toolCall, PATH_NOT_ALLOWED);
  // The checked path replaces the given one, so the tool opens exactly what the policy judged and
  // doesn't resolve a relative path a second time.
  return accept(toolCall, { ...toolCall.input, path });
}

/**
 * `textKey` is the field with the text to be written: `content` for `write_file`, `new_string` for
 * `edit_file`. The checks run from the plain arguments to the path and then to the target and its
 * sources, and the first refusal is the answer. If none refuses, the call accepted by
 * `validatePath` goes on, with its absolute path.
 */
function validateWrite(toolCall: ToolCallUse, policy: Policy, textKey: string): ToolCallValidation {
  const text = toolCall.input[textKey];
  // Only the type matters here. Unlike the path, the text may be empty, as when an edit replaces a
  // passage with nothing.
  if (!isText(text)) return reject(toolCall, `Provide ${textKey} as a string for ${toolCall.name}.`);
  const placed = missingText(toolCall, "path") ?? validatePath(toolCall, policy);
  if (!placed.ok) return placed;
  const { context, evidence, platform } = policy;
  // The last two checks get the absolute path, since the provenance check compares it with the
  // local sources of the turn to leave out the target itself.
  const target = String(placed.toolCall.input.path);
  return (
    refuseTextInPackedFile(toolCall, target) ??
    validateWriteProvenance(toolCall, target, text, context, evidence, platform) ??
    placed
  );
}

function validateRunCommand(toolCall: ToolCallUse, { context, platform }: Policy): ToolCallValidation {
  const operation = resolveRunCommandOperation(toolCall);
  // A transfer ignores any `command` in the call; its validator drops that field from the accepted
  // input.
  if (isTransferOperation(operation)) return validateTransfer(toolCall, context, operation, platform);
  // Covers "invalid" and also null, which `resolveRunCommandOperation` gives for other tools. Null
  // doesn't occur through the table, as only `run_command` leads here.
  if (operation !== "command") {
    return reject(toolCall, "Use operation command, copy_file, move_file, copy_directory, or move_directory.");
  }
  const command = toolInputString(toolCall, "command");
  if (!command) return reject(toolCall, "Provide a non-empty command for run_command.");
  // A copy or move inside a shell command would bypass the checks that `validateTransfer` makes on
  // both paths, such as never replacing a file. The model is told to ask again with an operation
  // instead.
  if (looksLikeTransfer(command)) {
    return reject(
      toolCall,
      "Do not copy or move with a shell command. Set operation to copy_file, move_file, copy_directory, or move_directory and provide source_path and destination_path. Missing folders are made; send all copies and moves in one reply.",
    );
  }
  if (looksLikeProviderManagedPythonInstall(command, context, platform)) {
    return reject(
      toolCall,
      "Do not install Python packages yourself. Run the script: the Host then offers to install the packages that it misses. To install into a project, use the interpreter of a virtual environment inside the workspace.",
    );
  }
  // Only the transfer validator writes plans. One from the model would move files under cover of a harmless command.
  const { action_plan: _plan, ...input } = toolCall.input;
  return accept(toolCall, input);
}

function validateWebCall(toolCall: ToolCallUse, { context }: Policy, key: string): ToolCallValidation {
  // Applies to `fetch_url` as well as `search_web`, as both share this validator. It comes before
  // the argument check, so the model isn't told to correct a call that would be refused anyway.
  if (context.suppressNetworkSearch) {
    return reject(toolCall, "Network access is disabled for this turn. Answer from local sources.");
  }
  return isText(toolCall.input[key])
    ? accept(toolCall)
    : reject(toolCall, `Provide ${key} as a string for ${toolCall.name}.`);
}

/**
 * Null means that the field is present, so callers can chain the next check with `??`.
 */
function missingText(toolCall: ToolCallUse, key: string): ToolCallValidation | null {
  return toolInputString(toolCall, key) ? null : reject(toolCall, `Provide a non-empty ${key} for ${toolCall.name}.`);
}
