// The maker's services around the studios, as the settings name them.
import gateway from "../../resources/gateway.json" with { type: "json" };

export type MediaService = keyof typeof gateway.mediaOrigins;

/** Gives addresses their form while the settings name no service. Nothing is ever sent there. */
const UNSET_ORIGIN = "https://unset.corvanta.example";

export const isConfigured = (service: MediaService): boolean => gateway.mediaOrigins[service] !== "";

export const originOf = (service: MediaService): string => gateway.mediaOrigins[service] || UNSET_ORIGIN;
