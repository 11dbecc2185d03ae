import type { FieldSalesOrigin } from "../../../../shared/field-sales/records.ts";
import { isLocated } from "../../../../shared/field-sales/roster-rows.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { createGeocodingProviderWithFallback } from "../map/geocoding.ts";
import { hasKeys, resolveAmapRuntimeConfig } from "../map/map-keys.ts";
import { updateOriginAddress } from "../routes/origins.ts";
import type { SettingsTab } from "./settings-tab.ts";
import { t } from "./texts.ts";

export const originIds = ["company", "home"] as const;
export type OriginId = (typeof originIds)[number];

/** Stored with the origin, and shown wherever a route's start is chosen. */
const ORIGIN_LABEL: Record<OriginId, string> = { company: "公司", home: "家" };

export const formatOriginStatus = (origin: FieldSalesOrigin | undefined): string =>
  isLocated(origin) ? t("located", { lng: origin.lng.toFixed(4), lat: origin.lat.toFixed(4) }) : t("notLocated");

/** The map's script keeps the key that it was loaded with. */
const shouldBlockGeocodeForKeyChange = (loadedKey: string | undefined, key: string) =>
  Boolean(loadedKey && key) && loadedKey !== key;

/** The origins with the addresses that were typed. One that was never filled in isn't made. */
export const withAddresses = (
  origins: readonly FieldSalesOrigin[],
  addresses: Record<OriginId, string>,
): FieldSalesOrigin[] =>
  originIds.reduce<FieldSalesOrigin[]>(
    (known, id) => {
      const address = addresses[id].trim();
      const isNeeded = address !== "" || known.some((origin) => origin.id === id);
      return isNeeded ? updateOriginAddress(known, id, ORIGIN_LABEL[id], address) : known;
    },
    [...origins],
  );

/** Looks the address up. The place is kept in the page until the user saves. */
export async function locateFieldSalesOrigin(settings: SettingsTab, id: OriginId): Promise<void> {
  const { draft, fieldSales } = settings;
  const { api, maps } = fieldSales;
  const address = draft.addresses[id].trim();
  const say = (status: string) => settings.sayOfOrigin(id, status);
  if (!address) return say(t("addressNeeded"));
  const typed = {
    amapJsApiKey: draft.key.trim() || settings.config?.amapJsApiKey || "",
    amapSecurityCode: draft.code.trim() || settings.config?.amapSecurityCode || "",
  };
  if (shouldBlockGeocodeForKeyChange(maps.loadedAmapKey(), typed.amapJsApiKey)) return say(t("keyChanged"));
  settings.locating = id;
  say(t("locating"));
  try {
    // What was saved holds only the user's own keys, and so none where the built-in ones are used.
    const keys = hasKeys(typed) ? typed : (await resolveAmapRuntimeConfig(api, await api.fsGetConfig())).config;
    const sdk = await maps.loadAMap(keys);
    const place = await createGeocodingProviderWithFallback(api, sdk).geocode(address);
    if (!place) return say(t("notFound"));
    const origins = updateOriginAddress(settings.config?.origins ?? [], id, ORIGIN_LABEL[id], address).map((origin) =>
      origin.id === id ? { ...origin, lng: place.lng, lat: place.lat } : origin,
    );
    settings.keepOrigins(origins);
    say(formatOriginStatus(origins.find((origin) => origin.id === id)));
  } catch (error) {
    say(t("locateFailed", { reason: errorReason(error) }));
  } finally {
    settings.locating = null;
    fieldSales.draw();
  }
}
