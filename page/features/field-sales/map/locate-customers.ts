import { errorReason } from "../../../../shared/text/error-message.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { createGeocodingProviderWithFallback, geocodeSites } from "./geocoding.ts";
import { AMAP_HOST } from "./load-sdk.ts";
import type { CustomerMap } from "./map-tab.ts";
import { t } from "./texts.ts";

/** As many lookups as may be lost when the application is killed. Each write replaces the whole list of sites. */
const SAVED_TOGETHER = 100;

/** Looks up the customers that have an address and no place on the map. It goes on when the panel is closed. */
export async function runGeocode(map: CustomerMap): Promise<void> {
  const { sdk, data, fieldSales } = map;
  if (!sdk || !data || map.isLocating) return;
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
    const next = (after?: string) => fieldSales.api.fsListUnlocated({ ...(after && { after }), count: SAVED_TOGETHER });
    let { sites: targets, left: total } = await next();
    const first = targets[0];
    if (!first) return map.say(t("noTargets"));
    const provider = createGeocodingProviderWithFallback(fieldSales.api, sdk);
    // One address first: without it, a key without rights would fail every customer, one time limit after another. An
    // address that isn't known is an answer too.
    map.say(t("testing", { address: first.address }));
    try {
      await provider.geocode(first.address);
    } catch (error) {
      console.warn("[field-sales] The address search doesn't answer", error);
      return map.say(t("noAnswer", { host: AMAP_HOST }));
    }
    const progress = (done: number) => {
      map.progress = { done, total };
      map.say("");
    };
    progress(0);
    let locatedCount = 0;
    let failedCount = 0;
    let reason = "";
    let saving: Promise<unknown> = Promise.resolve();
    for (let start = 0; targets.length && !stopped.signal.aborted; start += SAVED_TOGETHER) {
      const { located, failed, refusal } = await geocodeSites(
        targets,
        provider,
        (done) => progress(start + done),
        stopped.signal,
      );
      // Asked for before the save, which keeps a long list for seconds; the lookups go on meanwhile.
      const following = stopped.signal.aborted ? [] : (await next(targets.at(-1)!.id)).sites;
      await saving;
      if (isOutdated) return;
      saving = Promise.all(located.map((site) => fieldSales.api.fsUpsertSite(site)));
      // The next wait for it tells the failure.
      saving.catch(() => {});
      locatedCount += located.length;
      failedCount += failed.length;
      reason = refusal || reason;
      targets = following;
    }
    await saving;
    if (isOutdated) return;
    await map.onDataChanged(await fieldSales.api.fsGetOverview());
    map.runNote = formatGeocodeResultNote(locatedCount, failedCount, reason);
    void map.renderMarkers();
    if (fieldSales.page.whileShown().aborted) showToast(map.runNote);
  } catch (error) {
    if (isOutdated) return;
    map.say(t("runFailed", { reason: errorReason(error) }));
  } finally {
    forget();
    map.isLocating = false;
    map.progress = null;
    fieldSales.draw();
  }
}

const formatGeocodeResultNote = (located: number, failed: number, reason: string) =>
  t(reason ? "runNoteRefused" : failed ? "runNoteFailed" : "runNote", { located, failed, reason });
