// How the customers reach the page: there may be hundreds of thousands, so it gets what it shows.
import type { AddableSite, CandidateSite, PoolFilter } from "./addable-sites.ts";
import type { ColorBy, MapMarkerModel, MapView, MarkerGroup } from "./map-markers.ts";
import type { FieldSalesData, FieldSalesSite } from "./records.ts";
import type { RosterFilters, RosterRow } from "./roster-rows.ts";

/** All plans with their stops, but only the customers whom they visit. */
export interface FieldSalesOverview extends FieldSalesData {
  totals: CustomerTotals;
}

/** What the whole list of customers amounts to. The values that occur in it are sorted by their characters. */
export interface CustomerTotals {
  accounts: number;
  /** The customers whose primary site has a place on the map. */
  located: number;
  sites: { located: number; pending: number };
  /** Of the customers' primary sites. */
  cities: string[];
  /** Of all sites. */
  siteCities: string[];
  provinces: string[];
  /** Of a list with a remark in each row only the commonest. */
  stages: string[];
  /** The few commonest, from the commonest on. */
  commonStages: string[];
}

export interface CustomerPageRequest {
  filters: RosterFilters;
  start: number;
  count: number;
}

export interface CustomerPage {
  rows: RosterRow[];
  /** How many customers pass the filters. */
  shown: number;
}

export interface AddableRequest {
  planId: string;
  filter: PoolFilter;
  count: number;
}

export interface CandidatesRequest {
  planId: string;
  filter: PoolFilter;
  view: MapView;
}

/** The first ones by name. */
export interface AddablePage {
  sites: AddableSite[];
  total: number;
}

export interface CandidateMarkers {
  places: CandidateSite[];
  groups: MarkerGroup[];
}

export interface CustomerMarkers {
  places: MapMarkerModel[];
  groups: MarkerGroup[];
}

export interface CustomerMarkersRequest {
  colorBy: ColorBy;
  view: MapView;
}

export interface UnlocatedRequest {
  /** The id of the last site of the page before; absent for the first page. */
  after?: string;
  count: number;
}

/** Sites that have an address and no place on the map. */
export interface UnlocatedPage {
  sites: FieldSalesSite[];
  /** How many there are from the first of these on. */
  left: number;
}
