/** Follows a signal until the request has left. From then on the picture is billed, whoever still waits for it. */
export function untilSent(signal: AbortSignal): { signal: AbortSignal; sent(): void } {
  const controller = new AbortController();
  const stop = () => controller.abort();
  signal.addEventListener("abort", stop);
  if (signal.aborted) stop();
  return { signal: controller.signal, sent: () => signal.removeEventListener("abort", stop) };
}
