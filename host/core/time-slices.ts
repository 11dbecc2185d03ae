// Long work on the event loop, cut into slices between which everything else can run.
import { setImmediate } from "node:timers/promises";

const SLICE_MS = 4;

/** Shared by all callers, so that several short loops in a row don't add up to one long stall. */
let sliceEnd = 0;

/** To be awaited between two steps of long work. */
export async function letOthersRun(): Promise<void> {
  if (performance.now() < sliceEnd) return;
  await setImmediate();
  sliceEnd = performance.now() + SLICE_MS;
}

/** Goes through all steps of what could be done in slices. */
export function atOnce<Result>(steps: Generator<void, Result>): Result {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

export async function mapInSlices<Item, Result>(
  items: Iterable<Item>,
  convert: (item: Item, index: number) => Result | Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (const item of items) {
    const result = convert(item, results.length);
    results.push(result instanceof Promise ? await result : result);
    if (performance.now() >= sliceEnd) await letOthersRun();
  }
  return results;
}

export function* piecesOf(bytes: Buffer, length: number): Generator<Buffer> {
  for (let start = 0; start < bytes.length; start += length) yield bytes.subarray(start, start + length);
}
