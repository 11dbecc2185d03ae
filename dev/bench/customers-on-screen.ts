// Measures in the whole application what a keystroke in the search of a large roster costs.
import { beginWalk, openApp, signIn } from "../../tests/application.ts";
import { milliseconds } from "./measure.ts";

const customers = 10_000;
const typed = "深圳示例公司12";

export async function benchCustomersOnScreen(): Promise<string[]> {
  const walk = await beginWalk();
  try {
    const { page } = await walk.start();
    await signIn(page);
    await page.evaluate((csv) => corvantaApi.fsImportAccountsCsv(csv), rosterOf(customers));
    await openApp(page, /Agenda/);
    await page.locator("#field-sales-plugin-panel").getByText("外勤", { exact: true }).click();
    const panel = page.locator("#visit-plans-plugin-panel");
    await panel.getByRole("tab", { name: "客户" }).click();
    await panel.getByText(`显示 ${customers} / ${customers} 家客户`).waitFor();
    const search = panel.getByRole("searchbox");
    const runs: number[][] = [];
    for (let run = 0; run < 7; run++) runs.push(await search.evaluate(typeInto, typed));
    // On a busy machine most of a keystroke is waiting for a core, so each letter counts at its best.
    const letters = [...typed].map((_, letter) => Math.min(...runs.map((times) => times[letter]!)));
    const slowest = milliseconds(Math.max(...letters));
    return [`among ${customers} customers the slowest keystroke in the search takes ${slowest} (goal: 16 ms)`];
  } finally {
    await walk.end();
  }
}

/** Runs in the page. Returns how long each letter took until its rows were laid out. */
async function typeInto(search: HTMLElement | SVGElement, text: string): Promise<number[]> {
  const field = search as HTMLInputElement;
  const taken = [];
  field.value = "";
  for (const letter of text) {
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const start = performance.now();
    field.value += letter;
    field.dispatchEvent(new InputEvent("input", { bubbles: true }));
    document.body.getBoundingClientRect();
    taken.push(performance.now() - start);
  }
  return taken;
}

function rosterOf(count: number): string {
  const row = (number: number) =>
    `深圳示例公司${number},物流,${"ABC"[number % 3]},意向,广东省深圳市福田区深南大道${number}号`;
  return ["公司,行业,分级,阶段,地址", ...Array.from({ length: count }, (_, number) => row(number))].join("\n");
}
