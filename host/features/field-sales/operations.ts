/*
 * Gathers the field sales operations that take the backend host. Some are passed on from other
 * modules; the rest work through host.fieldSalesRecords. Edits of plans and stops go through
 * change, which runs them on the store and then tells the agenda that its snapshot is out of date.
 * Clearing the data and importing accounts send the same event themselves, after their step has
 * finished.
 */
import type { FieldSalesOverview } from "../../../shared/field-sales/customer-pages.ts";
import {
  type AccountsImport,
  type FieldSalesData,
  FieldSalesSite,
  type ImportMode,
  type VisitPlan,
  VisitStop,
} from "../../../shared/field-sales/records.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import * as plans from "./plans/edit-plan.ts";
import * as stops from "./plans/edit-stops.ts";
import { type RouteReorderOptions, reorderVisitPlanStops as reorderByRoute } from "./plans/reorder-by-route.ts";
import type { FieldSalesStore } from "./store/field-sales-store.ts";

export { applyFieldSalesFeishuPlans, recoverFieldSalesFeishuApply } from "./feishu/apply.ts";
export { previewFieldSalesFeishuPlans } from "./feishu/preview-operation.ts";
export * from "./map-service/map-operations.ts";
export { addVisitPlanToMemory } from "./plans/save-to-knowledge.ts";
export { getFieldSalesConfig, saveFieldSalesConfig } from "./settings/field-sales-settings.ts";

export function getFieldSalesData(host: Host): Promise<FieldSalesData> {
  return host.fieldSalesRecords.read();
}

export function getFieldSalesOverview(host: Host): Promise<FieldSalesOverview> {
  return host.fieldSalesRecords.ask("overview", undefined);
}

export async function clearFieldSalesData(host: Host): Promise<void> {
  await host.fieldSalesRecords.run("clear", undefined);
  // Reached after the clearing has succeeded; a failed one throws before this and leaves the
  // agenda alone.
  tellAgenda(host);
}

export async function importFieldSalesAccountsCsv(
  host: Host,
  csv: string | Uint8Array,
  mode: ImportMode = "append",
): Promise<AccountsImport> {
  // Without a mode the import appends to the customers that are there.
  const result = await host.fieldSalesRecords.run("import", { csv, mode });
  tellAgenda(host);
  return result;
}

export function upsertFieldSalesSite(host: Host, site: FieldSalesSite): Promise<FieldSalesSite> {
  // Serves as a check that throws on a malformed site. Its return value is not used, so the site
  // is saved as it was passed in.
  FieldSalesSite.parse(site);
  return host.fieldSalesRecords.saveSite(site);
}

export function createVisitPlanFromSites(
  host: Host,
  name: string,
  siteIds: string[],
  visitDate: string | null = null,
): Promise<VisitPlan> {
  return change(host, (store) => plans.createVisitPlan(store, name, siteIds, visitDate));
}

export function renameVisitPlan(host: Host, planId: string, name: string): Promise<VisitPlan> {
  return change(host, (store) => plans.renameVisitPlan(store, planId, name));
}

/** A plan that is gone already counts as deleted. */
export async function deleteVisitPlan(host: Host, planId: string): Promise<FieldSalesOverview> {
  await change(host, (store) => store.deleteVisitPlanCascade(planId));
  // Asked for after the deletion has finished, so the returned overview already reflects it.
  return getFieldSalesOverview(host);
}

export function addSitesToPlan(host: Host, planId: string, siteIds: string[]): Promise<VisitStop[]> {
  return change(host, (store) => plans.addSitesToPlan(store, planId, siteIds));
}

export function upsertFieldSalesVisitStop(host: Host, stop: VisitStop): Promise<VisitStop> {
  // Checked before change, so a malformed stop reaches neither the store nor the agenda.
  VisitStop.parse(stop);
  return change(host, (store) => store.upsertVisitStop(stop));
}

export function removeVisitStop(host: Host, stopId: string): Promise<VisitStop[]> {
  return change(host, (store) => stops.removeVisitStop(store, stopId));
}

export function reorderVisitPlanStops(
  host: Host,
  planId: string,
  orderedSiteIds: string[],
  options: RouteReorderOptions = {},
): Promise<VisitStop[]> {
  // Takes site ids and leaves the work to the route module, whereas the explicit variant below
  // takes stop ids and follows the given order.
  return change(host, (store) => reorderByRoute(store, planId, orderedSiteIds, options));
}

export function reorderVisitPlanStopsExplicit(
  host: Host,
  planId: string,
  orderedStopIds: string[],
): Promise<VisitStop[]> {
  return change(host, (store) => stops.reorderVisitPlanStopsExplicit(store, planId, orderedStopIds));
}

/** Changes what the agenda shows of the visits. */
async function change<Result>(host: Host, work: (store: FieldSalesStore) => Result | Promise<Result>): Promise<Result> {
  // Awaited before the event goes out, so that a listener who reads again finds the new state. If
  // work throws, no event is sent. One is sent even when work changed nothing, as when the stop to
  // remove doesn't exist.
  const result = await host.fieldSalesRecords.use(work);
  tellAgenda(host);
  return result;
}

/**
 * The event carries no data; listeners have to fetch the agenda again.
 */
const tellAgenda = (host: Host) => host.agendaEvents.emit({ type: "snapshot-invalidated" });
