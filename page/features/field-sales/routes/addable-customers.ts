/*
 * Builds the card that a customer's marker shows on the plan's map, with the site id on its
 * button, escaped for the attribute.
 */
import type { CandidateSite } from "../../../../shared/field-sales/addable-sites.ts";
import { customerCard, escapeHtml, tierText } from "../map/markers.ts";
import { t } from "../texts.ts";

export function buildAddableMarkerCardHtml({ siteId, companyName, tier }: CandidateSite): string {
  const button = `<button type="button" data-fs-plan-add-site="${escapeHtml(siteId)}">${escapeHtml(t("addToRoute"))}</button>`;
  return customerCard(companyName, [[t("tier"), tierText(tier)]], button);
}
