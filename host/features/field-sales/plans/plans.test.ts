/*
 * Runs visit plans through a test host, from a CSV import of customers to the article in the
 * knowledge base. `hostWithCustomers` fills a host and returns the site ids in stored order, so
 * the tests can name customers by position. The tests then create a plan from those sites, change
 * its stops, and compare ids, order and days with exact lists. The later tests save the plan as an
 * article and check its text, its id and what remains when the plan goes away midway.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { VisitStop } from "../../../../shared/field-sales/records.ts";
import { readFrontMatter } from "../../../core/front-matter.ts";
import { createTestHost } from "../../../test-host.fixture.ts";

async function hostWithCustomers(count: number) {
  const host = createTestHost();
  // The number in the name and address tells the customers apart: row 2 becomes 客户2 at 2号路, which
  // the article test relies on.
  const rows = Array.from({ length: count }, (_, row) => `客户${row},A,意向,${row}号路`);
  await host.importFieldSalesAccountsCsv(["公司,分级,阶段,地址", ...rows].join("\n"));
  const sites = (await host.getFieldSalesData()).sites.map(({ id }) => id);
  return { host, sites };
}

const sitesOf = (stops: readonly VisitStop[]) => stops.map(({ siteId }) => siteId);

test("a new stop never takes the id of another, though places are numbered anew", async () => {
  const { host, sites } = await hostWithCustomers(5);
  const { id } = await host.createVisitPlanFromSites("一", sites.slice(0, 3));
  // Leaves two stops, numbered 1 and 2 in their ids. The next stop gets `orderIndex` 2, but that
  // id is taken, so `newStop` counts on to 3.
  await host.removeVisitStop(`stop-${id}-0`);
  // Site 1 is in the plan already and site 3 is given twice, so just one stop is added.
  const stops = await host.addSitesToPlan(id, [sites[3]!, sites[1]!, sites[3]!]);
  expect(stops.map((stop) => [stop.id, stop.orderIndex, stop.siteId])).toEqual([
    [`stop-${id}-1`, 0, sites[1]],
    [`stop-${id}-2`, 1, sites[2]],
    [`stop-${id}-3`, 2, sites[3]],
  ]);
  // An id that isn't in the plan takes up no place: the stop named after it gets index 1, not 2.
  const moved = await host.reorderVisitPlanStopsExplicit(id, [`stop-${id}-3`, "stop-of-another", `stop-${id}-1`]);
  expect(moved.find((stop) => stop.id === `stop-${id}-3`)?.orderIndex).toBe(0);
  expect(moved.find((stop) => stop.id === `stop-${id}-1`)?.orderIndex).toBe(1);
  expect(await host.removeVisitStop("gone")).toEqual([]);
});

test("a route fills the days from the plan's own on, and what lies off it keeps its day", async () => {
  const { host, sites } = await hostWithCustomers(12);
  const { id } = await host.createVisitPlanFromSites("路线", sites, "2026-02-28");
  const [first, second] = (await host.getFieldSalesData()).visitStops;
  await host.upsertFieldSalesVisitStop({ ...first!, plannedDay: "2026-02-28", startTime: "09:00", endTime: "10:00" });
  // Ten of the twelve sites, in reverse. The first two stay off the route, one with a day and one
  // without.
  const route = sites.slice(2).reverse();
  const stops = await host.reorderVisitPlanStops(id, route);
  expect(sitesOf(stops)).toEqual([first!.siteId, ...route, second!.siteId]);
  // With eight stops a day, ranks 0 to 7 fall on 28 February and ranks 8 and 9 on 1 March. The
  // first stop already has 28 February and sorts ahead of the routed ones, which makes nine. The
  // stop without a day comes last.
  expect(stops.map(({ plannedDay }) => plannedDay)).toEqual([
    ...Array(9).fill("2026-02-28"),
    "2026-03-01",
    "2026-03-01",
    null,
  ]);
  expect(stops.map(({ orderIndex }) => orderIndex)).toEqual(stops.map((_, index) => index));
  expect(stops[0]).toMatchObject({ startTime: "09:00", endTime: "10:00" });
});

test("a plan becomes one article in the vault, however often it is saved or renamed", async () => {
  const { host, sites } = await hostWithCustomers(3);
  const { id } = await host.createVisitPlanFromSites("三月: 上海", sites);
  const { visitStops: stops, sites: places } = await host.getFieldSalesData();
  // The line break and the `##` would start a heading of their own in the article. The expected
  // text has them on the one line of the stop.
  await host.upsertFieldSalesSite({ ...places[0]!, address: "0号路\r\n## 二楼" });
  const times = { startTime: "09:00", endTime: "10:00", timeWindowLocked: true };
  await host.upsertFieldSalesVisitStop({ ...stops[1]!, plannedDay: "2026-05-02", ...times });
  // A start without an end gives no time window in the article. This stop comes later in the plan
  // but has the earlier day, so it is listed first.
  await host.upsertFieldSalesVisitStop({ ...stops[2]!, plannedDay: "2026-05-01", startTime: "09:00" });
  const { articleId } = await host.addVisitPlanToMemory(id);

  const { data, body } = readFrontMatter(readFileSync(host.knowledgeBase.pathForArticle(articleId), "utf8"));
  expect(data).toMatchObject({ name: "三月: 上海", kind: "visitPlan" });
  expect(body).toBe(
    [
      "# 三月: 上海",
      "",
      "## 2026-05-01",
      "",
      "1. 客户2 · 分级A · 阶段意向 · 2号路",
      "## 2026-05-02",
      "",
      "1. 客户1 · 分级A · 阶段意向 · 1号路 （时间窗 09:00-10:00） 🔒",
      "## 未排期",
      "",
      "1. 客户0 · 分级A · 阶段意向 · 0号路 ## 二楼",
      "",
    ].join("\n"),
  );
  // The article is found again by its id and not by the plan's name, so a rename makes no second
  // one.
  await host.renameVisitPlan(id, " 四月 ");
  expect(await host.addVisitPlanToMemory(id)).toEqual({ articleId });
  expect((await host.getFieldSalesData()).visitPlans).toMatchObject([{ name: "四月", memoryArticleId: articleId }]);
});

test("the article of a plan with a date names it for the visits without a day of their own", async () => {
  const { host, sites } = await hostWithCustomers(1);
  const { id } = await host.createVisitPlanFromSites("周一拜访", sites, "2026-05-04");
  const { articleId } = await host.addVisitPlanToMemory(id);
  expect((await host.knowledgeBase.readArticle(articleId))?.body).toContain("## 2026-05-04\n");
});

test("a plan that is deleted while it is saved stays deleted", async () => {
  const { host, sites } = await hostWithCustomers(1);
  const { id } = await host.createVisitPlanFromSites("一", sites);
  const { confirmWrite } = host.knowledgeBase;
  // Deletes the plan between the proposal and the write. `addVisitPlanToMemory` holds no turn with
  // the records at this point, and it looks the plan up again before it stores the article's id.
  host.knowledgeBase.confirmWrite = async (...write) => {
    await host.deleteVisitPlan(id);
    // The method was taken off its object, so it needs `knowledgeBase` passed back as `this`.
    return confirmWrite.apply(host.knowledgeBase, write);
  };
  await host.addVisitPlanToMemory(id);
  expect(await host.getFieldSalesData()).toMatchObject({ visitPlans: [], visitStops: [] });
  await expect(host.addVisitPlanToMemory(id)).rejects.toThrow("拜访计划不存在");
  await expect(host.renameVisitPlan(id, "二")).rejects.toThrow("拜访计划不存在");
});
