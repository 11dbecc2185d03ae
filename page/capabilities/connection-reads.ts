// What the tour, the gates and the preflights read of the outside services.
import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import { errorReason } from "../shell/notices.ts";

export type TourFlow = "cloudflare" | "feishu";

type Reads = Pick<CorvantaApi, "cfGetConfig" | "agendaGetConnections">;

export interface ConnectionReads extends Reads {
  /** The services that this version of the host doesn't have, as far as the reads have shown. */
  missing: ReadonlySet<TourFlow>;
}

/** True for the host's refusal of a request whose feature this version doesn't have. */
export const isNotBuilt = (error: unknown): boolean => errorReason(error).endsWith(" is not built yet.");

/** A service that the host doesn't have reads as one that isn't connected, so that a feature's fallback stays in reach. */
export function createConnectionReads(api: Reads): ConnectionReads {
  const missing = new Set<TourFlow>();
  const orUnconnected = <Value>(service: TourFlow, read: Promise<Value>, unconnected: Value) =>
    read.catch((error) => {
      if (!isNotBuilt(error)) throw error;
      missing.add(service);
      return unconnected;
    });
  return {
    missing,
    cfGetConfig: () => api.cfGetConfig(),
    agendaGetConnections: () => orUnconnected("feishu", api.agendaGetConnections(), []),
  };
}
