/*
 * Checks the order in which `startArchiveRecorder` sends chunks and segment rolls to the host, and
 * what it does after a refusal. A fake recorder and a fake host put all that is written into one
 * list, so that the order can be compared directly. The roll is fired by hand, while the
 * recorder's delayed stop runs on real time.
 */
import { afterEach, expect, test, vi } from "vitest";
import { startArchiveRecorder } from "./archive-recorder.ts";

afterEach(() => vi.useRealTimers());

/** Each recorder hands over its number when it stops, a moment later, as the browser's does. */
function startRecording(refused?: string) {
  // `setTimeout` stays real because the fake recorder's stop waits for it. If it were faked too,
  // `archive.stop()` would never resolve.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const written: string[] = [];
  const onFailure = vi.fn();
  const write = async (entry: string) => {
    // Noted before the answer, so a refused request is in the list as well.
    written.push(entry);
    return entry === refused
      ? { ok: false as const, error: "full" }
      : { ok: true as const, bytesWritten: 0, segmentIndex: 0, segmentFile: "" };
  };
  let started = 0;
  const archive = startArchiveRecorder({
    api: {
      meetingRecorderAppendChunk: ({ chunk }) => write(new TextDecoder().decode(chunk)),
      meetingRecorderRollSegment: () => write("roll"),
    },
    graph: {
      startRecorder(take) {
        // The count rises at the start, not at the stop, so it shows that a second recorder runs
        // before the first has handed over its sound.
        const sound = new Blob([String(++started)]);
        return { stop: () => new Promise((resolve) => setTimeout(() => resolve(take(sound)))) };
      },
    },
    recordingId: "id",
    elapsedMs: () => 0,
    onFailure,
  });
  return { archive, written, onFailure, started: () => started };
}

test("a roll leaves no gap, and a stop in its middle still puts each chunk into its own segment", async () => {
  const { archive, written, started } = startRecording();
  // The roll interval is the only faked timer, so this fires exactly one roll.
  vi.advanceTimersToNextTimer();
  // Nothing has been awaited since the roll, so the first recorder's stop is still pending here.
  expect(started()).toBe(2);
  await archive.stop();
  // Recorder 1 hands over its sound before its stop resolves, and only then is the roll queued.
  // `stop` waits for that before it stops recorder 2, so "2" comes last.
  expect(written).toEqual(["1", "roll", "2"]);
});

test("after a refused roll nothing more is appended to the old segment, and the failure is told once", async () => {
  const { archive, written, onFailure } = startRecording("roll");
  vi.advanceTimersToNextTimer();
  await archive.stop();
  // Chunk "2" is still handed over at the stop, but the queue drops it once the roll has failed.
  expect([written, onFailure.mock.calls]).toEqual([["1", "roll"], [["full"]]]);
});
