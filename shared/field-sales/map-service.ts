// What the host answers for the map service. A failed lookup is an answer too: the page then asks the map itself.

export interface LngLat {
  lng: number;
  lat: number;
}

/** False for a service's figures that name no place on earth. */
export const isOnEarth = ({ lng, lat }: LngLat): boolean => Math.abs(lng) <= 180 && Math.abs(lat) <= 90;

export type MapAnswer<Success, Empty> = ({ ok: true } & Success) | ({ ok: false; error: string } & Empty);

interface MapKeys {
  jsApiKey: string;
  securityJsCode: string;
}

export type AmapJsConfigAnswer = MapAnswer<MapKeys, MapKeys>;

export interface AmapGeocodeRequest {
  address: string;
  city?: string;
}

export interface AmapGeocodeResult extends LngLat {
  formattedAddress: string;
  province?: string;
  city?: string;
  district?: string;
}

/** A null result says that the address was not found. */
export type AmapGeocodeAnswer = MapAnswer<{ result: AmapGeocodeResult | null }, { result: null }>;

export interface AmapDrivingRequest {
  origin: LngLat;
  destination: LngLat;
  waypoints: LngLat[];
}

export interface AmapTransitRequest {
  origin: LngLat;
  destination: LngLat;
  city: string;
}

export interface AmapRoute {
  distanceMeters: number;
  durationSeconds: number;
  polyline: LngLat[];
}

export type AmapRouteAnswer = MapAnswer<AmapRoute, AmapRoute>;

export interface AmapDistrictRequest {
  /** The region's adcode. */
  keyword: string;
  subdistrict?: number;
  extensions?: string;
}

export interface AmapDistrict {
  name: string;
  adcode: string;
  center: LngLat | null;
}

interface DistrictAnswer {
  district: AmapDistrict | null;
  subdistricts: AmapDistrict[];
  boundaries: LngLat[][];
}

export type AmapDistrictAnswer = MapAnswer<DistrictAnswer, DistrictAnswer>;
