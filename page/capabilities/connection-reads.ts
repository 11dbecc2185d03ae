// What the tour, the gates and the preflights read of the outside services.
import type { CorvantaApi } from "../../bridge/bridge-api.ts";

export type TourFlow = "cloudflare" | "feishu";

type Reads = Pick<CorvantaApi, "cfGetConfig" | "agendaGetConnections" | "hasFeishuLogin">;

export interface ConnectionReads extends Reads {
  /** The services that can't be connected here, as far as the reads have shown. */
  missing: ReadonlySet<TourFlow>;
}

/** Without its client Feishu reads as not connected, so that a feature's fallback stays in reach. */
export function createConnectionReads(api: Reads & Pick<CorvantaApi, "hasFeishuClient">): ConnectionReads {
  const missing = new Set<TourFlow>();
  return {
    missing,
    cfGetConfig: () => api.cfGetConfig(),
    hasFeishuLogin: () => api.hasFeishuLogin(),
    async agendaGetConnections() {
      const [connections, hasClient] = await Promise.all([api.agendaGetConnections(), api.hasFeishuClient()]);
      if (!hasClient) missing.add("feishu");
      return connections;
    },
  };
}
