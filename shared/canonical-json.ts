/**
 * The one text of a plain value that hashes and comparisons use: keys ordered by code unit, absent members
 * dropped, no white space.
 */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value))
    return `[${value.map((item) => canonicalJson(item === undefined ? null : item)).join(",")}]`;
  if (typeof value === "object" && value !== null) {
    const members = value as Record<string, unknown>;
    const parts = Object.keys(members)
      .filter((key) => members[key] !== undefined)
      .sort()
      .map((key) => `${JSON.stringify(key)}:${canonicalJson(members[key])}`);
    return `{${parts.join(",")}}`;
  }
  const written = JSON.stringify(value);
  if (written === undefined) throw new TypeError(`A ${typeof value} has no canonical text`);
  return written;
}
