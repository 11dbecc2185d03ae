// Measures how long a large customer list takes, and how long the host can do nothing else meanwhile.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { RecordsInTurn } from "../../host/features/field-sales/records-in-turn.ts";
import { median, milliseconds, watchEventLoop } from "./measure.ts";

const CUSTOMERS = 10_000;

export async function benchFieldSales(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  // The address holds a comma inside quotes, so the import can't just split at commas. Row 7 has
  // the six fields of the heading: 客户7公司, 电子, B, 意向, the quoted address with 世纪大道7号, and an empty
  // 定位.
  const rows = Array.from(
    { length: CUSTOMERS },
    (_, row) => `客户${row}公司,电子,B,意向,"上海市浦东新区,世纪大道${row}号",`,
  );
  const csv = new TextEncoder().encode(["公司,行业,分级,阶段,地址,定位", ...rows].join("\r\n"));
  try {
    const records = new RecordsInTurn(folder);
    const imports = [];
    // The imports run one after another, and each gives the whole list again with the mode
    // `replace`.
    for (let run = 0; run < 5; run++)
      imports.push(await watchEventLoop(() => records.run("import", { csv, mode: "replace" })));
    const readings = [];
    // These come after the imports, so that there is a full list to read.
    for (let run = 0; run < 5; run++) readings.push(await watchEventLoop(() => records.read()));
    const readStall = median(readings.map((one) => one.ownStall));
    const took = median(imports.map((one) => one.took));
    // The worst of the five runs, since the aim is a limit that no import may pass; the time taken
    // and the reading are medians, which one slow run doesn't move.
    const stall = Math.max(...imports.map(({ ownStall }) => ownStall));
    return [
      `importing ${CUSTOMERS} customers takes ${milliseconds(took)} (the aim is 1 s) and holds the host for ${milliseconds(stall)} at most (the aim is 20 ms)`,
      `reading them for the page holds the host for ${milliseconds(readStall)}`,
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
