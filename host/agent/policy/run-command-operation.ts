/*
 * Reads the `operation` field of a `run_command` call and sorts the call into a shell command, one
 * of four transfers, or an invalid request.
 */
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isText } from "../../../shared/rules.ts";

const transferOperations = ["copy_file", "move_file", "copy_directory", "move_directory"] as const;
export type TransferOperation = (typeof transferOperations)[number];

export function isTransferOperation(value: unknown): value is TransferOperation {
  return transferOperations.includes(value as TransferOperation);
}

/** What a `run_command` call asks for; null for every other tool. */
export function resolveRunCommandOperation({
  name,
  input,
}: ToolCallUse): "command" | TransferOperation | "invalid" | null {
  if (name !== "run_command") return null;
  const given = input.operation ?? "";
  if (!isText(given)) return "invalid";
  // A missing, null or blank operation means a shell command, and ` copy_file ` still matches once
  // its blanks are trimmed.
  const operation = given.trim() || "command";
  return operation === "command" || isTransferOperation(operation) ? operation : "invalid";
}
