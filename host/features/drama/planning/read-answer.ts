import { readJsonAnswer } from "../script/read-json-answer.ts";

/**
 * Plans and checks take minutes and cost the most, so that two habits of models are forgiven: words around the JSON, and
 * null for what may be left out. Throws a SyntaxError for anything else.
 */
export function readPlanningAnswer(text: string): unknown {
  return withoutNulls(readObject(text));
}

function readObject(text: string): unknown {
  try {
    return readJsonAnswer(text);
  } catch (error) {
    const inner = text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1);
    if (inner === "" || inner === text.trim()) throw error;
    return JSON.parse(inner);
  }
}

function withoutNulls(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNulls);
  if (typeof value !== "object" || value === null) return value;
  const members = Object.entries(value).filter(([, member]) => member !== null);
  return Object.fromEntries(members.map(([name, member]) => [name, withoutNulls(member)]));
}
