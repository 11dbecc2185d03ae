// Records the requests of a model call in the session's diagnostic log. It only looks on: whatever fails here, the call
// and its answer stay as they are.

import { AsyncLocalStorage } from "node:async_hooks";
import { randomUUID } from "node:crypto";
import { isRecord } from "../../../../shared/rules.ts";
import { nowIso } from "../../../core/clock.ts";
import { UnifiedSessionLog } from "../../../core/session-log/diagnostic-log/unified-session-log.ts";
import type { WireProtocol } from "../../wire/formats/format-request.ts";
import { displaySnapshot } from "../display-snapshot.ts";
import { fetchWithKey } from "./keyed-fetch.ts";

/**
 * The ids and the title are copied into each attempt. A given `sessionLog` wins over `logRoot`.
 */
export interface InspectionScope {
  sessionId: string;
  sessionTitle?: string;
  operationId?: string;
  submissionId?: string;
  /** Why the call is made, such as "compaction". */
  purpose: string;
  /** What the context of the call was made from. */
  sources?: unknown;
  sessionLog?: SessionLog;
  /** Where a log is opened when the scope brings none. */
  logRoot?: string;
}

type SessionLog = Pick<UnifiedSessionLog, "appendRecord">;

/**
 * An attempt starts as "sending", takes one of the next three states when the fetch settles, and
 * ends with one of the host states. After a failed call "http_error" and "network_error" stay,
 * since they tell more than "host_failed".
 */
type AttemptState = "sending" | "headers_received" | "http_error" | "network_error" | "host_completed" | "host_failed";

/** One request of the call, as every record of it tells. */
interface Attempt {
  id: string;
  callId: string;
  attempt: number;
  sessionId: string;
  sessionTitle?: string;
  operationId?: string;
  submissionId?: string;
  purpose: string;
  protocol: WireProtocol;
  attemptStartedAt: string;
  state: AttemptState;
  httpStatus?: number;
  requestBytes: number;
  omittedBinaryValues: number;
}

/**
 * What the attempts of one call share. `current` is the latest request, or undefined where that
 * couldn't be recorded; updates and records are then skipped.
 */
interface InspectedCall {
  scope: InspectionScope;
  log: SessionLog;
  callId: string;
  attempts: number;
  warned: boolean;
  current?: Attempt;
}

/**
 * Carries the call across awaits, so that the fetch and the usage find it without a parameter.
 * Calls that run side by side each see their own.
 */
const inspectedCall = new AsyncLocalStorage<InspectedCall>();

/** Runs a model call so that all its requests are recorded, however deep they are made. */
export async function withContextInspection<Result>(
  scope: InspectionScope | undefined,
  call: () => Promise<Result>,
): Promise<Result> {
  const log = scope && openLog(scope);
  if (!log) return call();
  const inspected: InspectedCall = { scope, log, callId: randomUUID(), attempts: 0, warned: false };
  try {
    const result = await inspectedCall.run(inspected, call);
    recordResult(inspected, result);
    return result;
  } catch (failure) {
    // Recorded only after the call has settled, and the same failure is thrown on, so callers can
    // still tell its kind.
    recordFailure(inspected, failure);
    throw failure;
  }
}

/** Sends a request to a provider. */
export async function inspectProviderFetch(
  protocol: WireProtocol,
  address: string,
  request: RequestInit,
): Promise<Response> {
  const call = inspectedCall.getStore();
  if (!call) return fetchWithKey(address, request);
  // Comes before the fetch, so that a request that never gets an answer still leaves its "sending"
  // records.
  beginAttempt(call, protocol, request);
  try {
    const response = await fetchWithKey(address, request);
    // `fetch` resolves for a refusal too, so the status decides the state. The body is still
    // unread here: "headers_received" doesn't mean that the answer is complete.
    update(call, response.ok ? "headers_received" : "http_error", { httpStatus: response.status });
    return response;
  } catch (failure) {
    update(call, "network_error", { errorName: errorName(failure) });
    throw failure;
  }
}

/** Takes the usage as the provider reported it. */
export function recordInspectionUsage(usage: unknown): void {
  // Usage belongs to the current attempt, so it has to be reported before the next request of the
  // call begins.
  const call = inspectedCall.getStore();
  if (!call?.current || !isRecord(usage)) return;
  try {
    append(call, "provider.usage", { usage: displaySnapshot(usage).value });
  } catch {
    console.warn("[session-log] provider usage observation unavailable");
  }
}

function openLog({ sessionLog, logRoot }: InspectionScope): SessionLog | undefined {
  try {
    return sessionLog ?? new UnifiedSessionLog(logRoot);
  } catch {
    // Without a log the call runs uninspected rather than failing.
    return undefined;
  }
}

function beginAttempt(call: InspectedCall, protocol: WireProtocol, { body }: RequestInit): void {
  // Cleared first: if this request can't be recorded, its outcome must not be written to the
  // attempt before it.
  call.current = undefined;
  try {
    // Any body but a string becomes empty text, which `JSON.parse` refuses, so the request goes
    // out with a warning and without records.
    const text = typeof body === "string" ? body : "";
    const parsed: unknown = JSON.parse(text);
    const request = displaySnapshot(parsed);
    const sources = displaySnapshot(call.scope.sources);
    const { sessionId, sessionTitle, operationId, submissionId, purpose } = call.scope;
    // Counts UTF-8 bytes of the text as sent, media included: "é" counts as 2.
    const requestBytes = Buffer.byteLength(text);
    const omittedBinaryValues = request.omitted + sources.omitted;
    // Raised only after the body and the sources could be copied, so a request that can't be
    // recorded takes no number.
    call.attempts += 1;
    const attempt: Attempt = {
      id: randomUUID(),
      callId: call.callId,
      attempt: call.attempts,
      sessionId,
      sessionTitle,
      operationId,
      submissionId,
      purpose,
      protocol,
      attemptStartedAt: nowIso(),
      state: "sending",
      requestBytes,
      omittedBinaryValues,
    };
    // Must be set before the two records below, because `append` reads the attempt from the call.
    call.current = attempt;
    const bodyKeys = isRecord(parsed) ? Object.keys(parsed) : [];
    append(call, "context.request.formatted", { protocol, purpose, requestBytes, omittedBinaryValues, bodyKeys });
    append(call, "provider.request", {
      id: attempt.id,
      callId: attempt.callId,
      attempt: attempt.attempt,
      protocol,
      purpose,
      request: request.value,
      sources: sources.value,
      requestBytes,
      omittedBinaryValues,
    });
  } catch {
    console.warn("[session-log] provider request observation unavailable");
  }
}

function recordResult(call: InspectedCall, result: unknown): void {
  if (!call.current) return;
  try {
    // Copied before the state changes: if the copy fails, neither "host_completed" nor a result is
    // written.
    const hostResult = isRecord(result) ? displaySnapshot(shownResult(result)).value : null;
    update(call, isRecord(result) && result.mode === "fallback" ? "host_failed" : "host_completed");
    append(call, "provider.result", { hostResult });
  } catch {
    console.warn("[session-log] provider result observation unavailable; provider result preserved");
  }
}

/**
 * A fixed choice of members, so that anything else in a result stays out of the log. Those that
 * are undefined vanish in the JSON copy.
 */
function shownResult({ mode, content, toolCalls, value, healthy, reason }: Record<string, unknown>) {
  return { mode, content, toolCalls, value, healthy, reason };
}

function recordFailure(call: InspectedCall, failure: unknown): void {
  const state = call.current?.state;
  const name = errorName(failure);
  // After a 400 that makes the host throw, the error record still says "http_error". If the
  // headers were fine and reading the answer failed, it says "host_failed".
  if (state !== "network_error" && state !== "http_error") update(call, "host_failed", { errorName: name });
  append(call, "provider.error", { errorName: name });
}

function update(
  call: InspectedCall,
  state: AttemptState,
  change: { httpStatus?: number; errorName?: string } = {},
): void {
  const { current } = call;
  if (!current) return;
  // The attempt is changed in place, which is why `append` writes a copy of it.
  current.state = state;
  // A change without a status keeps the earlier one, so a 200 is still there at "host_completed".
  current.httpStatus = change.httpStatus ?? current.httpStatus;
  append(call, "provider.state", { id: current.id, state, ...change });
}

function append(call: InspectedCall, type: string, payload: Record<string, unknown>): void {
  const { current, log } = call;
  if (!current) return;
  const { id, sessionId, operationId, submissionId, sessionTitle } = current;
  // Each use makes a new random ending, so the event and the mutation of a record get different
  // ids.
  const recordId = () => `provider-${id}-${type}-${randomUUID()}`;
  try {
    log.appendRecord(
      {
        eventId: recordId(),
        mutationId: recordId(),
        sessionId,
        operationId,
        submissionId,
        type,
        at: nowIso(),
        source: type === "provider.result" ? "model" : "host",
        payload: { ...payload, attemptMeta: { ...current } },
      },
      sessionTitle,
    );
  } catch {
    // One warning for each call, however many of its writes fail.
    if (!call.warned) console.warn("[session-log] provider observation write failed; provider execution continues");
    call.warned = true;
  }
}

/**
 * Only the name is logged, never the message, which can quote the key. Something thrown that is no
 * `Error` has no reliable name.
 */
function errorName(failure: unknown): string {
  return failure instanceof Error ? failure.name : "UnknownError";
}
