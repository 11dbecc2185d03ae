/** How long an aborted request has left to settle by itself. */
const graceMs = 100;

/** Waits for a provider's answer, but not for one that an abort leaves hanging: then it fails with the abort's reason. */
export async function waitForAbortableProvider<Value>(request: Promise<Value>, signal: AbortSignal): Promise<Value> {
  const { promise: abandoned, reject } = Promise.withResolvers<never>();
  let timer: NodeJS.Timeout | undefined;
  const onAbort = () => {
    timer = setTimeout(() => reject(signal.reason), graceMs);
  };
  if (signal.aborted) onAbort();
  else signal.addEventListener("abort", onAbort, { once: true });
  try {
    return await Promise.race([request, abandoned]);
  } finally {
    clearTimeout(timer);
    signal.removeEventListener("abort", onAbort);
  }
}
