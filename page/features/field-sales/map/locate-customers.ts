import { errorReason } from "../../../../shared/text/error-message.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { createGeocodingProviderWithFallback, geocodeSites, selectGeocodableSites } from "./geocoding.ts";
import { AMAP_HOST } from "./load-sdk.ts";
import type { CustomerMap } from "./map-tab.ts";
import { t } from "./texts.ts";

/** Looks up the customers that have an address and no place on the map. It goes on when the panel is closed. */
export async function runGeocode(map: CustomerMap): Promise<void> {
  const { sdk, data, fieldSales } = map;
  if (!sdk || !data || map.isLocating) return;
  const targets = selectGeocodableSites(data.sites);
  const first = targets[0];
  if (!first) return map.say(t("noTargets"));
  const stopped = new AbortController();
  // Customers that are deleted meanwhile must not come back.
  let isOutdated = false;
  const forget = fieldSales.replacing.on(() => {
    isOutdated = true;
    stopped.abort();
  });
  map.isLocating = true;
  map.stopLocating = () => stopped.abort();
  map.runNote = "";
  try {
    const provider = createGeocodingProviderWithFallback(fieldSales.api, sdk);
    // One address first: without it, a key without rights would fail every customer, one time limit after another.
    map.say(t("testing", { address: first.address }));
    if (!(await provider.geocode(first.address))) return map.say(t("noAnswer", { host: AMAP_HOST }));
    const progress = (done: number) => {
      map.progress = { done, total: targets.length };
      map.say("");
    };
    progress(0);
    const { located, failed } = await geocodeSites(targets, provider, progress, stopped.signal);
    for (const site of located) {
      if (isOutdated) return;
      await fieldSales.api.fsUpsertSite(site);
    }
    await map.onDataChanged(await fieldSales.api.fsGetData());
    map.runNote = formatGeocodeResultNote(located.length, failed.length);
    map.renderMarkers();
    if (fieldSales.page.whileShown().aborted) showToast(map.runNote);
  } catch (error) {
    map.say(t("runFailed", { reason: errorReason(error) }));
  } finally {
    forget();
    map.isLocating = false;
    map.progress = null;
    fieldSales.draw();
  }
}

const formatGeocodeResultNote = (located: number, failed: number) =>
  t(failed ? "runNoteFailed" : "runNote", { located, failed });
