/*
 * Draws the hourly usage as stacked bars with a legend. A first pass over the buckets gives each
 * model one colour, which segments, details and legend then share. Bar heights are percentages of
 * the largest hour, so the bars can be compared only within one chart.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { HourlyUsage, ModelUsage, VelmoraUsageSnapshot } from "../../../../shared/account/usage.ts";
import { shortTime } from "../../surface/short-time.ts";
import { formatCount, formatUsageValue } from "../formats.ts";
import { t } from "../texts.ts";

const ACCOUNT_USAGE_MODEL_COLORS = [1, 2, 3, 4, 5, 6].map((series) => `var(--series-${series})`);

/**
 * The quota stands in when there is no amount in currency; an amount of 0 is kept.
 */
const sizeOf = ({ amount, quota }: HourlyUsage | ModelUsage) => amount ?? quota;

/** The models with their colours, the one that used most first. */
function modelColors(buckets: readonly HourlyUsage[]): Map<string, string> {
  const totals = new Map<string, number>();
  for (const model of buckets.flatMap(({ models }) => models)) {
    // A model occurs once for each hour in which it was used, so its sizes are added up across the
    // buckets.
    totals.set(model.modelId, (totals.get(model.modelId) ?? 0) + sizeOf(model));
  }
  // Equal totals are ordered by id, which keeps the colours independent of the order of the
  // buckets.
  const ordered = [...totals].sort(([oneId, one], [otherId, other]) => other - one || oneId.localeCompare(otherId));
  // With more than six models the colours repeat, so the seventh gets that of the first.
  return new Map(
    ordered.map(([id], index) => [id, ACCOUNT_USAGE_MODEL_COLORS[index % ACCOUNT_USAGE_MODEL_COLORS.length]!]),
  );
}

function hourLabel({ startedAt }: HourlyUsage, index: number): string {
  const hour = new Date(startedAt).getHours();
  // A start time that cannot be parsed gives NaN, and the position is used instead: "3" for the
  // third bar. A valid nine o'clock gives "09".
  return Number.isNaN(hour) ? String(index + 1) : String(hour).padStart(2, "0");
}

/** One stacked bar an hour. Each carries its own details, which the styles show under the pointer or the focus. */
export function usageChart({ hourlyBuckets, currency }: VelmoraUsageSnapshot): TemplateResult {
  const colors = modelColors(hourlyBuckets);
  // The 1 prevents a division by zero when no hour has any usage, and gives a finite value for an
  // empty list.
  const highest = Math.max(1, ...hourlyBuckets.map(sizeOf));
  const swatch = (modelId: string) => html`<span class="swatch" style="background: ${colors.get(modelId)}"></span>`;

  function segment(model: ModelUsage): TemplateResult {
    // A model of size 3 in a chart whose highest hour is 12 gets 25%. Negative sizes are drawn
    // with no height.
    const height = Math.max(0, (sizeOf(model) / highest) * 100);
    return html`<span style="height: ${height}%; background: ${colors.get(model.modelId)}"></span>`;
  }

  function bar(bucket: HourlyUsage, index: number): TemplateResult {
    const hour = hourLabel(bucket, index);
    const totals = { value: formatUsageValue(bucket, currency), requests: formatCount(bucket.requests) };
    // Hours without requests are taken out of the tab order, so keyboard users stop only at bars
    // with something to read. Every second hour is labelled below its bar.
    return html`<div class="usage-hour">
      <button
        type="button"
        tabindex=${bucket.requests > 0 ? 0 : -1}
        data-usage-hour=${bucket.startedAt}
        aria-label=${t("chart.bar", { hour, ...totals })}
        aria-describedby="usage-hour-${index}"
      >
        <span class="usage-stack">${bucket.models.map(segment)}</span>
        <span class="hint">${index % 2 === 0 ? hour : ""}</span>
      </button>
      <div id="usage-hour-${index}" class="usage-details" role="tooltip">
        <strong>${shortTime(bucket.startedAt) ?? bucket.startedAt}</strong>
        <p>${t("chart.hour", totals)}</p>
        ${bucket.models.map(
          (model) =>
            html`<p>${swatch(model.modelId)}${model.modelId}<span>${formatUsageValue(model, currency)}</span></p>`,
        )}
      </div>
    </div>`;
  }

  return html`<div id="account-usage-hourly-chart" role="group" aria-label=${t("chart.name")}>
      ${hourlyBuckets.map(bar)}
      ${hourlyBuckets.every(({ requests }) => requests === 0) ? html`<p class="usage-idle hint">${t("chart.idle")}</p>` : nothing}
    </div>
    <ul id="account-usage-chart-legend" class="hint" aria-label=${t("chart.legend")}>
      ${[...colors.keys()].map((modelId) => html`<li>${swatch(modelId)}${modelId}</li>`)}
    </ul>`;
}
