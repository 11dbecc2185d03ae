import { isConfigured, type MediaService } from "../../../shared/media/origins.ts";
import type { StandIns } from "../../core/stand-ins.ts";

export type ServiceFetch = (url: string, init?: RequestInit) => Promise<Response>;

/** One static server stands in for the three services that only hand out files. */
const standInOf = (service: MediaService) => (service === "mediaSite" ? "mediaSite" : "promptLibrary");

export function hasService(service: MediaService, standIns?: StandIns): boolean {
  return isConfigured(service) || standIns?.has(standInOf(service)) === true;
}

/** Reaches the real service, else a checkout's stand-in. Without either, nothing is found and no network is used. */
export function serviceFetch(service: MediaService, standIns?: StandIns): ServiceFetch {
  return async (url, init) => {
    if (isConfigured(service)) return fetch(url, init);
    if (!standIns?.has(standInOf(service))) return new Response(null, { status: 404 });
    const { origin } = await standIns.settingsOf(standInOf(service));
    const { pathname, search } = new URL(url);
    const response = await fetch(origin + pathname + search, init);
    // Callers refuse an answer from any address but the one that they asked.
    return Object.defineProperty(response, "url", { value: url });
  };
}
