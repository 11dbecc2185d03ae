/*
 * Checks sha256 against Node's createHash, for bytes of several lengths and for one text outside
 * ASCII.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { sha256 } from "./sha256.ts";

test("agrees with the platform's digest around every padding border", () => {
  // Padding takes at least 9 bytes, so 55 still fits one block and 56 needs a second.
  for (const length of [0, 1, 55, 56, 63, 64, 65, 1000]) {
    const bytes = Uint8Array.from({ length }, (_, index) => index * 7);
    expect(sha256(bytes)).toBe(createHash("sha256").update(bytes).digest("hex"));
  }
  expect(sha256("工作台")).toBe(createHash("sha256").update("工作台").digest("hex"));
});
