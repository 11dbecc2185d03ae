// What a set of tasks is expected to cost, and whether the account may order them. Nothing here reaches the host, so a
// studio can ask at every render.
import {
  isOwnMediaModel,
  type MediaKind,
  type VelmoraMediaModel,
  velmoraMediaModel,
} from "../../../../shared/account/media-models.ts";
import type { PromptCorvantaMediaCatalog } from "../../../../shared/media/generation.ts";
import { formatBillingAmount } from "./amount-text.ts";
import { t } from "./texts.ts";

export interface QuoteTask {
  model: string;
  /** The output tier. Only images have prices, at "1K", "2K" and "4K". */
  resolution?: string | null;
}

export interface MediaBillingQuote {
  /** True if the tasks may be submitted. */
  allowed: boolean;
  /** The base estimate in USD; null when refused, or when a task has no published price. */
  amount: number | null;
  amountLabel: string;
  /** Why the tasks are refused, or the note on a price that isn't published; else empty. */
  message: string;
  /** The user has to accept the real bill, since the price isn't published. */
  requiresAcknowledgement: boolean;
  /** Velmora sends no bill, and `amountLabel` says who does. */
  isBilledElsewhere?: true;
}

/** Those that the account may use and this application knows, in the order of the catalog. */
export function allowedModels(catalog: PromptCorvantaMediaCatalog | null, kind: MediaKind): VelmoraMediaModel[] {
  return (catalog?.models ?? []).filter((model) => model.kind === kind && velmoraMediaModel(model.id)?.kind === kind);
}

export function quoteTasks(
  catalog: PromptCorvantaMediaCatalog | null,
  kind: MediaKind,
  tasks: readonly QuoteTask[],
): MediaBillingQuote {
  if (tasks.length === 0) return refused(t("noTasks"));
  if (!catalog) return refused(t("catalogMissing"));
  if (catalog.billingMode !== "velmora") return refused(t("paused"));
  // The host also closes admission while it can't reach the gateway, and then nobody has paused anything.
  if (catalog.availability !== "available") return refused(t("catalogMissing"));
  if (catalog.admission.status !== "open") return refused(t("paused"));
  const models = new Set(allowedModels(catalog, kind).map(({ id }) => id));
  if (models.size === 0) return refused(t(kind === "image" ? "noImageModel" : "noVideoModel"));
  const { balance } = catalog;
  if (balance && balance.amount <= 0) return refused(t("balanceEmpty"));
  if (tasks.some(({ model }) => !models.has(model))) return refused(t("modelNotAllowed"));

  if (!balance) {
    const amountLabel = t(tasks.some(({ model }) => isOwnMediaModel(model)) ? "providerBills" : "free");
    return {
      allowed: true,
      amount: null,
      amountLabel,
      message: "",
      requiresAcknowledgement: false,
      isBilledElsewhere: true,
    };
  }

  const prices = tasks.map((task) => priceOf(catalog, task));
  if (!prices.every((price) => price !== null)) {
    return {
      allowed: true,
      amount: null,
      amountLabel: t("unpublished"),
      message: t("realBill"),
      requiresAcknowledgement: true,
    };
  }
  const amount = prices.reduce((sum, price) => sum + price, 0);
  // Three times 0.1 is a trace above 0.3.
  const tolerance = Number.EPSILON * amount * tasks.length;
  if (balance.currency === "USD" && amount - balance.amount > tolerance) return refused(t("balanceTooLow"));
  const amountLabel = formatBillingAmount(amount, "USD");
  return { allowed: true, amount, amountLabel, message: "", requiresAcknowledgement: false };
}

/** What an order costs, in the sentence of its place, or why it can't be ordered. */
export const costNote = (
  { allowed, amountLabel, message, isBilledElsewhere }: MediaBillingQuote,
  sentence: (amount: string) => string,
): string => (!allowed ? message : isBilledElsewhere ? amountLabel : sentence(amountLabel));

function refused(message: string): MediaBillingQuote {
  return { allowed: false, amount: null, amountLabel: t("unpublished"), message, requiresAcknowledgement: false };
}

function priceOf(catalog: PromptCorvantaMediaCatalog, { model, resolution }: QuoteTask): number | null {
  const tiers: Record<string, unknown> = catalog.models.find(({ id }) => id === model)?.quote?.tiers ?? {};
  const price = resolution && Object.hasOwn(tiers, resolution) ? tiers[resolution] : null;
  return typeof price === "number" && Number.isFinite(price) && price >= 0 ? price : null;
}
