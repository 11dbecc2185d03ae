/*
 * Turns customers and groups of customers into markers for the map's frame, and lists the colours
 * for the legend. A marker's dot and card are strings of HTML, so texts pass through
 * `customerCard`, which escapes them. The legend takes its colours from `tierColor` and
 * `stageColor`.
 */
import {
  type ColorBy,
  type MapMarkerModel,
  type MarkerGroup,
  stageColor,
  tierColor,
} from "../../../../shared/field-sales/map-markers.ts";
import { t } from "../texts.ts";
import type { MapMarker } from "./frame-messages.ts";

const tiers = ["A", "B", "C"] as const;
const isTier = (tier: string) => (tiers as readonly string[]).includes(tier);

/**
 * Tier "A" gets the translated label; a value outside the three, such as "VIP", is shown as it was
 * entered.
 */
export const tierText = (tier: string): string => (isTier(tier) ? t("tierLabel", { tier }) : tier);

const entities: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

/**
 * One pass over the text, so the "&" of a new entity isn't escaped again: "a<b&c" becomes
 * "a&lt;b&amp;c".
 */
export const escapeHtml = (text: string): string => text.replace(/[&<>"]/g, (letter) => entities[letter]!);

/** The card of a customer on either map. Every value is escaped here; `action` is markup. */
export function customerCard(title: string, rows: readonly (readonly [label: string, value: string])[], action = "") {
  const lines = rows.map(([label, value]) => `<span>${escapeHtml(label)}</span><div>${escapeHtml(value)}</div>`);
  return `<div class="customer-card"><strong>${escapeHtml(title)}</strong>${lines.join("")}${action}</div>`;
}

/**
 * An empty stage or address shows a dash, so the row doesn't look broken.
 */
export const buildMarkerCardHtml = ({ title, tier, stage, address }: MapMarkerModel): string =>
  customerCard(title, [
    [t("tier"), tierText(tier)],
    [t("stage"), stage || "—"],
    [t("address"), address || "—"],
  ]);

export const customerMarker = (model: MapMarkerModel): MapMarker => ({
  ...{ lng: model.lng, lat: model.lat, title: model.title },
  content: `<div class="customer-dot" style="background: ${model.color}"></div>`,
  card: buildMarkerCardHtml(model),
  opensOn: "hover",
});

/**
 * The count is both the marker's content and part of its title. The card's one row has an empty
 * label, since the hint needs none.
 */
export const groupMarker = ({ lng, lat, count }: MarkerGroup): MapMarker => {
  const title = t("customersHere", { count });
  return {
    ...{ lng, lat, title },
    content: `<div class="customer-group">${count}</div>`,
    card: customerCard(title, [["", t("groupHint")]]),
    opensOn: "hover",
    leadsNearer: true,
  };
};

/** What the colours on the map mean: the tiers, or the commonest stages, since a list may hold a remark in each row. */
export function legendOf(commonStages: readonly string[], colorBy: ColorBy): { label: string; color: string }[] {
  return colorBy === "tier"
    ? tiers.map((tier) => ({ label: tierText(tier), color: tierColor(tier) }))
    : commonStages.map((stage) => ({ label: stage, color: stageColor(stage) }));
}
