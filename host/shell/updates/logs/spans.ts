import type { DesktopUpdateTimingTrace } from "./timing-trace.ts";

export type SpanTiming = Pick<DesktopUpdateTimingTrace, "begin" | "end">;

export interface Span<Result> {
  name: string;
  details?: object;
  work(): Promise<Result>;
  /** The details that the span ends with; a failure ends it with the outcome "error". */
  describe?(result: Result): object;
}

export async function inSpan<Result>(timing: SpanTiming | undefined, span: Span<Result>): Promise<Result> {
  timing?.begin(span.name, span.details);
  try {
    const result = await span.work();
    timing?.end(span.name, span.describe?.(result));
    return result;
  } catch (error) {
    timing?.end(span.name, { outcome: "error" });
    throw error;
  }
}
