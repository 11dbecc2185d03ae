import { lookup } from "node:dns/promises";
import type { Agent } from "undici";

/** Decides by the IP address whether a server may be reached. */
export type ServerFilter = (ipAddress: string) => boolean;

/**
 * The `dispatcher` of a `fetch` that connects to no other server. Checking a name beforehand isn't enough, since it can
 * lead elsewhere a moment later.
 */
export async function connectionsTo(allowsServer: ServerFilter): Promise<Agent> {
  const { Agent } = await import("undici");
  async function allowedServers(host: string) {
    const servers = (await lookup(host, { all: true })).filter(({ address }) => allowsServer(address));
    if (servers.length === 0) throw new Error(`${host} leads to a server that may not be reached.`);
    return servers;
  }
  return new Agent({
    // No connection stays open for a later request, for which others may hold.
    pipelining: 0,
    connect: {
      autoSelectFamily: true,
      lookup: (host, _options, found) =>
        void allowedServers(host).then(
          (servers) => found(null, servers),
          (error) => found(error, []),
        ),
    },
  });
}
