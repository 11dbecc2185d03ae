/*
 * Ties the field sales calls to their channels: customers and their markers, settings, visit
 * plans, the import of plans from Feishu, and map lookups. All of them are requests and none is a
 * push, so a view learns of a change from an answer or by asking again. Several edits therefore
 * return what a view needs next: deleting a plan gives a new overview, and adding, removing or
 * reordering stops gives a list of stops. The map calls have names of their own but share the
 * prefix `field-sales:`.
 */
import type {
  AddablePage,
  AddableRequest,
  CandidateMarkers,
  CandidatesRequest,
  CustomerMarkers,
  CustomerMarkersRequest,
  CustomerPage,
  CustomerPageRequest,
  FieldSalesOverview,
  UnlocatedPage,
  UnlocatedRequest,
} from "../../shared/field-sales/customer-pages.ts";
import type {
  FeishuPlanApplyRequest,
  FeishuPlanApplyResult,
  FeishuPlanPreviewRequest,
  FieldSalesFeishuPreview,
} from "../../shared/field-sales/feishu-import.ts";
import type {
  AmapDistrictAnswer,
  AmapDistrictRequest,
  AmapDrivingRequest,
  AmapGeocodeAnswer,
  AmapGeocodeRequest,
  AmapJsConfigAnswer,
  AmapRouteAnswer,
  AmapTransitRequest,
  LngLat,
} from "../../shared/field-sales/map-service.ts";
import type {
  AccountsImport,
  EffectiveFieldSalesConfig,
  FieldSalesConfig,
  FieldSalesConfigSave,
  FieldSalesData,
  FieldSalesSite,
  ImportMode,
  VisitPlan,
  VisitStop,
} from "../../shared/field-sales/records.ts";
import { request } from "../members.ts";

/**
 * The two ways to reorder a plan take different ids, and since both are string arrays the compiler
 * won't notice a mix-up. With stop s1 at site A and stop s2 at site B, visiting B first means
 * `["B", "A"]` for `fsReorderPlanStops` but `["s2", "s1"]` for `fsReorderPlanStopsExplicit`.
 * Removing goes by the stop's id alone, without the plan. The upserts take a whole record and
 * return one of the same type, so go on with the returned one. `visitDate` may be left out or
 * null, and `mode` may be left out of an import.
 */
export const fieldSalesMembers = {
  /** Everything, which may take long. The panel asks for what it shows. */
  fsGetData: request<[], FieldSalesData>("field-sales:get-data"),
  fsGetOverview: request<[], FieldSalesOverview>("field-sales:get-overview"),
  fsListCustomers: request<[CustomerPageRequest], CustomerPage>("field-sales:list-customers"),
  fsListAddable: request<[AddableRequest], AddablePage>("field-sales:list-addable"),
  fsListUnlocated: request<[UnlocatedRequest], UnlocatedPage>("field-sales:list-unlocated"),
  fsGetCustomerMarkers: request<[CustomerMarkersRequest], CustomerMarkers>("field-sales:get-customer-markers"),
  fsGetCandidateMarkers: request<[CandidatesRequest], CandidateMarkers>("field-sales:get-candidate-markers"),
  /** The middle of the customers in a city; for "" in the city with most of them. */
  fsGetMiddleOfCity: request<[city: string], LngLat | null>("field-sales:get-middle-of-city"),
  fsGetConfig: request<[], EffectiveFieldSalesConfig>("field-sales:get-config"),
  /** Returns the stored settings, whose keys are the user's own. */
  fsSaveConfig: request<[FieldSalesConfigSave], FieldSalesConfig>("field-sales:save-config"),
  /** Takes a file's bytes as they are, so that the host can tell their encoding. */
  fsImportAccountsCsv: request<[csv: string | Uint8Array, mode?: ImportMode], AccountsImport>(
    "field-sales:import-accounts-csv",
  ),
  fsUpsertSite: request<[FieldSalesSite], FieldSalesSite>("field-sales:upsert-site"),
  fsClearData: request<[], void>("field-sales:clear-data"),

  fsCreatePlan: request<[name: string, siteIds: string[], visitDate?: string | null], VisitPlan>(
    "field-sales:create-plan",
  ),
  fsRenamePlan: request<[planId: string, name: string], VisitPlan>("field-sales:rename-plan"),
  fsDeletePlan: request<[planId: string], FieldSalesOverview>("field-sales:delete-plan"),
  fsAddSitesToPlan: request<[planId: string, siteIds: string[]], VisitStop[]>("field-sales:add-sites-to-plan"),
  fsUpsertVisitStop: request<[VisitStop], VisitStop>("field-sales:upsert-visit-stop"),
  fsRemoveStop: request<[stopId: string], VisitStop[]>("field-sales:remove-stop"),
  fsReorderPlanStops: request<[planId: string, orderedSiteIds: string[]], VisitStop[]>(
    "field-sales:reorder-plan-stops",
  ),
  fsReorderPlanStopsExplicit: request<[planId: string, orderedStopIds: string[]], VisitStop[]>(
    "field-sales:reorder-plan-stops-explicit",
  ),
  fsAddPlanToMemory: request<[planId: string], { articleId: string }>("field-sales:add-plan-to-memory"),

  fsPreviewFeishuPlans: request<[FeishuPlanPreviewRequest], FieldSalesFeishuPreview>(
    "field-sales:preview-feishu-plans",
  ),
  fsApplyFeishuPlans: request<[FeishuPlanApplyRequest], FeishuPlanApplyResult>("field-sales:apply-feishu-plans"),

  amapGetJsConfig: request<[], AmapJsConfigAnswer>("field-sales:amap-get-js-config"),
  amapGeocode: request<[AmapGeocodeRequest], AmapGeocodeAnswer>("field-sales:amap-geocode"),
  amapDistrict: request<[AmapDistrictRequest], AmapDistrictAnswer>("field-sales:amap-district"),
  amapDrivingRoute: request<[AmapDrivingRequest], AmapRouteAnswer>("field-sales:amap-driving-route"),
  amapTransitRoute: request<[AmapTransitRequest], AmapRouteAnswer>("field-sales:amap-transit-route"),
};
