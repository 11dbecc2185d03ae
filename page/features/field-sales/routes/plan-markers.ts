/*
 * Turns a plan into the list of markers for its map: the numbered stops first, then the customers
 * that can be added, then the groups. Stops are looked up in the loaded data, while addable
 * customers and groups are passed in by the caller.
 */
import type { CandidateMarkers } from "../../../../shared/field-sales/customer-pages.ts";
import type { FieldSalesData, VisitStop } from "../../../../shared/field-sales/records.ts";
import { isLocated } from "../../../../shared/field-sales/roster-rows.ts";
import type { MapMarker } from "../map/frame-messages.ts";
import type { AmapSdk } from "../map/load-sdk.ts";
import { groupMarker } from "../map/markers.ts";
import { t } from "../texts.ts";
import { buildAddableMarkerCardHtml } from "./addable-customers.ts";
import { inPlanOrder } from "./stop-order.ts";

/**
 * The texts of one stop, ready to show: a missing site or account has already been replaced by a
 * fallback.
 */
export interface StopPresentation {
  /** The number on the stop's card and on its marker, from 1. */
  markerIndex: number;
  companyName: string;
  address: string;
  tier: string;
  stage: string;
}

/** `place` is the stop's place among all stops of the plan, located or not. */
export function buildPlanStopPresentation(data: FieldSalesData, stop: VisitStop, place: number): StopPresentation {
  // The stop leads to its site and the site to its account. Without an account, the address can
  // still be the real one.
  const site = data.sites.find(({ id }) => id === stop.siteId);
  const account = data.accounts.find(({ id }) => id === site?.accountId);
  return {
    markerIndex: place + 1,
    companyName: account?.companyName ?? t("unknownCustomer"),
    address: site?.address ?? t("addressMissing"),
    tier: account?.tier ?? "-",
    stage: account?.stage ?? "-",
  };
}

/**
 * The filter comes first, so a stop's index in the result is its place within this plan alone.
 */
export const stopsOfPlan = (data: FieldSalesData, planId: string): VisitStop[] =>
  inPlanOrder(data.visitStops.filter((stop) => stop.visitPlanId === planId));

function planMarkers(data: FieldSalesData, planId: string, { places, groups }: CandidateMarkers): MapMarker[] {
  const sites = new Map(data.sites.map((site) => [site.id, site]));
  // `place` counts stops without a location too. If the second of three has none, the markers read
  // 1 and 3, in step with the numbers in the presentation.
  const stops = stopsOfPlan(data, planId).flatMap((stop, place): MapMarker[] => {
    const site = sites.get(stop.siteId);
    // Also drops a stop whose site isn't in the data.
    if (!isLocated(site)) return [];
    const { markerIndex, companyName, address } = buildPlanStopPresentation(data, stop, place);
    const content = `<div class="stop-number">${markerIndex}</div>`;
    return [{ lng: site.lng, lat: site.lat, title: `${markerIndex}. ${companyName} · ${address}`, content }];
  });
  const addable = places.map((site): MapMarker => {
    const content = '<div class="addable-dot">＋</div>';
    const card = buildAddableMarkerCardHtml(site);
    return { lng: site.lng, lat: site.lat, title: site.companyName, content, card, opensOn: "click" };
  });
  return [...stops, ...addable, ...groups.map(groupMarker)];
}

export interface PlanMapView {
  /** Draws the numbered stops and the customers that can be added; without a plan, nothing. */
  renderMarkers(
    sdk: AmapSdk,
    data: FieldSalesData | null,
    planId: string | null,
    candidates: CandidateMarkers,
  ): Promise<void>;
}

export const createPlanMapView = (): PlanMapView => ({
  // Without data or a plan the call still goes out, with an empty list, and the candidates are
  // ignored.
  renderMarkers: (sdk, data, planId, candidates) =>
    sdk.call("drawMarkers", "plan", data && planId ? planMarkers(data, planId, candidates) : []),
});
