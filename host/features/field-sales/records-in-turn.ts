import { existsSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { FieldSalesData, FieldSalesSite } from "../../../shared/field-sales/records.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { TimeLimitedWorker } from "../../core/workers/time-limited-worker.ts";
import { createFieldSalesStore, type FieldSalesStore } from "./store/field-sales-store.ts";
import { type JobInput, type JobName, type JobResult, runRecordsJob } from "./store/records-jobs.ts";
import type { RecordsOrder } from "./store/records-worker.ts";
import { HeldRecords } from "./view/held-records.ts";
import { answerQuery, type QueryInput, type QueryName, type QueryResult } from "./view/queries.ts";
import type { ViewOrder } from "./view/view-worker.ts";

/** Each write replaces the whole list of sites, and a run of lookups stores hundreds in one moment. */
const SITES_GATHERED_MS = 50;
/** A thread takes longer to start than it does to write less. */
const LONG_FILE_BYTES = 1024 * 1024;
/** So long after the last question the thread that holds a long list gives back its memory. */
const VIEW_KEPT_MS = 5 * 60_000;

/**
 * Lets one piece of work at a time use the records, since an import writes them in a thread of its own. Nothing may wait
 * for the network or for another turn in its turn.
 */
export class RecordsInTurn {
  readonly #root: string;
  readonly #inTurn = createSerialQueue();
  #sitesToSave: FieldSalesSite[] = [];
  #savingSites: Promise<ReadonlySet<string>> | undefined;
  readonly #held: HeldRecords;
  readonly #view = new TimeLimitedWorker<ViewOrder, unknown>({
    script: new URL("./view/view-worker.ts", import.meta.url),
    timeLimitMs: 120_000,
    memoryLimitMb: 2_048,
    messages: { timedOut: "用时过长，没有读到客户数据。", outOfMemory: "客户数据过多，无法读取。" },
  });
  #closingView: ReturnType<typeof setTimeout> | undefined;

  constructor(root: string) {
    this.#root = root;
    this.#held = new HeldRecords(root);
  }

  /** Each turn opens the store anew, which also undoes what a failed import left half done. */
  use<Result>(work: (store: FieldSalesStore) => Result | Promise<Result>): Promise<Result> {
    return this.#inTurn(async () => work(createFieldSalesStore(this.#root)));
  }

  /** Sites that are saved at the same time share one write. Fails if the site's customer has been deleted meanwhile. */
  async saveSite(site: FieldSalesSite): Promise<FieldSalesSite> {
    this.#sitesToSave.push(site);
    this.#savingSites ??= wait(SITES_GATHERED_MS).then(() => this.#saveSites());
    const saved = await this.#savingSites;
    if (!saved.has(site.id)) throw new Error("客户已被删除，地点没有保存。");
    return site;
  }

  /** Whoever comes from now on waits for the next write, also if this one fails. */
  #saveSites(): Promise<ReadonlySet<string>> {
    const sites = this.#sitesToSave;
    this.#sitesToSave = [];
    this.#savingSites = undefined;
    return this.run("saveSites", { sites });
  }

  /** Long lists are kept and searched in a thread of their own. */
  ask<Name extends QueryName>(name: Name, input: QueryInput<Name>): Promise<QueryResult<Name>> {
    return this.#inTurn(async () => {
      if (!this.#isLong()) return answerQuery(this.#held.read(), name, input);
      clearTimeout(this.#closingView);
      this.#closingView = setTimeout(() => this.#view.stop(), VIEW_KEPT_MS).unref();
      return (await this.#view.run({ root: this.#root, name, input })) as QueryResult<Name>;
    });
  }

  /** Everything, read file by file, so that other work can run in between. */
  read(): Promise<FieldSalesData> {
    return this.#inTurn(() => createFieldSalesStore(this.#root).readDataInSlices());
  }

  /** Long lists are changed in a thread of their own, and so is whatever an import brings. */
  run<Name extends JobName>(name: Name, input: JobInput<Name>): Promise<JobResult<Name>> {
    return this.#inTurn(async () => {
      if (name !== "import" && !this.#isLong()) return runRecordsJob(this.#root, name, input);
      const worker = new TimeLimitedWorker<RecordsOrder, JobResult<Name>>({
        script: new URL("./store/records-worker.ts", import.meta.url),
        timeLimitMs: 120_000,
        memoryLimitMb: 1_024,
        messages: { timedOut: "用时过长，客户数据没有变化。", outOfMemory: "数据过多，客户数据没有变化。" },
      });
      try {
        return await worker.run({ root: this.#root, name, input });
      } finally {
        worker.stop();
      }
    });
  }

  #isLong(): boolean {
    const names = existsSync(this.#root) ? readdirSync(this.#root) : [];
    return names.some((name) => statSync(join(this.#root, name)).size > LONG_FILE_BYTES);
  }
}
