/*
 * Filters an unknown value down to the message blocks that have the fields their kind needs. Each
 * kind has a table of tests by field name, and a block passes when its kind is in the table and
 * every listed field passes its test. Blocks are kept or dropped whole and never repaired.
 */
import { isKnowledgeWriteReport } from "../../../shared/knowledge/write-report.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { isFailureCode } from "../../../shared/session/turn-failure.ts";

type Test = (value: unknown) => boolean;

/**
 * Compares the text form of the value, so a field that is absent reads as "undefined" and fails.
 */
const oneOf =
  (...allowed: string[]): Test =>
  (value) =>
    allowed.includes(String(value));
const textOrNull: Test = (value) => value === null || isText(value);
const textOrAbsent: Test = (value) => value === undefined || isText(value);
const numberOrNull: Test = (value) => value === null || typeof value === "number";

const lineCounts = { added: numberOrNull, removed: numberOrNull };
// Unlike a stored gallery, a live one holds items that have no path yet.
const gallery = { galleryId: isText, items: Array.isArray };

/**
 * Typed over every block kind, so a new kind doesn't compile until it has an entry here. Fields
 * that aren't listed are not tested, and code that draws them must cope with any value.
 */
const requiredFields: Readonly<Record<MessageBlock["kind"], Readonly<Record<string, Test>>>> = {
  markdown: { text: isText },
  code: { code: isText, language: textOrNull },
  shell: {
    command: isText,
    output: isText,
    status: oneOf("running", "completed", "failed", "timeout"),
    exitCode: numberOrNull,
  },
  artifact: { path: isText, artifactKind: isText, ...lineCounts },
  file: { path: isText, label: textOrAbsent, ...lineCounts },
  image: { path: isText, label: textOrAbsent },
  image_gallery: gallery,
  video_gallery: gallery,
  prompt_corvanta_revision: { proposal: isRecord },
  knowledge_write: { report: isKnowledgeWriteReport },
  interruption: { action: isText, object: isText },
  approval: {
    title: isText,
    detail: isText,
    permissionLabel: isText,
    decision: oneOf("pending", "approved", "rejected"),
  },
  callout: { tone: oneOf("info", "warning", "error", "success"), title: isText, detail: isText },
  failure: { code: isFailureCode, reason: textOrAbsent, name: textOrAbsent },
  runtime: {
    phase: isText,
    next: isText,
    status: oneOf("draft", "planning", "executing", "verifying", "awaiting_approval", "completed", "failed"),
    blockingReason: textOrNull,
  },
};

/** The blocks that the page can draw, unchanged and in their order. */
export function sanitizeWorkbenchMessageBlocks(value: unknown): MessageBlock[] {
  // A value that isn't an array gives an empty list instead of an error.
  return Array.isArray(value) ? value.filter(isDrawable) : [];
}

function isDrawable(block: unknown): block is MessageBlock {
  // Asks for an own key because a kind such as "toString" would otherwise find the inherited
  // function. That has no entries, so `every` would hold for the empty list and let the block
  // through.
  if (!isRecord(block) || !isText(block.kind) || !Object.hasOwn(requiredFields, block.kind)) return false;
  return Object.entries(requiredFields[block.kind as MessageBlock["kind"]]).every(([field, test]) =>
    test(block[field]),
  );
}
