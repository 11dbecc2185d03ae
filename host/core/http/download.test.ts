/*
 * Feeds a verified download from a slow fake response, to show that the time limit covers silence
 * and not the whole transfer.
 */
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { downloadVerified } from "./download.ts";

test("a download that keeps moving outlasts its time limit", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  async function* slowPieces(signal: AbortSignal) {
    for (const piece of "slow") {
      // Four pieces take 3,600 ms in all, far over the limit of 1,000, but each gap of 900 stays
      // below it, because a received piece restarts the timer.
      vi.advanceTimersByTime(900);
      signal.throwIfAborted();
      yield Buffer.from(piece);
    }
  }
  const destination = join(createTestFolder(), "file");
  await downloadVerified({
    url: "https://example.com/file",
    destination,
    expected: { size: 4, sha256: createHash("sha256").update("slow").digest("hex") },
    onProgress() {},
    stallTimeoutMs: 1_000,
    fetchImpl: async (_, init) => new Response(slowPieces(init!.signal!) as unknown as BodyInit),
  });
  expect(readFileSync(destination, "utf8")).toBe("slow");
});
