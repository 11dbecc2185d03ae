import type { CustomerTier, FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { isLocated } from "../customers/roster-rows.ts";
import { t } from "../texts.ts";
import type { MapMarker } from "./frame-messages.ts";

export type ColorBy = "tier" | "stage";

export interface MapMarkerModel {
  siteId: string;
  accountId: string;
  lng: number;
  lat: number;
  /** The company's name. */
  title: string;
  color: string;
  tier: CustomerTier;
  stage: string;
  address: string;
}

const tierColors: Record<CustomerTier, string> = {
  A: "var(--series-5)",
  B: "var(--series-2)",
  C: "var(--series-1)",
};
const stageColors: Record<string, string> = {
  意向: "var(--series-1)",
  商机: "var(--series-2)",
  谈判: "var(--series-3)",
  赢单: "var(--series-4)",
};

export const tierColor = (tier: CustomerTier): string => tierColors[tier];

/** A stage of the user's own keeps its colour, which only depends on its name. */
export function stageColor(stage: string): string {
  if (!stage) return "var(--series-6)";
  const sum = [...stage].reduce((total, letter) => total + letter.codePointAt(0)!, 0);
  return stageColors[stage] ?? `var(--series-${(sum % 6) + 1})`;
}

export const tierText = (tier: string): string => (tier in tierColors ? t("tierLabel", { tier }) : tier);

export function buildMapMarkers(data: FieldSalesData, colorBy: ColorBy = "tier"): MapMarkerModel[] {
  const accounts = new Map(data.accounts.map((account) => [account.id, account]));
  return data.sites.flatMap((site) => {
    const account = accounts.get(site.accountId);
    if (!account || !isLocated(site)) return [];
    const { id, companyName, tier, stage } = account;
    return {
      ...{ siteId: site.id, accountId: id, lng: site.lng, lat: site.lat, title: companyName, tier, stage },
      color: colorBy === "tier" ? tierColor(tier) : stageColor(stage),
      address: site.address,
    };
  });
}

const entities: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

export const escapeHtml = (text: string): string => text.replace(/[&<>"]/g, (letter) => entities[letter]!);

/** The card of a customer on either map. Every value is escaped here; `action` is markup. */
export function customerCard(title: string, rows: readonly (readonly [label: string, value: string])[], action = "") {
  const lines = rows.map(([label, value]) => `<span>${escapeHtml(label)}</span><div>${escapeHtml(value)}</div>`);
  return `<div class="customer-card"><strong>${escapeHtml(title)}</strong>${lines.join("")}${action}</div>`;
}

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

const MOST_STAGES_IN_LEGEND = 6;

/** What the colours on the map mean: the tiers, or the commonest stages, since a list may hold a remark in each row. */
export function legendOf(data: FieldSalesData | undefined, colorBy: ColorBy): { label: string; color: string }[] {
  if (colorBy === "tier") {
    return (["A", "B", "C"] as const).map((tier) => ({ label: tierText(tier), color: tierColor(tier) }));
  }
  const stages = Map.groupBy(data?.accounts.filter(({ stage }) => stage) ?? [], ({ stage }) => stage);
  return [...stages]
    .sort(([, one], [, other]) => other.length - one.length)
    .slice(0, MOST_STAGES_IN_LEGEND)
    .map(([stage]) => ({ label: stage, color: stageColor(stage) }));
}
