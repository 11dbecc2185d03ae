// Tool calls that a server has left in the text, in the markup of the model's own template.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { balancedJsonEnd } from "../../structured/json-document.ts";
import type { ToolDefinition } from "../provider-items.ts";

export interface WrittenCall {
  name: string;
  input: Record<string, unknown>;
}

export const beginsWithMarkup = (text: string): boolean => /^(?:<[^<>]*>|\[TOOL_CALLS\])/.test(text);

/** What surrounds the calls and their parts. */
const markup =
  /(?:[\s,;]|<\/?(?:tool_calls?|function_calls?|minimax:tool_call|function|invoke)>|<[|｜][^<>{}]*>|\[\/?(?:TOOL_CALLS|ARGS)\]|\[CALL_ID\]\w+|```(?:json|xml)?)*/y;
const nameTag = /<function=["']?([\w.-]+)["']?>|<invoke name=["']?([\w.-]+)["']?>/y;
/** Such as "functions.read_file:0". Words like "function" or "json" can stand beside it. */
const nameWord = /(?:to=)?(?:functions?\.)?([\w.-]+)(?::\d+)?/y;
const parameter =
  /<parameter(?:=| name=)["']?([\w.-]+)["']?[^<>]*>(.*?)<\/parameter>|<arg_key>([\w.-]+)<\/arg_key>\s*<arg_value>(.*?)<\/arg_value>/sy;

/**
 * Null unless the text consists of whole calls of the given tools, from its beginning to its end. Without markup of its
 * own any JSON could look like a call, so there the arguments have to fit the tool.
 */
export function readWrittenCalls(text: string, tools: readonly ToolDefinition[]): WrittenCall[] | null {
  const hasMarkup = beginsWithMarkup(text);
  const plain = text.replaceAll("｜DSML｜", "");
  const calls: WrittenCall[] = [];
  let at = 0;
  const take = (pattern: RegExp): string[] | null => {
    pattern.lastIndex = at;
    const match = pattern.exec(plain);
    if (!match) return null;
    at = pattern.lastIndex;
    return match.slice(1).filter(isText);
  };

  for (take(markup); at < plain.length; take(markup)) {
    const words: string[] = [];
    for (let word = take(nameTag) ?? take(nameWord); word; word = take(nameTag) ?? take(nameWord)) {
      words.push(...word);
      take(markup);
    }
    const tool = tools.find(({ name }) => words.includes(name));
    if (words.length > 0 && !tool) return null;
    const made = /[{[]/.test(plain[at] ?? "") ? takeJson() : tool && takeParameters(tool);
    const read = tool ? [isRecord(made) && { name: tool.name, input: made }] : [made].flat().map(calledIn);
    for (const call of read) {
      const called = call && tools.find(({ name }) => name === call.name);
      if (!called || !(hasMarkup || fits(called, call))) return null;
      calls.push(call);
    }
  }
  return calls.length > 0 ? calls : null;

  function takeJson(): unknown {
    const end = balancedJsonEnd(plain, at);
    const value = end && parsed(plain.slice(at, end));
    at = end ?? plain.length;
    return value;
  }

  function takeParameters({ input_schema }: ToolDefinition): Record<string, unknown> {
    const { properties } = input_schema;
    const input: Record<string, unknown> = {};
    for (let found = take(parameter); found; found = take(parameter)) {
      const [key = "", value = ""] = found;
      const schema = isRecord(properties) && properties[key];
      // Some templates put the value on lines of its own.
      const text = value.replace(/^\n(.*)\n$/s, "$1");
      input[key] = isRecord(schema) && schema.type === "string" ? text : (parsed(text) ?? text);
      take(/\s*/y);
    }
    return input;
  }
}

/** The call that a JSON object describes, in one of the forms that models learn. */
function calledIn(value: unknown): WrittenCall | null {
  if (!isRecord(value)) return null;
  if (isRecord(value.function)) return calledIn(value.function);
  const name = value.name ?? value.tool_name ?? value.tool ?? value.function;
  const args = value.arguments ?? value.parameters ?? value.args ?? value.input;
  const input = isText(args) ? parsed(args) : args;
  return isText(name) && isRecord(input) ? { name: name.replace(/^functions?\./, ""), input } : null;
}

function fits({ input_schema: { properties, required } }: ToolDefinition, { input }: WrittenCall): boolean {
  const [known, needed] = [isRecord(properties) ? properties : {}, Array.isArray(required) ? required : []];
  return (
    needed.every((key) => Object.hasOwn(input, key)) && Object.keys(input).every((key) => Object.hasOwn(known, key))
  );
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
