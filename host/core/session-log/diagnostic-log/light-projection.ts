// What of a record enters the light task log, which people read and hand in when a task misbehaves.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { shorten } from "../../cut-text.ts";
import {
  type Fields,
  fieldsOf,
  lengthOf,
  lightContextItems,
  lightFields,
  lightProviderRequests,
  lightToolCall,
  pick,
} from "./light-values.ts";

/**
 * Counts the characters kept of a message; the ellipsis comes on top, so a text of 4001 ends up as
 * 4000 and "…".
 */
const MESSAGE_CAP = 4_000;
const STEP_TITLE_CAP = 200;

/** Progress that other records sum up, and states that are written again and again. */
const leftOut = new Set([
  "debug.image_gallery_delta",
  "debug.task_chain",
  "debug.tool_args_delta",
  "queue.snapshot",
  "runtime.step",
  "runtime.steps",
]);

/**
 * Undefined as a result means that the record stays out of the log, which is different from an
 * empty set of fields.
 */
type Projection = (payload: Fields) => Fields | undefined;
type Level = "info" | "warn" | "error";

/**
 * The fields are spread last, so one named level or msg would replace the argument; the
 * projections pick their fields by name to avoid that.
 */
const diagnostic = (level: Level, msg: string, fields: Fields): Fields => ({ level, msg, ...fields });

/** The records that become a short line of their own. */
const diagnostics = new Map<string, Projection>([
  ["debug.prompt_submit", promptSubmitted],
  [
    "provider.request",
    (payload) =>
      diagnostic(
        "info",
        "provider request",
        pick(payload, "id", "callId", "attempt", "purpose", "protocol", "requestBytes"),
      ),
  ],
  ["provider.state", providerState],
  ["provider.result", providerResult],
  ["provider.usage", ({ usage }) => diagnostic("info", "token usage", tokenCounts(fieldsOf(usage)))],
  ["provider.error", providerError],
  ["approval.requested", approvalRequested],
  [
    "debug.approval_decision",
    (payload) => diagnostic("info", "approval decided", pick(payload, "approvalId", "decision")),
  ],
  [
    "skill.invocation",
    ({ invocation }) => diagnostic("info", "skill invocation", pick(fieldsOf(invocation), "skillId", "status")),
  ],
  ["debug.runtime_step", runtimeStep],
  ["debug.final_message", finalMessage],
]);

/** The records that keep their form, with lengths and counts in place of full texts. */
const cappedForms = new Map<string, Projection>([
  ["context.items", contextItems],
  ["context.replace", contextItems],
  ["debug.prompt_corvanta_image", mediaPrompt],
  ["debug.prompt_corvanta_video", mediaPrompt],
  ["context.snapshot.created", contextSnapshot],
  [
    "context.prompt.assembled",
    (payload) => pick(payload, "purpose", "promptLength", "instructionsLength", "itemCounts", "images"),
  ],
  [
    "context.request.formatted",
    (payload) => pick(payload, "protocol", "purpose", "requestBytes", "omittedBinaryValues", "bodyKeys"),
  ],
  ["tool_loop.checkpoint", toolLoopCheckpoint],
  ["message.user", message],
  ["message.assistant", message],
]);

/** The payload of a record in the light task log; nothing for a record that does not enter it. */
export function projectUserLogPayload(type: string, payload: Fields): Fields | undefined {
  // The order of the checks matters: the left-out types go first, then the whole compaction family
  // by its prefix, and only then the lookup by exact type.
  if (leftOut.has(type)) return undefined;
  // The rest of the type becomes the phase, so "compaction.failed" is handled with the phase
  // "failed", and a new phase needs no entry in a table.
  if (type.startsWith("compaction.")) return compaction(type.slice("compaction.".length), payload);
  const project = diagnostics.get(type);
  // This must stay a choice on the function, not a ?? on its result. A projection returns
  // undefined to drop the record, and ?? would then log it after all in its general form.
  return project ? project(payload) : projectLightPayload(type, payload);
}

/**
 * Knows nothing of the left-out types or the short diagnostic lines, so a direct call gives fields
 * even for a record that projectUserLogPayload would drop.
 */
export function projectLightPayload(type: string, payload: Fields): Fields | undefined {
  // A type without a form of its own falls back to the general shortening. The table is a Map, so
  // a type named "constructor" finds no inherited entry.
  return (cappedForms.get(type) ?? lightFields)(payload);
}

function promptSubmitted({ rawPrompt, attachments, providerId }: Fields): Fields {
  // The prompt itself stays out and only its length is noted: "hello" becomes 5.
  return diagnostic("info", "prompt submitted", {
    promptLength: lengthOf(rawPrompt),
    attachments: lengthOf(attachments),
    providerId,
  });
}

function providerState(payload: Fields): Fields | undefined {
  const { state, attemptMeta } = payload;
  // These three states are the normal course of a request and would only add noise. Whatever
  // passes this line is treated as trouble.
  if (state === "sending" || state === "headers_received" || state === "host_completed") return undefined;
  // Only an HTTP error is a warning; any other state is an error, including an empty one, which is
  // logged as "provider state".
  return diagnostic(state === "http_error" ? "warn" : "error", `provider ${isText(state) && state ? state : "state"}`, {
    ...pick(payload, "id", "httpStatus", "errorName"),
    ...pick(fieldsOf(attemptMeta), "purpose", "protocol", "attempt"),
  });
}

function providerResult({ hostResult, attemptMeta }: Fields): Fields {
  const result = fieldsOf(hostResult);
  // Health fails only on an explicit false, so a result without the member still counts as fine. A
  // fallback counts as failed even if it calls itself healthy.
  const failed = result.healthy === false || result.mode === "fallback";
  const calls = result.toolCalls;
  // Of the tool calls only the names remain, and a call without a text name is skipped: a
  // "read_file" call and an empty one give ["read_file"]. If the calls are no list, tools is
  // undefined rather than empty.
  return diagnostic(failed ? "warn" : "info", failed ? "provider result failed" : "provider result", {
    ...pick(result, "mode", "healthy", "reason"),
    contentLength: lengthOf(result.content),
    tools: Array.isArray(calls) ? calls.map((call) => fieldsOf(call).name).filter(isText) : undefined,
    ...pick(fieldsOf(attemptMeta), "purpose", "protocol"),
  });
}

function providerError({ errorName, attemptMeta }: Fields): Fields {
  return diagnostic("error", "provider error", {
    errorName,
    ...pick(fieldsOf(attemptMeta), "purpose", "protocol"),
  });
}

/** Each wire names its counts differently. */
function tokenCounts(usage: Fields): Fields {
  // The input_tokens_details form wins if it is a record; otherwise the prompt_tokens_details form
  // is read.
  const inputDetails = fieldsOf(
    isRecord(usage.input_tokens_details) ? usage.input_tokens_details : usage.prompt_tokens_details,
  );
  const outputDetails = fieldsOf(
    isRecord(usage.output_tokens_details) ? usage.output_tokens_details : usage.completion_tokens_details,
  );
  // With ?? a count of 0 is kept and doesn't fall through to the other name. The counts are copied
  // without arithmetic: 9 prompt tokens with 8 of them cached are logged as input 9 and cached 8.
  return {
    input: usage.input_tokens ?? usage.prompt_tokens,
    output: usage.output_tokens ?? usage.completion_tokens,
    cached: inputDetails.cached_tokens ?? usage.cache_read_input_tokens,
    cacheWrite: usage.cache_creation_input_tokens,
    reasoning: outputDetails.reasoning_tokens,
  };
}

function compaction(phase: string, payload: Fields): Fields {
  // The details sit one level down, under the payload's own "compaction" member. An error of null
  // is turned into undefined below, so that a run without an error shows no such field.
  const snapshot = fieldsOf(payload.compaction);
  return diagnostic(phase === "failed" ? "error" : "info", `compaction ${phase}`, {
    ...pick(snapshot, "reason", "attempts", "queuePaused"),
    error: snapshot.error ?? undefined,
  });
}

function approvalRequested({ approval }: Fields): Fields {
  const { id, kind, title } = fieldsOf(approval);
  // The id is renamed to approvalId, the name that the "approval decided" line also uses, so the
  // two lines can be matched.
  return diagnostic("info", "approval requested", { approvalId: id, kind, title });
}

function finalMessage(payload: Fields): Fields {
  // A turn that ended in fallback mode is a warning even though it has an answer, of which only
  // the length is kept.
  return diagnostic(payload.mode === "fallback" ? "warn" : "info", "turn finished", {
    ...pick(payload, "messageId", "mode", "providerLabel"),
    contentLength: lengthOf(payload.content),
  });
}

/** Probes are kept whole; of ordinary steps only those that failed or ran a command. */
function runtimeStep(payload: Fields): Fields | undefined {
  const { kind, title, status, phase, probe, agentRole } = payload;
  // Has to come before the status checks below, which would drop a probe that is still running.
  if (kind === "diagnostic" || isText(probe)) {
    const failed = status === "failed" || phase === "failed";
    // The payload's fields come last, so a level or msg of its own replaces the derived one.
    // Without a probe name the title serves as the message.
    return { level: failed ? "warn" : "info", msg: isText(probe) ? probe : title, ...lightFields(payload) };
  }
  const fields = {
    kind,
    title: isText(title) ? shorten(title, STEP_TITLE_CAP) : undefined,
    agentRole: agentRole ?? undefined,
  };
  // Failure is checked first and for any kind of step. After that only a finished command is
  // logged, so an active step such as "Reading" leaves no line.
  if (status === "failed") return diagnostic("warn", "step failed", fields);
  return status === "done" && kind === "command" ? diagnostic("info", "step finished", fields) : undefined;
}

function contextItems({ reason, beforeItemId, items }: Fields): Fields {
  // A reason or item id that is no text is dropped, while the items go through a reduction of
  // their own instead of the general list limit.
  return {
    reason: isText(reason) ? reason : undefined,
    beforeItemId: isText(beforeItemId) ? beforeItemId : undefined,
    items: lightContextItems(items),
  };
}

function mediaPrompt(payload: Fields): Fields {
  const light = lightFields(payload);
  // Tests for the key and not its value, so the member is replaced whenever it is present. It is
  // spread after the light fields to override their general version.
  return "providerRequests" in payload
    ? { ...light, providerRequests: lightProviderRequests(payload.providerRequests) }
    : light;
}

function contextSnapshot(payload: Fields): Fields {
  const { workspaceInstructions, memoryDocuments } = payload;
  // Lists become counts, while any other value is passed on: two memory documents give 2, and
  // instructions given as "none" stay "none".
  return {
    workspaceInstructions: Array.isArray(workspaceInstructions) ? workspaceInstructions.length : workspaceInstructions,
    memoryDocuments: Array.isArray(memoryDocuments) ? memoryDocuments.length : memoryDocuments,
    ...pick(payload, "memoryFacts", "pendingIntent", "sessionArtifacts", "attachmentResources", "historyItems"),
  };
}

function toolLoopCheckpoint(payload: Fields): Fields {
  const checkpoint = fieldsOf(payload.checkpoint);
  // Anything but a list is treated as empty here and below, so that an incomplete checkpoint still
  // gives a record.
  const calls = Array.isArray(checkpoint.previousToolCalls) ? checkpoint.previousToolCalls : [];
  const results = Array.isArray(checkpoint.toolResults) ? checkpoint.toolResults : [];
  // Each result keeps its tool_use_id, by which it can be matched to a call above. Only a strict
  // true marks an error, and content that is no text counts as length 0.
  return {
    ...pick(checkpoint, "status", "revision", "toolLoopCount", "completedToolCallIds"),
    previousToolCalls: calls.map(lightToolCall),
    toolResults: results.map(fieldsOf).map(({ tool_use_id, is_error, content }) => ({
      tool_use_id,
      is_error: is_error === true,
      contentLength: isText(content) ? content.length : 0,
    })),
    toolResultCount: lengthOf(checkpoint.toolResults),
  };
}

/**
 * Serves user and assistant messages alike. The text is kept up to the cap, but of the blocks only
 * their number remains, so an empty list is logged as 0.
 */
function message(payload: Fields): Fields {
  const { content, blocks } = payload;
  return {
    ...pick(payload, "messageId", "role", "title", "timestampLabel"),
    content: isText(content) ? shorten(content, MESSAGE_CAP) : undefined,
    blockCount: lengthOf(blocks),
  };
}
