/*
 * Gathers what a key can use: the media models on offer, the account, its balance and the price of
 * each image model. Three reads run side by side, and one that fails yields undefined instead of
 * an error. Models and account decide whether the catalog counts as available; missing prices only
 * leave the quotes null.
 */
import type { VelmoraMediaCatalog, VelmoraTierQuote } from "../../../shared/account/media-catalog.ts";
import { isOwnMediaModel, VELMORA_MEDIA_MODELS, velmoraMediaModel } from "../../../shared/account/media-models.ts";
import { safeSupportId } from "../../../shared/account/support-id.ts";
import { isCount, isRecord, isText } from "../../../shared/rules.ts";
import { readVelmoraResponseData } from "../access/envelope.ts";
import { parseVelmoraModelRows } from "../access/model-rows.ts";
import { memberAt } from "../media/media-failure.ts";
import { type GatewayLine, json } from "./exchange.ts";

export async function catalog(line: GatewayLine, key: string): Promise<VelmoraMediaCatalog> {
  // A request that fails only takes away what it would have supplied.
  const read = <Value>(path: string, take: (body: unknown) => Value) =>
    json(line, key, path)
      .then(({ body }) => take(body))
      .catch(() => undefined);
  const [rows, usage, pricing] = await Promise.all([
    read("/v1/models", parseVelmoraModelRows),
    read("/api/usage/token/", readVelmoraResponseData),
    read("/api/pricing", (body) => body),
  ]);
  const prices = memberAt(pricing, "data");
  // An entry may name its model in one of three fields; the first entry that matches is taken.
  const priceOf = (id: string) =>
    (Array.isArray(prices) ? prices.filter(isRecord) : []).find((entry) =>
      [entry.model_name, entry.model, entry.id].includes(id),
    );
  const account = accountOf(usage);
  const balance = balanceOf(usage);
  // A usage answer without a balance counts as known, while a balance that can't be read makes the
  // catalog unavailable.
  const isBalanceKnown = balance !== null || (usage !== undefined && memberAt(usage, "balance") === undefined);
  const pricingVersion = safeSupportId(memberAt(pricing, "pricing_version"));
  const own = rows?.filter(({ id }) => isOwnMediaModel(id)).map(({ id }) => velmoraMediaModel(id)!) ?? [];
  // Listed models keep the order of our table, and only those that the gateway also reports
  // remain.
  const offered = VELMORA_MEDIA_MODELS.filter(({ id }) => rows?.some((row) => row.id === id));
  return {
    models: [...own, ...offered].map((model) => ({
      ...model,
      availability: "catalog",
      quote: model.kind === "image" ? tierQuote(priceOf(model.id)) : null,
    })),
    account,
    balance,
    availability: rows && account && isBalanceKnown ? "available" : "unavailable",
    ...(pricingVersion && { pricingVersion }),
  };
}

function accountOf(usage: unknown): VelmoraMediaCatalog["account"] {
  const given = memberAt(usage, "account.id");
  const name = memberAt(usage, "account.name");
  // A numeric id such as 42 becomes "42"; other values must pass safeSupportId.
  const id = isCount(given) ? String(given) : safeSupportId(given);
  return id ? { id, name: isText(name) ? name.slice(0, 200) : null } : null;
}

function balanceOf(usage: unknown): VelmoraMediaCatalog["balance"] {
  const currency = memberAt(usage, "balance.currency");
  const amount = memberAt(usage, "balance.effective_remaining_amount");
  // Number.isFinite converts nothing, so an amount given as text is refused.
  const isValid = isText(currency) && /^[A-Z]{3}$/.test(currency) && Number.isFinite(amount);
  return isValid ? { currency, amount: amount as number } : null;
}

/**
 * The one group captures the price: "0.2" from fixed(0.2). Signs and exponents don't match.
 */
const term = (tier: string) => String.raw`tier\("${tier}",\s*fixed\((\d+(?:\.\d+)?)\)\)`;
const tieredPrice = new RegExp(
  String.raw`^image_count\(\)\*\(resolution\(\)>=4\?${term("4k")}:resolution\(\)>=2\?${term("2k")}:${term("1k")}\)$`,
);

/** The gateway publishes prices as expressions. Only the one known form is read: a guessed price is worse than none. */
export function tierQuote(entry: unknown): VelmoraTierQuote | null {
  const expression = memberAt(entry, "billing_expr");
  if (memberAt(entry, "billing_mode") !== "tiered_expr" || !isText(expression) || expression.length > 4_096)
    return null;
  // Anchored at both ends, so that a known form with something added, such as "* 2", is refused.
  if (!tieredPrice.test(expression.replace(/\s/g, ""))) return null;
  // This searches the text with its spaces. One inside a number passes the test above but not this
  // search, so fewer than three prices are found and the result is null.
  const prices = [...expression.matchAll(new RegExp(term("[124]k"), "g"))].map(([, price]) => Number(price));
  // A very long run of digits becomes Infinity, which is no price.
  if (prices.length !== 3 || !prices.every(Number.isFinite)) return null;
  // The pattern has fixed the order as 4k, 2k, 1k.
  const [large, medium, small] = prices as [number, number, number];
  return { kind: "base_estimate", currency: "USD", tiers: { "1K": small, "2K": medium, "4K": large } };
}
