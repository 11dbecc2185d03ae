import { isRecord } from "../../../shared/rules.ts";

/** Undefined unless the bytes are strict UTF-8 and hold a JSON object. */
export function parseJsonObject(bytes: ArrayBuffer | Uint8Array): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
