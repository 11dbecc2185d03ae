/*
 * Reads the Markdown inside a prompt's SOURCE_JSON line and turns each section under a `## `
 * heading into a plan, with one row per customer in its table.
 */
import type { GatewayFeature } from "./routes.ts";

/** The practice partner finds a visit plan in every section that has a table of customers. */
export const fieldSales: GatewayFeature = {
  reply(prompt) {
    const source = /Extract one or more customer visit plans[\s\S]*\nSOURCE_JSON=(.*)/.exec(prompt)?.[1];
    if (!source) return null;
    const { content }: { content: string } = JSON.parse(source);
    // `slice(1)` drops the text before the first heading.
    const plans = content.split(/^## /m).slice(1).map(planOf);
    return { text: JSON.stringify({ plans: plans.filter(({ rows }) => rows.length > 0) }) };
  },
};

function planOf(section: string) {
  const visitDate = /\d{4}-\d\d-\d\d/.exec(section)?.[0] ?? null;
  // The first two table lines are the header and its rule, which `rows` skips.
  const lines = section.split("\n").filter((line) => line.startsWith("|"));
  return {
    name: section.split("\n")[0],
    visitDate,
    ownerLabel: /负责人：([^。\n]+)/.exec(section)?.[1] ?? null,
    rows: lines.slice(2).map((line) => {
      // The cell before the first pipe is empty. “09:00-10:30” fills both times; a lone time
      // leaves `endTime` null.
      const [, companyName, address, times = ""] = line.split("|").map((cell) => cell.trim());
      const [startTime = null, endTime = null] = times.match(/\d\d:\d\d/g) ?? [];
      return { companyName, address, plannedDay: visitDate, startTime, endTime };
    }),
  };
}
