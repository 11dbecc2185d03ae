import { isRecord, isText } from "../../../../shared/rules.ts";
import { ensure } from "../errors.ts";
import { type Json, membersOf, parseJson } from "../json.ts";
import { decodeWecomCommandFailure, reportsFailure } from "../runtime/decode-failure.ts";
import { normalizeWecomIdentity } from "../runtime/identity.ts";
import type { WecomCommandRunner } from "../runtime/runner.ts";

const CALL_TIMEOUT_MS = 60_000;

/** What the runs of one operation share. */
export interface WecomCall {
  runner: WecomCommandRunner;
  /** The fingerprint of the login. */
  binding: string;
  /** A private folder for this operation alone. The client works in it. */
  staging: string;
  signal: AbortSignal | undefined;
}

export function operationArgs(operation: string, parameters: Json): string[] {
  const command = operation.split(".");
  if (operation === "smartsheet.records.query") {
    const statements = [parameters.sql].flat().flatMap((statement) => ["--sql", String(statement)]);
    return [...command, "--docid", String(parameters.docid), ...statements];
  }
  const json = JSON.stringify(inClientTerms(operation, parameters));
  return json === "{}" ? command : [...command, "--json", json];
}

function inClientTerms(operation: string, parameters: Json): Json {
  if (operation === "mail.get" && isText(parameters.mail_id)) return { mail_ids: [parameters.mail_id] };
  if (operation !== "smartsheet.records.list") return parameters;
  const { fields, filter, ...others } = parameters;
  return { ...others, field_titles: fields, filter_spec: filter };
}

/** Runs one command and returns its data. */
export async function invoke({ runner, staging, signal }: WecomCall, operation: string, parameters: Json = {}) {
  const args = operationArgs(operation, parameters);
  const result = await runner.run(args, { cwd: staging, signal, timeoutMs: CALL_TIMEOUT_MS });
  const failure = decodeWecomCommandFailure(result);
  if (failure) throw failure;
  const value = parseJson(result.stdout) ?? result.stdout.trim().split("\n").map(parseJson);
  const parts = [value].flat();
  ensure(
    parts.every((part) => typeof part === "object" && part !== null),
    "WECOM_INVALID_RESPONSE",
  );
  ensure(!parts.map(membersOf).some(isRefusal), "WECOM_REMOTE_REJECTED");
  if (operation !== "identity.whoami") return isRecord(value) && "data" in value ? value.data : value;
  const identity = normalizeWecomIdentity(value);
  ensure(identity, "WECOM_AUTH_IDENTITY_SCHEMA");
  return identity;
}

const isRefusal = (part: Json) =>
  reportsFailure(part) || !["succ", "success", "succeeded"].includes(String(part.task_status ?? "succ"));
