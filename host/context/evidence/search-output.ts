import { posix, win32 } from "node:path";
import { isRecord, isText } from "../../../shared/rules.ts";

/** What the glob and grep tools print, as JSON. */
export interface SearchOutput<Item extends { path: string } = { path: string }> {
  items: Item[];
  truncated: boolean;
  limit: number;
  error: string | null;
}

export interface ParsedSearchOutput extends Omit<SearchOutput, "items"> {
  paths: string[];
}

const defaultLimit = 200;

/** Reads the JSON of the search tools, or else the absolute paths that a command printed one to a line. */
export function parseSearchOutput(stdout: string): ParsedSearchOutput {
  const structured = parseJsonSearchOutput(stdout);
  if (structured) return structured;
  const lines = stdout.split("\n").map((line) => line.trim());
  const paths = lines.filter((line) => posix.isAbsolute(line) || win32.isAbsolute(line));
  return { paths, truncated: false, limit: defaultLimit, error: null };
}

export function parseJsonSearchOutput(stdout: string): ParsedSearchOutput | null {
  let output: unknown;
  try {
    output = JSON.parse(stdout.trim());
  } catch {
    return null;
  }
  if (!isRecord(output) || !Array.isArray(output.items)) return null;
  const { items, truncated, limit, error } = output;
  return {
    paths: items.map((item) => (isRecord(item) && isText(item.path) ? item.path.trim() : "")).filter(Boolean),
    truncated: truncated === true,
    limit: typeof limit === "number" && Number.isFinite(limit) ? limit : defaultLimit,
    error: (isText(error) && error.trim()) || null,
  };
}
