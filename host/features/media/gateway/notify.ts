/** Gives a listener its own copy. Its failure must not end paid work. */
export function notify<Report>(listener: ((report: Report) => void) | undefined, report: Report): void {
  try {
    listener?.(structuredClone(report));
  } catch (error) {
    console.warn("[media] A listener failed:", error);
  }
}
