// Stand-ins for what the gate needs of the tool policy and the local actions.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ToolCallResult, ToolCallUse, ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import type { FileHandlingPlan } from "../../actions/generated-content.ts";

/**
 * The outer call only keeps the name and fixes the result type, so importing this module throws
 * nothing. The error comes once one of the constants is called, whatever the arguments.
 */
const unbuilt =
  <Result>(name: string) =>
  (..._args: unknown[]): Result => {
    // The name is a label for an area and may be shared: three of the constants report "The tool
    // policy", so the stack tells which one was called.
    throw new Error(`${name} is not built yet.`);
  };

export type FilePolicyContext = ToolPolicyContext & { fileAccessPaths?: string[] };
export const buildSideEffectPlanFromPendingIntent = unbuilt<FileHandlingPlan | null>("Planning from an intent");
export const resolveRunCommandOperation = unbuilt<string | null>("The tool policy");
export const normalizeReadFileToolCall = unbuilt<ToolCallUse>("The tool policy");
export const validateProviderToolCall = unbuilt<{ ok: true } | { ok: false; result: ToolCallResult }>(
  "The tool policy",
);
export const buildRunCommandSuggestionFromToolCall = unbuilt<CommandSuggestion | null>("Planning a command");
export const isReadOnlyRunCommandToolCall = unbuilt<boolean>("Planning a command");
export const temporaryPythonScriptPathFromSuggestion = unbuilt<string | null>("Running the host's Python scripts");
