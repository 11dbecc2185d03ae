/*
 * Disposing of a host means one more save through its `persist`.
 */
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export function dispose(host: CorvantaBackendHost): void {
  host.persist();
}
