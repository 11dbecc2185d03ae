import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isText } from "../../../shared/rules.ts";
import type { ToolDefinition } from "../../providers/wire/provider-items.ts";

/** Many models fill the optional fields that they don't need with "" or null. A required "" is a value, and stays. */
export function withoutBlankOptionals(call: ToolCallUse, tools: readonly ToolDefinition[]): ToolCallUse {
  const tool = tools.find(({ name }) => name === call.name);
  if (!tool) return call;
  const { required } = tool.input_schema;
  const isRequired = (key: string) => Array.isArray(required) && required.includes(key);
  const isBlank = (value: unknown) => value === null || (isText(value) && value.trim() === "");
  const given = Object.entries(call.input).filter(([key, value]) => isRequired(key) || !isBlank(value));
  return { ...call, input: Object.fromEntries(given) };
}
