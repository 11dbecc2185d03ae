/*
 * Turns an operation and its parameters into one client command and the command's output into data
 * or an error. The parameters are first put into the client's terms, then passed as one JSON
 * argument, except for the record query, which has flags of its own. An answer must get past the
 * failure decoder, the shape check and the task status before any data is returned.
 */
import { basename } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { ensure } from "../errors.ts";
import { type Json, membersOf, parseJson } from "../json.ts";
import { decodeWecomCommandFailure, reportsFailure, WecomCommandFailure } from "../runtime/decode-failure.ts";
import { normalizeWecomIdentity } from "../runtime/identity.ts";
import type { WecomCommandRunner } from "../runtime/runner.ts";
import { smartpageIdOf } from "../targets/document-links.ts";

const CALL_TIMEOUT_MS = 60_000;

/** What the runs of one operation share. */
export interface WecomCall {
  runner: WecomCommandRunner;
  /** The fingerprint of the login. */
  binding: string;
  /** The fingerprint of the account, which outlasts its logins. */
  account: string;
  /** A private folder for this operation alone. The client works in it. */
  staging: string;
  signal: AbortSignal | undefined;
}

export function operationArgs(operation: string, parameters: Json): string[] {
  const command = operation.split(".");
  if (operation === "smartsheet.records.query") {
    // One statement or a list both work: ["a", "b"] becomes --sql a --sql b.
    const statements = [parameters.sql].flat().flatMap((statement) => ["--sql", String(statement)]);
    return [...command, "--docid", String(parameters.docid), ...statements];
  }
  const json = JSON.stringify(inClientTerms(operation, parameters));
  // JSON drops undefined members, so an absent docid leaves no trace, and a command without
  // parameters gets no --json at all.
  return json === "{}" ? command : [...command, "--json", json];
}

/**
 * A given file_name replaces the one taken from the path, but doc_type comes last and can't be
 * overridden.
 */
const importOf =
  (doc_type: string) =>
  (parameters: Json): Json => ({ file_name: basename(String(parameters.file_path)), ...parameters, doc_type });

/** Where the client wants more, or other words, than the model has to give. */
const clientTerms: Record<string, (parameters: Json) => Json> = {
  "mail.get": ({ mail_id, mail_ids }) => ({ mail_ids: mail_id === undefined ? mail_ids : [mail_id] }),
  "doc.search": (parameters) => ({ keywords: [], ...parameters }),
  "doc.contents.get": (parameters) => ({ ...parameters, content_type: "markdown" }),
  "doc.import": importOf("doc"),
  "sheet.import": importOf("sheet"),
  "smartsheet.records.list": ({ fields, filter, ...others }) => ({
    ...others,
    field_titles: fields,
    filter_spec: filter,
  }),
};

/**
 * A url is never sent; its page id takes the place of docid. Null means that the url holds no id
 * and is refused, while an undefined docid is fine. A single keyword "plan" becomes ["plan"].
 */
function inClientTerms(operation: string, { url, ...parameters }: Json): Json {
  const terms = clientTerms[operation]?.(parameters) ?? parameters;
  const docid = url === undefined ? terms.docid : smartpageIdOf(url);
  ensure(docid !== null, "WECOM_INVALID_INPUT");
  return { ...terms, docid, ...("keywords" in terms && { keywords: [terms.keywords].flat() }) };
}

/** Runs one command and returns its data. */
export async function invoke({ runner, staging, signal }: WecomCall, operation: string, parameters: Json = {}) {
  const args = operationArgs(operation, parameters);
  const result = await runner.run(args, { cwd: staging, signal, timeoutMs: CALL_TIMEOUT_MS });
  const failure = decodeWecomCommandFailure(result);
  if (failure) throw failure;
  // Output that isn't one JSON value is read as one value per line.
  const value = parseJson(result.stdout) ?? result.stdout.trim().split("\n").map(parseJson);
  const parts = [value].flat();
  ensure(
    parts.every((part) => typeof part === "object" && part !== null),
    "WECOM_INVALID_RESPONSE",
  );
  // Comes before the general refusal, which would also catch "fail" but without the mark that
  // nothing was changed.
  if (parts.some((part) => membersOf(part).task_status === "fail")) {
    throw new WecomCommandFailure("WECOM_REMOTE_REJECTED", { changedNothing: true });
  }
  ensure(!parts.map(membersOf).some(isRefusal), "WECOM_REMOTE_REJECTED");
  // A "data" member is unwrapped; several lines come back as an array.
  if (operation !== "identity.whoami") return isRecord(value) && "data" in value ? value.data : value;
  const identity = normalizeWecomIdentity(value);
  ensure(identity, "WECOM_AUTH_IDENTITY_SCHEMA");
  return identity;
}

/**
 * A missing task_status counts as success, any word outside the list as a refusal.
 */
const isRefusal = (part: Json) =>
  reportsFailure(part) || !["succ", "success", "succeeded"].includes(String(part.task_status ?? "succ"));
