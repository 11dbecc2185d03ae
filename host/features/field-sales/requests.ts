/*
 * Connects the requests of the field-sales channel to the code that answers them.
 * `answerFieldSalesRequests` gives the door one table of handlers, which keep no state and hand
 * back the promise of the call they make. Lookups of customers and markers go straight to
 * `fieldSalesRecords.ask`, where they wait their turn behind imports and other writes. The rest go
 * through methods of the host.
 */
import { fieldSalesMembers } from "../../../bridge/channels/field-sales.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import { ifSavable } from "../../core/storage/when-saved.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export function answerFieldSalesRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  door.answer(fieldSalesMembers, {
    fsGetData: () => host.getFieldSalesData(),
    fsGetOverview: () => host.getFieldSalesOverview(),
    fsListCustomers: (request) => host.fieldSalesRecords.ask("customers", request),
    fsListAddable: (request) => host.fieldSalesRecords.ask("addable", request),
    fsListUnlocated: (request) => host.fieldSalesRecords.ask("unlocated", request),
    fsGetCustomerMarkers: (request) => host.fieldSalesRecords.ask("markers", request),
    fsGetCandidateMarkers: (request) => host.fieldSalesRecords.ask("candidates", request),
    // `ask` takes one input object for each query, so the bare city is wrapped.
    fsGetMiddleOfCity: (city) => host.fieldSalesRecords.ask("middleOfCity", { city }),
    fsGetConfig: () => host.getFieldSalesConfig(),
    fsSaveConfig: ifSavable(host, host.saveFieldSalesConfig),
    fsImportAccountsCsv: (csv, mode) => host.importFieldSalesAccountsCsv(csv, mode),
    fsUpsertSite: (site) => host.upsertFieldSalesSite(site),
    fsClearData: () => host.clearFieldSalesData(),

    // A request without a date arrives as `undefined`; the default turns it into the `null` that
    // stands for a plan without a day.
    fsCreatePlan: (name, siteIds, visitDate = null) => host.createVisitPlanFromSites(name, siteIds, visitDate),
    fsRenamePlan: (planId, name) => host.renameVisitPlan(planId, name),
    fsDeletePlan: (planId) => host.deleteVisitPlan(planId),
    fsAddSitesToPlan: (planId, siteIds) => host.addSitesToPlan(planId, siteIds),
    fsUpsertVisitStop: (stop) => host.upsertFieldSalesVisitStop(stop),
    fsRemoveStop: (stopId) => host.removeVisitStop(stopId),
    // Takes site ids and also gives the stops their days. With no start day or limit passed, the
    // plan's own date or else today counts, with eight stops a day.
    fsReorderPlanStops: (planId, orderedSiteIds) => host.reorderVisitPlanStops(planId, orderedSiteIds),
    // Takes stop ids, unlike the request above.
    fsReorderPlanStopsExplicit: (planId, orderedStopIds) => host.reorderVisitPlanStopsExplicit(planId, orderedStopIds),
    fsAddPlanToMemory: (planId) => host.addVisitPlanToMemory(planId),

    fsPreviewFeishuPlans: (request) => host.previewFieldSalesFeishuPlans(request),
    fsApplyFeishuPlans: (request) => host.applyFieldSalesFeishuPlans(request),

    amapGetJsConfig: () => host.amapGetJsConfig(),
    amapGeocode: (request) => host.amapGeocode(request),
    amapDistrict: (request) => host.amapDistrict(request),
    amapDrivingRoute: (request) => host.amapDrivingRoute(request),
    amapTransitRoute: (request) => host.amapTransitRoute(request),
  });
}
