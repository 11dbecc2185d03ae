/*
 * Checks which upload a prompt selects, with one list of records in the shape that the selection
 * parses. A row expects either the basename of the choice or, without one, the first word of the
 * fact returned in its place.
 */
import { expect, test } from "vitest";
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import { RECEIPT_LABEL, selectWecomMediaReceipt } from "./media-choice.ts";

const now = 1_800_000_000_000;

/**
 * The defaults make a live upload: captured one millisecond before `now`, expiring one after it.
 * The fingerprint only has to look like 64 hex digits.
 */
function upload(sourceBasename: string, type = "image", binding = "mine", expiresAt = now + 1): ExecutionRecord {
  const result = {
    operation: "media.upload",
    outcome: "succeeded",
    data: { media_id: `id of ${sourceBasename}` },
    mediaUpload: { sourceBasename, type, capturedAt: now - 1, expiresAt },
    receipt: { bindingFingerprint: binding, canonicalRequestFingerprint: "a".repeat(64) },
  };
  return {
    label: RECEIPT_LABEL,
    status: "completed",
    command: "media.upload",
    stdout: JSON.stringify(result),
  } as never;
}

/**
 * The fourth has another binding, and the last expires exactly at `now`, which already counts as
 * expired.
 */
const records = [
  upload("图 a.png"),
  upload("b.png"),
  upload("b.png.bak", "file"),
  upload("theirs.png", "image", "another login"),
  upload("old.png", "image", "mine", now),
];

test.each([
  ["把b.png发给李雷", "", "b.png"],
  ["把“图 a.png”发给李雷", "", "图 a.png"],
  ["见 https://example.com/c.png，发b.png", "", "b.png"],
  ["发给李雷", "", "Ambiguous"],
  ["发c.png", "", "Unresolved"],
  ["发old.png", "", "Unresolved"],
  ["发送，但不要b.png", "", "Unresolved"],
  ["Don’t send b.png", "", "Unresolved"],
  ["Use /wecom-doc (send b.png)", "", "Unresolved"],
  ["Use /wecom-doc (the skill's own words)", "/wecom-doc 发b.png", "b.png"],
])("of the uploads, “%s” (typed: “%s”) means %s", (prompt, typed, expected) => {
  const { selected, facts } = selectWecomMediaReceipt(records, "mine", prompt, now, typed);
  expect([selected?.sourceBasename ?? facts[0]!.split(" ")[0], facts.length]).toEqual([expected, 1]);
});
