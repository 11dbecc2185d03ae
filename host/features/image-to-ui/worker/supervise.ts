import { settlesWithin } from "../../../core/settles-within.ts";
import { CLOSE_GRACE_MS, GENERATION_TIMEOUT_MS } from "./limits.ts";
import { type ImageToUiProcess, type ImageToUiProcessOptions, realExecutor, SupervisorError } from "./process.ts";

/**
 * Starts a process, and ends it when the work with it fails, the signal fires or the time is over. Whatever the outcome,
 * the process is gone when this settles, or else the error says so.
 */
export async function supervise<Result>(
  options: ImageToUiProcessOptions,
  signal: AbortSignal | undefined,
  run: (process: ImageToUiProcess) => Promise<Result>,
  timeoutMs = GENERATION_TIMEOUT_MS,
): Promise<Result> {
  if (signal?.aborted) throw new SupervisorError("cancelled", "Cancelled.");
  const process = (options.executor ?? realExecutor)(options);
  const stopped = Promise.withResolvers<never>();
  const cancel = () => stopped.reject(new SupervisorError("cancelled", "Image-to-UI generation was cancelled."));
  const timer = setTimeout(
    () => stopped.reject(new SupervisorError("generation_failed", "Image-to-UI generation timed out.")),
    timeoutMs,
  );
  signal?.addEventListener("abort", cancel);
  async function work(): Promise<Result> {
    const result = await run(process);
    await process.closed;
    return result;
  }
  try {
    return await Promise.race([work(), stopped.promise]);
  } catch (error) {
    process.kill();
    if (await settlesWithin(process.closed, CLOSE_GRACE_MS)) throw error;
    throw new SupervisorError("generation_failed", "Image-to-UI worker termination could not be confirmed.", {
      cause: error,
    });
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", cancel);
  }
}
