/*
 * Shows the account's usage as three cards of figures and, separately, as a section with the
 * hourly chart. Both take the same snapshot and tell three cases apart: still being read, read but
 * not available, and available. Only an available snapshot has its figures formatted; the other
 * cases get a dash or a text in their place.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { VelmoraUsageSnapshot } from "../../../../shared/account/usage.ts";
import { shortTime } from "../../surface/short-time.ts";
import { formatAmount, formatCount, unknownValue } from "../formats.ts";
import { t } from "../texts.ts";
import { usageChart } from "./usage-chart.ts";

// Throughout, a usage of null is one that is being read.

const metrics = {
  "available-balance": (usage) => formatAmount(usage.displayRemainingAmount, usage.currency),
  "history-amount": (usage) => formatCount(usage.totalUsedTokens),
  "request-count": (usage) => formatCount(usage.requestCount),
  "success-count": (usage) => formatCount(usage.successfulRequestCount),
  "consumed-amount": (usage) => formatAmount(usage.consumedAmount, usage.currency),
  "consumed-tokens": (usage) => formatCount(usage.consumedTokens),
} satisfies Record<string, (usage: VelmoraUsageSnapshot) => string>;

/**
 * `as const` keeps the names literal, so the compiler can check each one against the keys of
 * `metrics`, and a misspelt name does not compile.
 */
const cards = [
  { name: "account", shown: ["available-balance", "history-amount"] },
  { name: "calls", shown: ["request-count", "success-count"] },
  { name: "resources", shown: ["consumed-amount", "consumed-tokens"] },
] as const;

/**
 * Each name is also part of an element id and of a text key, so renaming a metric means changing
 * its `metric.` text too.
 */
export function usageMetrics(usage: VelmoraUsageSnapshot | null): TemplateResult {
  function metric(name: keyof typeof metrics): TemplateResult {
    // The status is checked before the formatter runs, so figures in a snapshot that is not
    // available are never shown.
    const value = usage?.status === "available" ? metrics[name](usage) : unknownValue;
    return html`<div>
      <dt>${t(`metric.${name}`)}</dt>
      <dd id="account-usage-${name}">${usage ? value : t("reading")}</dd>
    </div>`;
  }
  return html`<div class="usage-cards">
      ${cards.map(
        ({ name, shown }) =>
          html`<section>
            <h4>${t(`card.${name}`)}</h4>
            <dl>${shown.map(metric)}</dl>
          </section>`,
      )}
    </div>
    <p id="account-usage-updated" class="hint">${updatedLabel(usage)}</p>`;
}

function updatedLabel(usage: VelmoraUsageSnapshot | null): string {
  if (!usage) return t("usage.syncing");
  // `time` is false for an unavailable snapshot and empty-handed when the refresh time gives no
  // text; both end in the unsynced label.
  const time = usage.status === "available" && shortTime(usage.refreshedAt);
  return time ? t("usage.updated", { time }) : t("usage.unsynced");
}

export function usageAnalysis(usage: VelmoraUsageSnapshot | null): TemplateResult {
  // Narrows the snapshot once, so that the total, the coverage and the chart agree on whether
  // there is data.
  const known = usage?.status === "available" ? usage : null;
  // Null gives "loading", and a snapshot that is not available gives "unavailable". The result
  // completes a `coverage.` text key, so a new coverage value needs a text of its own.
  const coverage = usage ? (known?.coverage ?? "unavailable") : "loading";
  // Available usage can still come without hourly buckets; the total is then shown above the empty
  // note.
  const hasBars = known && coverage !== "unavailable" && known.hourlyBuckets.length > 0;
  const emptyNote = html`<p id="account-usage-analysis-empty">${t("chart.empty")}</p>
    <p class="hint">${t("chart.empty.hint")}</p>`;
  // While the usage is being read, the chart's place stays blank, since the note about missing
  // data would be premature.
  return html`<section class="usage-analysis">
    <header>
      <h4 id="account-usage-analysis-title">${t("chart.title")}</h4>
      <span id="account-usage-chart-total">${t("chart.total", { value: known ? metrics["consumed-amount"](known) : unknownValue })}</span>
      <span id="account-usage-analysis-lead" class="hint">${t("chart.lead")}</span>
      <span id="account-usage-chart-coverage" class="hint">${t(`coverage.${coverage}`)}</span>
    </header>
    ${hasBars ? usageChart(known) : html`<div class="usage-missing">${usage ? emptyNote : nothing}</div>`}
  </section>`;
}
