import { onTestFinished, vi } from "vitest";

/** For the rest of a test. On a busy machine a browser may take longer than a user would wait. */
export function withoutTimeLimits(): void {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
}
