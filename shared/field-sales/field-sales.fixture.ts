/*
 * Builds complete field sales records out of a few arguments. The caller's changes are spread
 * last, so they win over the defaults.
 */
import type { FieldSalesAccount, FieldSalesData, FieldSalesSite, VisitStop } from "./records.ts";

export const account = (id: string, changes: Partial<FieldSalesAccount> = {}): FieldSalesAccount => ({
  ...{ id, companyName: id, industry: "物流", tier: "A", stage: "意向", ownerUserId: "" },
  createdAt: "2026-03-02T01:00:00.000Z",
  ...changes,
});

/**
 * The default site has no coordinates and isn't primary, so isLocated refuses it until a caller
 * sets both lat and lng.
 */
export const site = (id: string, accountId: string, changes: Partial<FieldSalesSite> = {}): FieldSalesSite => ({
  ...{ id, accountId, address: `${id}路1号`, lat: null, lng: null, countryCode: "CN" },
  ...{ admin1: "", admin2: "", district: "", isPrimary: false },
  ...changes,
});

/**
 * The site id follows from the stop's: stop("a", 0) visits "site-a" within "plan".
 */
export const stop = (id: string, orderIndex: number, changes: Partial<VisitStop> = {}): VisitStop => ({
  ...{ id, visitPlanId: "plan", siteId: `site-${id}`, orderIndex, plannedDay: null, startTime: null, endTime: null },
  ...{ timeWindowLocked: false, status: "planned" },
  ...changes,
});

export const dataOf = (changes: Partial<FieldSalesData>): FieldSalesData => ({
  ...{ accounts: [], sites: [], contacts: [], opportunities: [], visitPlans: [], visitStops: [] },
  ...changes,
});
