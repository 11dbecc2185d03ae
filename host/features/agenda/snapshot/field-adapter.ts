/*
 * Connects agenda items to customers, sites and visit plans. Apart from `isEnabled`, the adapter's
 * methods go through one inner `read`, which refuses while the feature is off, and then check or
 * reshape the records that the port returns. Nothing is cached, so each call reads anew.
 */
import type { AgendaFieldContext } from "../../../../shared/agenda/item.ts";
import type { AgendaRouteGroup } from "../../../../shared/agenda/snapshot.ts";
import { invalidInput, policyDenied } from "../refusals.ts";
import type { ListedItem } from "./cards.ts";
import type { FieldSalesRecords } from "./field-sales-records.ts";
import { buildRouteGroups } from "./route-groups.ts";

export interface AgendaFieldPort {
  isEnabled(): boolean;
  /** The plans with the customers whom they visit, and the customer and site that are named. */
  read(named: { accountId?: string; siteId?: string | null }): Promise<FieldSalesRecords>;
}

export interface AgendaFieldAdapter {
  isEnabled(): boolean;
  /** Throws when the customer, site or plan is missing, or they don't belong together. */
  validateContext(context: AgendaFieldContext): Promise<AgendaFieldContext>;
  /** The visit plans of the date's week. */
  buildRouteGroups(items: readonly ListedItem[], anchorDate: string): Promise<AgendaRouteGroup[]>;
  listLegacyVisitPlans(): Promise<FieldSalesRecords["visitPlans"]>;
}

export function createAgendaFieldAdapter(port: AgendaFieldPort): AgendaFieldAdapter {
  async function read(named: Parameters<AgendaFieldPort["read"]>[0] = {}): Promise<FieldSalesRecords> {
    // Asked at each call, so switching the feature off takes effect without a new adapter.
    if (!port.isEnabled()) throw policyDenied("agenda-field-adapter", "agenda.fieldFeatureDisabled");
    return port.read(named);
  }

  // `port.isEnabled` is passed on without its port, so an implementation must not rely on `this`.
  return {
    isEnabled: port.isEnabled,
    async validateContext({ accountId, siteId, routeGroupId }) {
      // The ids are named so that the records include this customer and site even if no plan
      // visits them. Existing isn't enough: the site must belong to the customer, and if a plan is
      // given too, one of its stops must be at that site.
      const { accounts, sites, visitPlans, visitStops } = await read({ accountId, siteId });
      const isValid =
        accounts.some(({ id }) => id === accountId) &&
        (!siteId || sites.some((site) => site.id === siteId && site.accountId === accountId)) &&
        (!routeGroupId || visitPlans.some(({ id }) => id === routeGroupId)) &&
        (!siteId ||
          !routeGroupId ||
          visitStops.some((stop) => stop.visitPlanId === routeGroupId && stop.siteId === siteId));
      if (!isValid) throw invalidInput("agenda.fieldReferenceMissing", "agenda-field-adapter");
      // A site or plan that was left out becomes null, so callers meet one form of absence.
      return { accountId, siteId: siteId || null, routeGroupId: routeGroupId || null };
    },
    buildRouteGroups: async (items, anchorDate) => buildRouteGroups(await read(), items, anchorDate),
    // Shallow copies, so a caller can set a plan's fields without changing the port's record.
    listLegacyVisitPlans: async () => (await read()).visitPlans.map((plan) => ({ ...plan })),
  };
}
