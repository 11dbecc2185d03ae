import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { type AmapGeocodeResult, isOnEarth } from "../../../../shared/field-sales/map-service.ts";
import type { FieldSalesSite } from "../../../../shared/field-sales/records.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { t } from "../texts.ts";
import type { AmapSdk } from "./load-sdk.ts";
import { MUNICIPALITIES, readCenter } from "./regions.ts";
import { createAmapRelayGate } from "./relay-gate.ts";
import { answerInTime } from "./sdk-answers.ts";

export interface GeocodeResult {
  lng: number;
  lat: number;
  /** Province and city. */
  admin1?: string;
  admin2?: string;
  district?: string;
}

export interface GeocodingProvider {
  /** Resolves to null if no place was found, and rejects if the service refuses or doesn't answer. */
  geocode(address: string): Promise<GeocodeResult | null>;
}

const GEOCODE_TIMEOUT_MS = 8_000;

interface ForeignGeocodes {
  geocodes?: { location?: unknown; addressComponent?: Record<string, unknown> }[];
}

/** Keeps the texts of an address's regions. The map service writes an empty list for one that is missing. */
function regionsOf({ province, city, district }: Record<string, unknown>): Omit<GeocodeResult, "lng" | "lat"> {
  const named = { admin1: province, admin2: city, district };
  return Object.fromEntries(Object.entries(named).filter(([, name]) => typeof name === "string"));
}

export function createAmapGeocodingProvider(sdk: AmapSdk): GeocodingProvider {
  return {
    async geocode(address) {
      const answer = await answerInTime(sdk.call("geocode", address), GEOCODE_TIMEOUT_MS);
      if (!answer) {
        console.warn("[field-sales] AMap Geocoder 超时未回调", address);
        throw new Error(t("addressTimeout"));
      }
      if (answer.status !== "complete") {
        console.warn("[field-sales] AMap Geocoder 非 complete", answer.status, answer.result);
        if (answer.status === "no_data") return null;
        throw new Error(t("addressRefused", { reason: String(answer.result ?? answer.status).slice(0, 80) }));
      }
      const found = (answer.result as ForeignGeocodes | null)?.geocodes?.[0];
      const place = readCenter(found?.location);
      return place && isOnEarth(place) ? { ...place, ...regionsOf(found?.addressComponent ?? {}) } : null;
    },
  };
}

const toGeocodeResult = (result: AmapGeocodeResult | null): GeocodeResult | null =>
  result && { lng: result.lng, lat: result.lat, ...regionsOf({ ...result }) };

/** Asks the relay first. An address that the relay didn't find isn't looked up again. */
export function createGeocodingProviderWithFallback(
  api: Pick<CorvantaApi, "amapGeocode">,
  sdk: AmapSdk,
): GeocodingProvider {
  const gate = createAmapRelayGate();
  const fallback = createAmapGeocodingProvider(sdk);
  return {
    async geocode(address) {
      if (gate.isOpen()) {
        const answer = await api.amapGeocode({ address });
        gate.observe(answer);
        if (answer.ok) return toGeocodeResult(answer.result);
      }
      return fallback.geocode(address);
    },
  };
}

export function applyGeocodeResult(site: FieldSalesSite, { lng, lat, ...regions }: GeocodeResult): FieldSalesSite {
  const { admin1 = site.admin1, admin2 = site.admin2, district = site.district } = regions;
  // The map service names no city within a municipality.
  return { ...site, lng, lat, admin1, admin2: admin2 || (MUNICIPALITIES.includes(admin1) ? admin1 : ""), district };
}

/**
 * Looks the sites up one after another. A failure of one is a failed site, never the end of the run. A run that is stopped
 * returns what it has found. `refusal` is the service's last reason for not answering, if there was one.
 */
export async function geocodeSites(
  sites: readonly FieldSalesSite[],
  provider: GeocodingProvider,
  onProgress?: (done: number, total: number) => void,
  signal?: AbortSignal,
): Promise<{ located: FieldSalesSite[]; failed: FieldSalesSite[]; refusal: string }> {
  const located: FieldSalesSite[] = [];
  const failed: FieldSalesSite[] = [];
  let refusal = "";
  // A slow service may take half a minute for one address.
  const stopped = new Promise<"stopped">((stop) => signal?.addEventListener("abort", () => stop("stopped")));
  for (const [place, site] of sites.entries()) {
    if (signal?.aborted) break;
    const lookup = provider.geocode(site.address).catch((error) => {
      console.warn("[field-sales] 地理编码失败", site.address, error);
      refusal = errorReason(error);
      return null;
    });
    const result = await Promise.race([lookup, stopped]);
    if (result === "stopped") break;
    if (result) located.push(applyGeocodeResult(site, result));
    else failed.push(site);
    onProgress?.(place + 1, sites.length);
  }
  return { located, failed, refusal };
}
