/*
 * Turns visit plans into groups of agenda cards, limited to plans dated in the week of the anchor
 * date. The records and the field-visit items are first indexed in maps; then each plan walks its
 * stops and cardsOfStop gives the cards of each. Items that match a stop by plan and site are
 * shown with the stop's facts laid over them, and a stop without a match gets a card built from
 * itself. A plan without a date or without cards yields no group.
 */
import { AGENDA_TIMEZONE, type AgendaStatus } from "../../../../shared/agenda/item.ts";
import type { AgendaCard, AgendaRouteGroup } from "../../../../shared/agenda/snapshot.ts";
import { instantOfLocalTime, isoInZone, weekBounds } from "../../../../shared/zoned-time.ts";
import { compareIds, instantOf, type ListedItem, sortedBy, toAgendaCard } from "./cards.ts";
import type { FieldSalesRecords, FieldStop } from "./field-sales-records.ts";

type VisitPlan = FieldSalesRecords["visitPlans"][number];
type StopFacts = Pick<AgendaCard, "title" | "agendaStatus" | "scheduledStart" | "scheduledEnd" | "fieldContext">;

/**
 * Any other status reads as open.
 */
const statusOfStop: Record<string, AgendaStatus> = { done: "completed", no_show: "cancelled" };

const byId = (one: { id: string }, other: { id: string }) => compareIds(one.id, other.id);
/**
 * JSON keeps the parts apart, so "a:b" with "c" can't meet "a" with "b:c". A missing part is
 * written as null, and an item without a context lands under [null,null], which two string ids
 * don't produce.
 */
const placeKey = (planId?: string | null, siteId?: string | null) => JSON.stringify([planId, siteId]);

export function buildRouteGroups(
  records: FieldSalesRecords,
  items: readonly ListedItem[],
  anchorDate: string,
): AgendaRouteGroup[] {
  const accounts = new Map(records.accounts.map((account) => [account.id, account]));
  // A site without a known account maps to undefined, and its stops then give no cards.
  const accountOfSite = new Map(records.sites.map((site) => [site.id, accounts.get(site.accountId)]));
  // Cancelled stops go before the grouping, so they can't lend the plan a date either.
  const stopsOfPlan = Map.groupBy(
    records.visitStops.filter(({ status }) => status !== "cancelled"),
    (stop) => stop.visitPlanId,
  );
  // An item left out here doesn't hide its stop, which then gets a card of its own.
  const visits = items.filter(
    (item) =>
      item.agendaType === "field_visit" && item.canonicalStatus === "active" && item.agendaStatus !== "completed",
  );
  const visitsAt = Map.groupBy(visits, ({ fieldContext }) =>
    placeKey(fieldContext?.routeGroupId, fieldContext?.siteId),
  );
  const week = weekBounds(anchorDate);

  function cardsOfStop(plan: VisitPlan, visitDate: string, stop: FieldStop): AgendaCard[] {
    const account = accountOfSite.get(stop.siteId);
    if (!account) return [];
    const day = stop.plannedDay ?? visitDate;
    const facts: StopFacts = {
      title: account.companyName,
      agendaStatus: statusOfStop[stop.status] ?? "open",
      scheduledStart: stopTimestamp(day, stop.startTime),
      scheduledEnd: stopTimestamp(day, stop.endTime),
      fieldContext: { accountId: account.id, siteId: stop.siteId, routeGroupId: plan.id },
    };
    const own = visitsAt.get(placeKey(plan.id, stop.siteId));
    if (!own) return [fieldStopCard(plan, stop, facts)];
    // The facts are spread last, so title, status and times of the stop win over those of the
    // item.
    return sortedBy(own, (item) => instantOf(item.scheduledStart), byId).map((item) => ({
      ...toAgendaCard(item),
      ...facts,
    }));
  }

  return records.visitPlans.toSorted(byId).flatMap((plan): AgendaRouteGroup[] => {
    const stops = sortedBy(stopsOfPlan.get(plan.id) ?? [], (stop) => stop.orderIndex, byId);
    // With planned days null, 2026-03-10 and 2026-03-09 in stop order, the plan takes 2026-03-10,
    // the first and not the earliest.
    const visitDate = plan.visitDate ?? stops.find((stop) => stop.plannedDay)?.plannedDay;
    // Compared as text, which is calendar order for YYYY-MM-DD; both ends of the week count as
    // inside.
    if (!visitDate || visitDate < week.first || visitDate > week.last) return [];
    const cards = stops.flatMap((stop) => cardsOfStop(plan, visitDate, stop));
    if (cards.length === 0) return [];
    return [
      {
        routeGroupId: plan.id,
        label: plan.name,
        visitDate,
        travelMode: "driving",
        totalDistanceMeters: null,
        totalDurationMinutes: null,
        items: cards,
      },
    ];
  });
}

function stopTimestamp(day: string, time: string | null): string | null {
  const instant = time ? instantOfLocalTime(day, time, AGENDA_TIMEZONE) : null;
  return instant === null ? null : isoInZone(instant, AGENDA_TIMEZONE);
}

/** For a stop that no item represents. */
function fieldStopCard(plan: VisitPlan, stop: FieldStop, facts: StopFacts): AgendaCard {
  const { id, orderIndex, plannedDay, startTime, endTime, status } = stop;
  // The revision joins the stop's own fields, so a moved start time changes it while the id stays
  // the same.
  return {
    id: `field-route:${plan.id}:${id}`,
    ...facts,
    agendaType: "field_visit",
    canonicalStatus: "active",
    dueAt: null,
    timezone: AGENDA_TIMEZONE,
    source: "local",
    syncState: "local_only",
    revision: ["field-route", id, orderIndex, plannedDay, startTime, endTime, status].join(":"),
    tags: [],
    memoryArticleId: null,
    activeConflictId: null,
    updatedAt: plan.createdAt,
  };
}
