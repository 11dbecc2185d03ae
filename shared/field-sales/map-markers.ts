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

/** The map's script holds the window for seconds with more. */
const MOST_MARKERS = 1_000;

/** Of too many places the lonely ones stay, and the others are gathered in cells just wide enough. */
export function gatherPlaces<Place extends LngLat>(
  places: readonly Place[],
  most = MOST_MARKERS,
): { places: Place[]; groups: MarkerGroup[] } {
  if (places.length <= most) return { places: [...places], groups: [] };
  let cells = new Map<string, Place[]>();
  for (let degrees = 0.01; cells.size === 0 || cells.size > most; degrees *= 2) {
    cells = Map.groupBy(places, ({ lng, lat }) => `${Math.floor(lng / degrees)} ${Math.floor(lat / degrees)}`);
  }
  const gathered = [...cells.values()];
  return {
    places: gathered.flatMap((cell) => (cell.length === 1 ? cell : [])),
    groups: gathered.filter(({ length }) => length > 1).map((cell) => ({ ...middleOf(cell), count: cell.length })),
  };
}

export function middleOf(places: readonly LngLat[]): LngLat {
  const mean = (field: "lng" | "lat") => places.reduce((sum, place) => sum + place[field], 0) / places.length;
  return { lng: mean("lng"), lat: mean("lat") };
}
