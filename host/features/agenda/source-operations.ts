/*
 * Passes agenda source requests to the host's coordinator and announces what came of them.
 * Connect, refresh and disconnect keep one order: check the request, await the coordinator, then
 * emit through reportSource. A call that rejects leaves before the events, so listeners hear of an
 * operation only after it went through. Listing the connections emits nothing.
 */
import type { AgendaSourceConnection } from "../../../shared/agenda/source-connection.ts";
import type {
  AgendaSourceHealth,
  AgendaSourceRefreshResult,
  AgendaSourceRequest,
} from "../../../shared/agenda/source-state.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import { checkRequest } from "./request-checks.ts";
import { healthFromConnection, sourceHealth } from "./sources/coordinator.ts";

/**
 * The new health goes out before the invalidation.
 */
function reportSource(host: Host, { source, accountId }: AgendaSourceRequest, health: AgendaSourceHealth): void {
  host.agendaEvents.emit({ type: "source-state-changed", health });
  host.agendaEvents.emit({ type: "sync-invalidated", source, accountId });
}

export async function getAgendaConnections(host: Host): Promise<AgendaSourceConnection[]> {
  return host.agendaSourceCoordinator().getConnections();
}

export async function connectAgendaSource(
  host: Host,
  request: Pick<AgendaSourceRequest, "source">,
): Promise<AgendaSourceConnection> {
  const { source } = checkRequest(request, "source");
  const connection = await host.agendaSourceCoordinator().connect({ source });
  // The connection stands in for the request here, since the request names no account.
  reportSource(host, connection, healthFromConnection(connection));
  return connection;
}

export async function refreshAgendaSource(
  host: Host,
  request: AgendaSourceRequest,
): Promise<AgendaSourceRefreshResult> {
  const { source, accountId } = checkRequest(request, "source", "accountId");
  const result = await host.agendaSourceCoordinator().refresh({ source, accountId });
  reportSource(host, request, result.health);
  return result;
}

export async function disconnectAgendaSource(
  host: Host,
  request: AgendaSourceRequest,
): Promise<{ disconnected: true }> {
  const { source, accountId } = checkRequest(request, "source", "accountId");
  const result = await host.agendaSourceCoordinator().disconnect({ source, accountId });
  // The coordinator returns no health on a disconnect, so one is made from the request: without a
  // last sync it comes out as stale.
  reportSource(host, request, sourceHealth(request, "disconnected"));
  return result;
}
