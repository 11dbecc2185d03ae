import type { AccountsImport, FieldSalesData, ImportMode } from "../../../shared/field-sales/records.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { TimeLimitedWorker } from "../../core/workers/time-limited-worker.ts";
import type { ImportJob } from "./customers/import-worker.ts";
import { createFieldSalesStore, type FieldSalesStore } from "./store/field-sales-store.ts";

/**
 * Lets one piece of work at a time use the records, since an import writes them in a thread of its own. Nothing may wait
 * for the network or for another turn in its turn.
 */
export class RecordsInTurn {
  readonly #root: string;
  readonly #inTurn = createSerialQueue();

  constructor(root: string) {
    this.#root = root;
  }

  /** Each turn opens the store anew, which also undoes what a failed import left half done. */
  use<Result>(work: (store: FieldSalesStore) => Result): Promise<Result> {
    return this.#inTurn(async () => work(createFieldSalesStore(this.#root)));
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
