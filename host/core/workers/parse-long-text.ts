import { TimeLimitedWorker } from "./time-limited-worker.ts";

/** Parsing a longer text would hold the host. */
const MAX_BYTES_WITHOUT_WORKER = 1024 * 1024;

/** Parses what was paid for. `script` is the module that answers jobs with `parse`. */
export async function parseLongText<Raw extends { text: Blob }, Result>(
  raw: Raw,
  parse: (raw: Raw) => Promise<Result>,
  script: URL,
): Promise<Result> {
  if (raw.text.size <= MAX_BYTES_WITHOUT_WORKER) return parse(raw);
  const worker = new TimeLimitedWorker<Raw, Result>({
    script,
    timeLimitMs: 60_000,
    memoryLimitMb: 512,
    messages: { timedOut: "timeout", outOfMemory: "response_too_large" },
  });
  try {
    return await worker.run(raw);
  } catch {
    // Rather hold the host for a moment than lose the result to a worker that failed.
    return await parse(raw);
  } finally {
    worker.stop();
  }
}
