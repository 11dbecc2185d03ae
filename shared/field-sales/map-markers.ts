import type { LngLat } from "./map-service.ts";
import type { CustomerTier, FieldSalesData } from "./records.ts";
import { isLocated } from "./roster-rows.ts";

export type ColorBy = "tier" | "stage";

export interface MapMarkerModel {
  siteId: string;
  accountId: string;
  lng: number;
  lat: number;
  /** The company's name. */
  title: string;
  color: string;
  tier: CustomerTier;
  stage: string;
  address: string;
}

const tierColors: Record<CustomerTier, string> = {
  A: "var(--series-5)",
  B: "var(--series-2)",
  C: "var(--series-1)",
};
const stageColors: Record<string, string> = {
  意向: "var(--series-1)",
  商机: "var(--series-2)",
  谈判: "var(--series-3)",
  赢单: "var(--series-4)",
};

export const tierColor = (tier: CustomerTier): string => tierColors[tier];

/** A stage of the user's own keeps its colour, which only depends on its name. */
export function stageColor(stage: string): string {
  if (!stage) return "var(--series-6)";
  const sum = [...stage].reduce((total, letter) => total + letter.codePointAt(0)!, 0);
  return stageColors[stage] ?? `var(--series-${(sum % 6) + 1})`;
}

export function buildMapMarkers(
  data: Pick<FieldSalesData, "accounts" | "sites">,
  colorBy: ColorBy = "tier",
): MapMarkerModel[] {
  const accounts = new Map(data.accounts.map((account) => [account.id, account]));
  return data.sites.flatMap((site) => {
    const account = accounts.get(site.accountId);
    if (!account || !isLocated(site)) return [];
    const { id, companyName, tier, stage } = account;
    return {
      ...{ siteId: site.id, accountId: id, lng: site.lng, lat: site.lat, title: companyName, tier, stage },
      color: colorBy === "tier" ? tierColor(tier) : stageColor(stage),
      address: site.address,
    };
  });
}

/** Several customers near each other, which share a marker at their middle. */
export interface MarkerGroup extends LngLat {
  count: number;
}

/** What a map shows: where its middle is, and how near it is, in the steps of map services. */
export interface MapView {
  center: LngLat;
  zoom: number;
}

/** Between the provinces. */
export const WHOLE_COUNTRY: MapView = { center: { lng: 104, lat: 37.5 }, zoom: 4 };

/** A map with more holds the window when it is drawn. */
const MOST_MARKERS = 5_000;
/** Of a longer list, which is drawn anew whenever the user moves the map. */
const MOST_IN_VIEW = 2_000;
const pixelsOfDegree = (zoom: number) => (256 * 2 ** zoom) / 360;
const GROUP_PIXELS = 64;
const HALF_VIEW_PIXELS = 1_200;
const PIXELS_NEARBY = 300;

/** Whether places that were gathered for one view are to be gathered anew for another. A card that opens moves the map a little. */
export function isElsewhere(now: MapView, before: MapView): boolean {
  const moved = (field: "lng" | "lat") => Math.abs(now.center[field] - before.center[field]) * pixelsOfDegree(now.zoom);
  return Math.abs(now.zoom - before.zoom) >= 0.5 || Math.max(moved("lng"), moved("lat")) > PIXELS_NEARBY;
}

/** Of too many places those near each other are gathered, by provinces where the view doesn't reach. It shows each place by itself once it holds few enough. */
export function gatherPlaces<Place extends LngLat>(
  places: readonly Place[],
  { center, zoom }: MapView = WHOLE_COUNTRY,
): { places: Place[]; groups: MarkerGroup[] } {
  if (places.length <= MOST_MARKERS) return { places: [...places], groups: [] };
  const reach = HALF_VIEW_PIXELS / pixelsOfDegree(zoom);
  const beyond = (place: LngLat, field: "lng" | "lat") => {
    const away = place[field] - center[field];
    return Math.abs(away) < reach ? 0 : Math.sign(away);
  };
  const isInView = (place: LngLat) => !beyond(place, "lng") && !beyond(place, "lat");
  const inView = places.filter(isInView);
  const single = inView.length <= MOST_IN_VIEW ? inView : [];
  const cells = Map.groupBy(single.length ? places.filter((place) => !isInView(place)) : places, (place) => {
    const cellZoom = isInView(place) ? zoom : WHOLE_COUNTRY.zoom;
    const cellOf = (degrees: number) => Math.floor((degrees * pixelsOfDegree(cellZoom)) / GROUP_PIXELS);
    // Places on two sides of the view would have their middle in it.
    return [beyond(place, "lng"), beyond(place, "lat"), cellOf(place.lng), cellOf(place.lat)].join();
  });
  const gathered = [...cells.values()];
  return {
    places: [...single, ...gathered.flatMap((cell) => (cell.length === 1 ? cell : []))],
    groups: gathered.filter(({ length }) => length > 1).map((cell) => ({ ...middleOf(cell), count: cell.length })),
  };
}

export function middleOf(places: readonly LngLat[]): LngLat {
  const mean = (field: "lng" | "lat") => places.reduce((sum, place) => sum + place[field], 0) / places.length;
  return { lng: mean("lng"), lat: mean("lat") };
}
