import gateway from "../../resources/gateway.json" with { type: "json" };

/** In the order in which a user is offered them. */
export const velmoraSiteIds = ["production", "test"] as const;
export type VelmoraSiteId = (typeof velmoraSiteIds)[number];

export interface VelmoraSite {
  id: VelmoraSiteId;
  label: string;
  /** Scheme and host, to which the gateway's paths are appended; empty while the settings name no gateway. */
  origin: string;
}

/** The one host from which generated images may be downloaded. */
export const velmoraImageHost = gateway.imageHost;

let developmentOrigin: string | undefined;

/** Puts another gateway in place of every site, such as the stand-in of a checkout; without an address it goes again. */
export function useGatewayOrigin(address: string | undefined): void {
  developmentOrigin = address ? rootUrl(address) : undefined;
}

/** The site of an id; none means production, and an unknown one is refused. */
export function velmoraSite(id: string = "production"): VelmoraSite {
  const known = velmoraSiteIds.find((siteId) => siteId === id);
  if (!known) throw new Error(`Unknown Velmora site: ${id}`);
  const { label, origin } = gateway.sites[known];
  return { id: known, label, origin: developmentOrigin ?? origin };
}

/** An address reduced to its scheme and host. */
export function rootUrl(address: string): string {
  return new URL(address).origin;
}
