import { isRecord } from "../../../shared/rules.ts";
import { VelmoraAccessError } from "./account-errors.ts";

const successCodes: unknown[] = [0, 200, true];

/** The payload of a gateway answer, which comes in the gateway's own envelope or in that of a model list. */
export function readVelmoraResponseData(raw: unknown): unknown {
  if (!isRecord(raw) || !isSuccess(raw) || !("data" in raw)) throw new VelmoraAccessError("catalog_invalid");
  return raw.data;
}

function isSuccess(answer: Record<string, unknown>): boolean {
  if (answer.error !== undefined && answer.error !== null) return false;
  if ("success" in answer && answer.success !== true) return false;
  if ("code" in answer && !successCodes.includes(answer.code)) return false;
  return "success" in answer || "code" in answer || answer.object === "list";
}
