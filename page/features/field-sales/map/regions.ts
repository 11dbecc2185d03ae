// The levels of administrative regions, and how regions and points are read from the map service.
import type { LngLat } from "../../../../shared/field-sales/map-service.ts";

export type RegionLevel = "country" | "province" | "city" | "district";

export interface RegionEntry {
  level: RegionLevel;
  /** The six-digit administrative code. */
  code: string;
  name: string;
}

export interface SubRegion extends LngLat {
  name: string;
  adcode: string;
}

/** A region's centre and its direct children. */
export interface RegionAnswer {
  center: LngLat | undefined;
  subs: SubRegion[];
}

export const NEXT_LEVEL: Partial<Record<RegionLevel, RegionLevel>> = {
  country: "province",
  province: "city",
  city: "district",
};

export const LEVEL_ZOOM: Record<RegionLevel, number> = { country: 4, province: 7, city: 10, district: 12 };

export const MUNICIPALITIES = ["北京市", "上海市", "天津市", "重庆市"];

/**
 * Reads a point in any of the forms that the map's script uses. It also runs in the map's frame, into which it is copied
 * as text, so it may use nothing from outside itself.
 */
export function readCenter(point: unknown): LngLat | undefined {
  if (typeof point !== "object" || point === null) return;
  const { lng, lat, getLng, getLat } = point as Record<string, unknown>;
  if (typeof getLng === "function" && typeof getLat === "function") {
    return { lng: getLng.call(point), lat: getLat.call(point) };
  }
  if (typeof lng === "number" && typeof lat === "number") return { lng, lat };
  if (Array.isArray(point) && typeof point[0] === "number") return { lng: point[0], lat: point[1] };
}

interface ForeignRegion {
  name?: unknown;
  adcode?: unknown;
  center?: unknown;
  districtList?: unknown;
}

const listOf = (value: unknown) => (Array.isArray(value) ? (value as (ForeignRegion | null)[]) : []);

export function readSubRegions(regions: unknown): SubRegion[] {
  return listOf(regions).flatMap((region) => {
    const center = readCenter(region?.center);
    return center ? [{ name: String(region!.name), adcode: String(region!.adcode), ...center }] : [];
  });
}

export function parseDistrictSdkResult(answer: unknown): RegionAnswer {
  const region = listOf((answer as ForeignRegion | null)?.districtList)[0];
  return { center: readCenter(region?.center), subs: readSubRegions(region?.districtList) };
}

/** The municipalities first, then the provinces that have customers, then the others. */
export function orderProvinceOptions(
  regions: readonly SubRegion[],
  provincesWithCustomers: ReadonlySet<string>,
): SubRegion[] {
  // The services name a province with or without what it is: "内蒙古" and "内蒙古自治区".
  const known = [...provincesWithCustomers].filter(Boolean);
  const hasCustomer = ({ name }: SubRegion) => known.some((other) => name.startsWith(other) || other.startsWith(name));
  const municipalities = MUNICIPALITIES.flatMap((name) => regions.find((region) => region.name === name) ?? []);
  const taken = new Set(municipalities.map(({ adcode }) => adcode));
  const others = regions.filter(({ adcode }) => !taken.has(adcode));
  return [...municipalities, ...others.filter(hasCustomer), ...others.filter((region) => !hasCustomer(region))];
}
