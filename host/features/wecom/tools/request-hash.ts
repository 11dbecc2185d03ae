import { isRecord } from "../../../../shared/rules.ts";
import { digestOf } from "../json.ts";

/** The same for requests that differ only in the order of their members, in whatever language the system runs. */
export function canonicalWecomRequestHash(request: unknown): string {
  const sorted = (_key: string, value: unknown) =>
    isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => a.localeCompare(b, "en"))) : value;
  return digestOf(JSON.stringify(request, sorted));
}
