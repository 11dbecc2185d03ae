// The capped forms in which values enter the light task log: enough to follow a task, without its full texts.

import { type ContextItem, type ContextPart, isContextItem } from "../../../../shared/context/context-item.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { shorten } from "../../cut-text.ts";

export const LIGHT_TEXT_CAP = 500;
/**
 * Members past this cap are dropped without a mark, so a list of 20 in the log may have been
 * longer.
 */
const listCap = 20;
const deepest = 5;

export type Fields = Record<string, unknown>;

/** The length of a text or list; nothing for any other value. */
export function lengthOf(value: unknown): number | undefined {
  return isText(value) || Array.isArray(value) ? value.length : undefined;
}

/** The fields of a record; none for any other value. */
export function fieldsOf(value: unknown): Fields {
  return isRecord(value) ? value : {};
}

export function pick(fields: Fields, ...names: string[]): Fields {
  return Object.fromEntries(names.map((name) => [name, fields[name]]));
}

/**
 * Lists and records each count as one level. From `lightFields({ a: { b: { c: { d: { e: 1 } } } }
 * })` the value of `a` is at depth 1 and that of `e` at depth 5, so even the plain 1 becomes
 * "[omitted]".
 */
export function lightValue(value: unknown, depth = 0): unknown {
  // This limit also ends the descent into a value that contains itself.
  if (depth >= deepest) return "[omitted]";
  if (isText(value)) return shorten(value, LIGHT_TEXT_CAP);
  if (Array.isArray(value)) return value.slice(0, listCap).map((member) => lightValue(member, depth + 1));
  // The depth is passed on as it is, because `lightFields` adds the level itself.
  return isRecord(value) ? lightFields(value, depth) : value;
}

/**
 * Neither the number of fields nor the length of their names is capped, only the values are.
 */
export function lightFields(fields: Fields, depth = 0): Fields {
  return Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, lightValue(value, depth + 1)]));
}

export function lightToolCall(call: unknown): Fields {
  if (!isRecord(call)) return { value: shorten(String(call), LIGHT_TEXT_CAP) };
  // An input that is not a record is left out, while the id and name pass uncut.
  return { id: call.id, name: call.name, input: isRecord(call.input) ? lightFields(call.input) : undefined };
}

export function lightProviderRequests(requests: unknown): unknown[] | undefined {
  if (!Array.isArray(requests)) return undefined;
  return requests.slice(0, listCap).map((request) => {
    if (!isRecord(request)) return lightValue(request);
    const { requestIds, failure } = request;
    return {
      ...pick(request, "providerId", "model", "phase", "requestId", "httpStatus", "upstreamStatus"),
      requestIds: Array.isArray(requestIds) ? requestIds.slice(0, listCap).map(lightRequestId) : undefined,
      failure: isRecord(failure) ? lightFields(failure) : failure,
    };
  });
}

/**
 * Handed straight to `map`, which also passes the index. `lightValue` in its place would take that
 * index for a depth and omit the entries from the sixth on.
 */
function lightRequestId(entry: unknown): unknown {
  return isRecord(entry) ? pick(entry, "id", "source") : lightValue(entry);
}

/** All items: where one is missing, the history can't be followed. */
export function lightContextItems(items: unknown): unknown[] | undefined {
  if (!Array.isArray(items)) return undefined;
  return items.map((item) => (isContextItem(item) ? lightContextItem(item) : lightValue(item)));
}

/**
 * Texts and encrypted content are replaced by their sizes, while the ids stay, so that a call and
 * its output can still be matched by `callId`.
 */
function lightContextItem(item: ContextItem): Fields {
  const { id, type, turnId } = item;
  switch (item.type) {
    case "function_call":
      return { id, type, callId: item.callId, name: item.name };
    case "reasoning":
      return { id, type, model: item.model, encryptedLength: item.encryptedContent.length, turnId };
    case "function_call_output":
      return { id, type, callId: item.callId, isError: item.isError, ...contentSize(item.content) };
    case "message":
      return {
        id,
        type,
        role: item.role,
        kind: item.kind,
        contextKey: item.contextKey || undefined,
        turnId,
        ...contentSize(item.content),
      };
  }
}

/**
 * A text "abc", an image and a text "de" give a `textLength` of 5 and 1 image.
 */
function contentSize(content: readonly ContextPart[]): { textLength: number; images: number } {
  return {
    textLength: content.reduce((sum, part) => sum + (part.type === "text" ? part.text.length : 0), 0),
    images: content.filter(({ type }) => type === "image").length,
  };
}
