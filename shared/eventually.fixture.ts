import { vi } from "vitest";

/** Repeats `check` until it stops throwing, and returns its result. Waits long enough for a busy machine. */
export function eventually<Result>(check: () => Result | Promise<Result>): Promise<Result> {
  return vi.waitFor(check, { timeout: 45_000, interval: 5 });
}
