/*
 * Checks a render request member by member before it is used as one. The set of keys is checked
 * first, then each member in turn, with props walked recursively and bindings checked as a list.
 * In authorizedRequest, the input is a tool call's members laid over the confirmed request, so
 * this checks form, and equality with the confirmation is checked there afterwards.
 */
import { isRecord, isText } from "../../../../shared/rules.ts";
import { isAttachmentRole } from "../../../../shared/video/attachment-roles.ts";
import { assertBindingIdentifier, assertExactObject, assertIdentifier } from "../../../../shared/video/identifiers.ts";
import {
  isRenderableDuration,
  MAX_ATTACHMENT_BINDINGS,
  MAX_COMPOSITION_SOURCE_LENGTH,
  MAX_JSON_DEPTH,
  MAX_PROPS_BYTES,
} from "../../../../shared/video/limits.ts";
import type { VideoCorvantaRenderRequest } from "../../../../shared/video/render.ts";

const requestKeys: (keyof VideoCorvantaRenderRequest)[] = [
  "operation",
  "taskId",
  "selectedStyle",
  "recipeHash",
  "frozenEnvelopeHash",
  "compositionSource",
  "props",
  "attachmentBindings",
  "durationSeconds",
  "generationConsent",
];

/**
 * Matches whole names in any case: "CWD" is refused, while "pathway" is allowed.
 */
const isControlKey = (key: string): boolean =>
  /^(?:path|cwd|env|command|args|runtime|nodePath|driverPath|outputRoot|stagingRoot|workspaceRoot)$/i.test(key);

/** Returns the value unchanged. The first failing check throws a TypeError. */
export function parseVideoCorvantaRenderRequest(value: unknown): VideoCorvantaRenderRequest {
  // Must come first, since the checks below read members of a value whose shape is unknown until
  // now.
  assertExactObject(value, requestKeys, "render request");
  if (value.operation !== "render") throw new TypeError("operation must be render");
  assertIdentifier(value.taskId, "taskId");
  assertSelectedStyle(value.selectedStyle);
  assertIdentifier(value.recipeHash, "recipeHash");
  assertIdentifier(value.frozenEnvelopeHash, "frozenEnvelopeHash");
  const source = value.compositionSource;
  if (!isText(source) || source === "" || source.length > MAX_COMPOSITION_SOURCE_LENGTH)
    throw new TypeError("compositionSource is out of bounds");
  // Has to precede the size check. A value that contains itself ends at the depth limit here,
  // whereas JSON.stringify would throw an error of its own.
  assertJsonObject(value.props);
  if (Buffer.byteLength(JSON.stringify(value.props)) > MAX_PROPS_BYTES)
    throw new TypeError("props exceeds the maximum size");
  assertAttachmentBindings(value.attachmentBindings);
  if (!isRenderableDuration(value.durationSeconds)) throw new TypeError("durationSeconds is out of bounds");
  if (value.generationConsent !== "confirmed") throw new TypeError("generationConsent must be confirmed");
  return value as unknown as VideoCorvantaRenderRequest;
}

function assertSelectedStyle(style: unknown): void {
  assertExactObject(style, ["styleKey", "envelopeVersion", "recommendationProjectionHash"], "selectedStyle");
  assertIdentifier(style.styleKey, "selectedStyle.styleKey");
  // Number.isInteger refuses the string "1" as well as 1.5, so the conversion beside it doesn't
  // let text through.
  if (!Number.isInteger(style.envelopeVersion) || Number(style.envelopeVersion) < 1)
    throw new TypeError("selectedStyle.envelopeVersion must be positive");
  assertIdentifier(style.recommendationProjectionHash, "selectedStyle.recommendationProjectionHash");
}

function assertJsonObject(props: unknown): void {
  if (!isRecord(props)) throw new TypeError("props must be an object");
  assertJsonValue(props, 0);
}

/**
 * Walks the value depth first and counts one level for each array or object entered. In { list: [{
 * cwd: "x" }] } the list is at depth 1 and its entry at depth 2, where the key is refused before
 * its value is looked at.
 */
function assertJsonValue(value: unknown, depth: number): void {
  if (depth > MAX_JSON_DEPTH) throw new TypeError("props exceeds the maximum JSON depth");
  // NaN and Infinity aren't finite and fall through to the refusal below. JSON.stringify would
  // silently turn them into null.
  if (value === null || typeof value === "boolean" || isText(value) || Number.isFinite(value)) return;
  if (Array.isArray(value)) {
    for (const entry of value) assertJsonValue(entry, depth + 1);
    return;
  }
  if (!isRecord(value)) throw new TypeError("props must be JSON-serializable");
  // A Date or another class instance has its own prototype and is refused. Objects created without
  // a prototype are accepted.
  if (![Object.prototype, null].includes(Object.getPrototypeOf(value)))
    throw new TypeError("props must contain only plain JSON objects");
  for (const [key, member] of Object.entries(value)) {
    if (isControlKey(key)) throw new TypeError("props cannot control paths or runtime");
    assertJsonValue(member, depth + 1);
  }
}

function assertAttachmentBindings(bindings: unknown): void {
  if (!Array.isArray(bindings)) throw new TypeError("attachmentBindings must be an array");
  // The count is checked before the loop, so an oversized list is refused without looking at its
  // entries.
  if (bindings.length > MAX_ATTACHMENT_BINDINGS) throw new TypeError("attachmentBindings exceeds the maximum size");
  const seen = new Set<string>();
  for (const [index, binding] of bindings.entries()) {
    const path = `attachmentBindings[${index}]`;
    assertExactObject(binding, ["role", "attachmentId"], path);
    if (!isAttachmentRole(binding.role)) throw new TypeError(`${path}.role is invalid`);
    assertBindingIdentifier(binding.attachmentId, `${path}.attachmentId`);
    // An attachment can fill one role at most, even if the roles differ. The same role may occur
    // again with another attachment.
    if (seen.has(binding.attachmentId)) throw new TypeError("attachmentBindings contains a duplicate attachmentId");
    seen.add(binding.attachmentId);
  }
}
