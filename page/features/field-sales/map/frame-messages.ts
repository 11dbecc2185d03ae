// What the page and the frame with the map's script say to each other.
import type { MapView } from "../../../../shared/field-sales/map-markers.ts";
import type { LngLat } from "../../../../shared/field-sales/map-service.ts";

export type MapName = "customers" | "plan";

export interface MapMarker extends LngLat {
  title: string;
  /** Markup, so whatever stands in it must be escaped. */
  content: string;
  /** Markup of the card that opens at the marker. */
  card?: string;
  opensOn?: "hover" | "click";
  /** A click brings the map nearer to it. */
  leadsNearer?: boolean;
}

/** What a search of the map's script called back with. The result is foreign: check it. */
export interface SdkAnswer {
  status: string;
  result: unknown;
}

/** All that the page may ask of the frame. */
export interface MapCalls {
  createMap(map: MapName, view: { zoom: number; center: LngLat; mapStyle: string }): void;
  destroyMap(map: MapName): void;
  /** Both maps lie in the one frame. */
  showMap(map: MapName): void;
  moveTo(map: MapName, zoom: number, center: LngLat): void;
  setStyle(map: MapName, mapStyle: string, theme: string): void;
  /** Replaces the markers. */
  drawMarkers(map: MapName, markers: MapMarker[]): void;
  clearRoute(map: MapName): void;
  drawRoute(map: MapName, points: LngLat[]): SdkAnswer;
  geocode(address: string): SdkAnswer;
  searchDistrict(adcode: string): SdkAnswer;
  measureDriving(points: LngLat[]): SdkAnswer;
  measureTransit(city: string, from: LngLat, to: LngLat): SdkAnswer;
}

export type MapCall = {
  [Name in keyof MapCalls]: { id: number; name: Name; args: Parameters<MapCalls[Name]> };
}[keyof MapCalls];

export type FrameMessage =
  | { kind: "loaded" }
  | { kind: "failed"; cause: "script" | "object" }
  | { kind: "answer"; id: number; value?: unknown; error?: string }
  /** The user pressed the button on a customer's card. */
  | { kind: "add"; siteId: string }
  /** A map has come to rest in another place, whoever moved it. */
  | { kind: "moved"; map: MapName; view: MapView };
