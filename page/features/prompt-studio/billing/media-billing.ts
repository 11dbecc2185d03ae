import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { MediaKind, VelmoraMediaModel } from "../../../../shared/account/media-models.ts";
import type { PromptCorvantaMediaCatalog } from "../../../../shared/media/generation.ts";
import { formatBillingAmount } from "./amount-text.ts";
import { allowedModels, type MediaBillingQuote, type QuoteTask, quoteTasks } from "./quote.ts";
import { t } from "./texts.ts";

/** What one studio knows of the account's models, prices and balance. All but `load` and `refresh` answer at once. */
export interface MediaBillingPort {
  readonly billingMode: "velmora";
  /** Resolves at once while an available catalog is cached. Rejects if the host can't read one; `quote` then says so. */
  load(): Promise<void>;
  /** Reads models, prices and balance anew. */
  refresh(): Promise<void>;
  /** The same after an order, while the next one is already being written: what is known counts until the answer. */
  renew(): Promise<void>;
  /** Empty where the account has none, and while it is read for the first time. */
  balanceLabel(): string;
  /** The models that the account may use. */
  models(): VelmoraMediaModel[];
  /** The first of them, by id. */
  preferredModel(): string | null;
  quote(tasks: readonly QuoteTask[]): MediaBillingQuote;
}

export interface VelmoraMediaBilling {
  load(): Promise<void>;
  refresh(): Promise<void>;
  /** Forgets the catalog, and drops the one that is being read. */
  invalidate(): void;
  /** The same, for another account. */
  reset(): void;
  catalog(): PromptCorvantaMediaCatalog | null;
  image: MediaBillingPort;
  video: MediaBillingPort;
}

/** One for the page: both studios share its catalog. */
export function createVelmoraMediaBilling(
  api: Pick<CorvantaApi, "getPromptCorvantaMediaCatalog">,
): VelmoraMediaBilling {
  let cached: PromptCorvantaMediaCatalog | null = null;
  let loading: Promise<void> | null = null;
  let generation = 0;
  /** Of two readings under way, the later one knows the newer prices, whichever answers first. */
  let begun = 0;
  let taken = 0;

  function load(): Promise<void> {
    if (cached?.availability === "available") return Promise.resolve();
    if (loading) return loading;
    const request = read(generation).finally(() => {
      if (loading === request) loading = null;
    });
    loading = request;
    return request;
  }

  async function read(startedIn: number): Promise<void> {
    const order = ++begun;
    const answer = await api.getPromptCorvantaMediaCatalog();
    if (generation !== startedIn || order < taken) return;
    cached = answer;
    taken = order;
  }

  function invalidate(): void {
    generation++;
    cached = null;
    loading = null;
  }

  function refresh(): Promise<void> {
    invalidate();
    return load();
  }

  function balanceLabel(): string {
    if (!cached?.account) return loading ? "" : t("balanceUnavailable");
    const { balance } = cached;
    if (!balance) return "";
    return t("balance", { amount: formatBillingAmount(balance.amount, balance.currency) });
  }

  const renew = (): Promise<void> => read(generation);

  const port = (kind: MediaKind): MediaBillingPort => ({
    billingMode: "velmora",
    load,
    refresh,
    renew,
    balanceLabel,
    models: () => allowedModels(cached, kind),
    preferredModel: () => allowedModels(cached, kind)[0]?.id ?? null,
    quote: (tasks) => quoteTasks(cached, kind, tasks),
  });

  return {
    load,
    refresh,
    invalidate,
    reset: invalidate,
    catalog: () => cached,
    image: port("image"),
    video: port("video"),
  };
}
