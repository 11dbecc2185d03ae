import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { disposalSteps } from "./order.ts";

/**
 * Call once, when the application quits; everything is on disk on return. A step that fails keeps no later one from
 * running, least of all the last save; the failures are thrown together at the end.
 */
export function dispose(host: CorvantaBackendHost): void {
  host.disposed = true;
  const failures: unknown[] = [];
  for (const step of disposalSteps) {
    for (const subject of host.subjects) {
      try {
        subject.dispose?.[step]?.(host);
      } catch (error) {
        failures.push(error);
      }
    }
  }
  if (failures.length > 0) throw new AggregateError(failures, failures.join("; "));
}
