// The closed list of what the agent may ask of WeCom.
import { hasExactKeys, isRecord, isText } from "../../../../shared/rules.ts";
import { leavesOf, membersOf } from "../json.ts";
import { documentOperations } from "./documents.ts";
import { exchangeOperations } from "./exchange.ts";
import type { WecomEffect, WecomOperationSpec, WecomRequest } from "./operation-spec.ts";
import { planningOperations } from "./planning.ts";

const MAX_PAYLOAD_BYTES = 256 * 1024;
const forbiddenKey = /^(?:__proto__|prototype|constructor)$/;

export const credentialKey =
  /^(?:\w*(?:secret|password|passwd|cookies?|credentials?)|(?:\w*(?:access|refresh|id|auth|session|bot)_?)?token|(?:api|private|encryption|aes)[_-]?key|authorization)$/i;
export const LOCAL_PATH_KEY = /(?:^|_)(?:path|paths|filepath|dir)$/i;

export const wecomOperations = [...exchangeOperations, ...documentOperations, ...planningOperations];

export const getWecomOperation = (operation: unknown): WecomOperationSpec | null =>
  wecomOperations.find((spec) => spec.operation === operation) ?? null;

export const describeWecomOperation = ({ operation, parameters }: WecomOperationSpec): string =>
  `${operation} ${parameters.shape}`;

/** Returns null for a request that is refused. */
export function validateWecomRequest(input: unknown, effect: WecomEffect): WecomRequest | null {
  if (!isRecord(input) || !hasExactKeys(input, ["operation", "parameters"])) return null;
  const spec = getWecomOperation(input.operation);
  const { parameters } = input;
  if (spec?.effect !== effect || !isRecord(parameters) || !validateValue(parameters, 0)) return null;
  if (!spec.parameters.accepts(parameters) || Buffer.byteLength(JSON.stringify(parameters)) > MAX_PAYLOAD_BYTES) {
    return null;
  }
  // With both, the card could name one document and the client change the other.
  if (spec.allowedKeys.includes("url") && "url" in parameters === "docid" in parameters) return null;
  if (effect === "read" && leavesOf(parameters).some(([key]) => LOCAL_PATH_KEY.test(key))) return null;
  return { operation: spec.operation, parameters };
}

function validateValue(value: unknown, depth: number): boolean {
  if (depth > 8) return false;
  if (isText(value)) return !/[^\P{Cc}\t\n\r\x7f-\x9f]/u.test(value);
  if (Array.isArray(value)) return value.length <= 1000 && value.every((item) => validateValue(item, depth + 1));
  if (!isRecord(value)) return typeof value === "boolean" || Number.isFinite(value);
  if (value instanceof Date || ArrayBuffer.isView(value)) return false;
  return Object.entries(value).every(
    ([key, member]) => !forbiddenKey.test(key) && !credentialKey.test(key) && validateValue(member, depth + 1),
  );
}

export function wecomRequestCorrection(input: unknown): string {
  const envelope = "Use exactly {operation, parameters}, with parameters as an object even when empty.";
  const spec = getWecomOperation(membersOf(input).operation);
  return spec
    ? `Use wecom_${spec.effect} for ${spec.operation}. ${envelope} ${describeWecomOperation(spec)}`
    : `${envelope} Select an operation from the tool's catalog enum; unknown operations are not supported.`;
}
