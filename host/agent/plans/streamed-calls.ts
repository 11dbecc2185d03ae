// Some gateways stream a call's arguments and then leave the call, or its name, out of the final answer.
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { getCorvantaToolDefinitions } from "../../context/tools/tool-catalogue.ts";
import { parseRecord } from "../../providers/transport/parse-record.ts";

export interface StreamedToolArguments {
  index: number;
  name?: string | null;
  argumentsText: string;
}

export function recoverToolCallsFromStreamedToolArgs(
  snapshots: readonly StreamedToolArguments[],
  fallbackName?: string | null,
): ToolCallUse[] {
  return snapshots
    .toSorted((left, right) => left.index - right.index)
    .flatMap((snapshot) => {
      const input = parseRecord(snapshot.argumentsText);
      const name = input && (snapshot.name || fallbackName || inferToolNameFromInput(input));
      return input && name ? [{ id: `streamed-tool-${snapshot.index}`, name, input }] : [];
    });
}

/** The one tool whose required arguments the input matches best; null when several do or none does. */
export function inferToolNameFromInput(input: Record<string, unknown>): string | null {
  const [best, second] = getCorvantaToolDefinitions()
    .map(({ name, input_schema: { required } }) => ({ name, required }))
    .filter(({ required }) => required.length > 0 && required.every((key) => Object.hasOwn(input, key)))
    .sort((left, right) => right.required.length - left.required.length);
  return best && best.required.length !== second?.required.length ? best.name : null;
}
