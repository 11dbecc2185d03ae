import { setTimeout as wait } from "node:timers/promises";
import type {
  AccountsImport,
  FieldSalesData,
  FieldSalesSite,
  ImportMode,
} from "../../../shared/field-sales/records.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { TimeLimitedWorker } from "../../core/workers/time-limited-worker.ts";
import type { ImportJob } from "./customers/import-worker.ts";
import { idsOf } from "./record-ids.ts";
import { createFieldSalesStore, type FieldSalesStore } from "./store/field-sales-store.ts";

/** Each write replaces the whole list of sites, and a run of lookups stores hundreds in one moment. */
const SITES_GATHERED_MS = 50;

/**
 * Lets one piece of work at a time use the records, since an import writes them in a thread of its own. Nothing may wait
 * for the network or for another turn in its turn.
 */
export class RecordsInTurn {
  readonly #root: string;
  readonly #inTurn = createSerialQueue();
  #sitesToSave: FieldSalesSite[] = [];
  #savingSites: Promise<ReadonlySet<string>> | undefined;

  constructor(root: string) {
    this.#root = root;
  }

  /** Each turn opens the store anew, which also undoes what a failed import left half done. */
  use<Result>(work: (store: FieldSalesStore) => Result): Promise<Result> {
    return this.#inTurn(async () => work(createFieldSalesStore(this.#root)));
  }

  /** Sites that are saved at the same time share one write. Fails if the site's customer has been deleted meanwhile. */
  async saveSite(site: FieldSalesSite): Promise<FieldSalesSite> {
    this.#sitesToSave.push(site);
    this.#savingSites ??= wait(SITES_GATHERED_MS).then(() => this.#saveSites());
    const accounts = await this.#savingSites;
    if (!accounts.has(site.accountId)) throw new Error("客户已被删除，地点没有保存。");
    return site;
  }

  /** Returns the ids of the customers. Whoever comes from now on waits for the next write, also if this one fails. */
  #saveSites(): Promise<ReadonlySet<string>> {
    const sites = this.#sitesToSave;
    this.#sitesToSave = [];
    this.#savingSites = undefined;
    return this.use((store) => {
      const accounts = idsOf(store.listAccounts());
      const kept = sites.filter(({ accountId }) => accounts.has(accountId));
      if (kept.length > 0) store.upsertSites(kept);
      return accounts;
    });
  }

  /** Everything, read file by file, so that other work can run in between. */
  read(): Promise<FieldSalesData> {
    return this.#inTurn(() => createFieldSalesStore(this.#root).readDataInSlices());
  }

  import(csv: string | Uint8Array, mode: ImportMode): Promise<AccountsImport> {
    return this.#inTurn(async () => {
      const worker = new TimeLimitedWorker<ImportJob, AccountsImport>({
        script: new URL("./customers/import-worker.ts", import.meta.url),
        timeLimitMs: 120_000,
        memoryLimitMb: 1_024,
        messages: { timedOut: "导入用时过长，客户数据没有变化。", outOfMemory: "文件过大，客户数据没有变化。" },
      });
      try {
        return await worker.run({ root: this.#root, csv, mode });
      } finally {
        worker.stop();
      }
    });
  }
}
