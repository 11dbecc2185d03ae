/**
 * The one text of a plain value that hashes and comparisons use: keys ordered by code unit, absent members
 * dropped, no white space. Whatever JSON can't hold is written as null.
 */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${Array.from(value, canonicalJson).join(",")}]`;
  if (typeof value === "object" && value !== null) {
    const members = value as Record<string, unknown>;
    const parts = Object.keys(members)
      .filter((key) => members[key] !== undefined)
      .sort()
      .map((key) => `${JSON.stringify(key)}:${canonicalJson(members[key])}`);
    return `{${parts.join(",")}}`;
  }
  return ["string", "number", "boolean"].includes(typeof value) ? JSON.stringify(value) : "null";
}
