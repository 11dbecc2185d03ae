import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isRecord } from "../../../shared/rules.ts";
import { parseRecord } from "./parse-record.ts";

/** The arguments of a tool call, which most servers send as JSON text. */
export function readArguments(args: unknown, endsAtLimit = false): Pick<ToolCallUse, "input" | "unreadable"> {
  const text = String(args ?? "").trim();
  const input = isRecord(args) ? args : parseRecord(text);
  if (input) return { input };
  if (endsAtLimit) return { input: {}, unreadable: "output_limit" };
  // Servers write "no arguments" in both ways.
  return text === "" || text === "null" ? { input: {} } : { input: {}, unreadable: "invalid_json" };
}
