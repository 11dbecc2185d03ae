/*
 * Takes a salesperson's customers from import through location and planning to a route, a note and
 * the agenda. The tests run in order on one walk, and each builds on the customers and the plan
 * that the one before it left. The first runs without practice mode and quits; the second starts
 * the application again with it, and the later ones stay on that page. Helpers look up the current
 * page at each call, so they hold across the restart.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { beginWalk, openApp, type RunningApplication, signIn, typeInto, type Walk } from "./application.ts";

let walk: Walk;
let application: RunningApplication;
let page: Page;

beforeAll(async () => {
  walk = await beginWalk();
  await start({});
  await signIn(page);
  await openFieldSales();
});
afterAll(() => walk.end());

/** The agenda counts its days in this time zone, and a route begins on the local day. */
async function start(env: NodeJS.ProcessEnv): Promise<void> {
  application = await walk.start({ TZ: "Asia/Shanghai", ...env });
  page = application.page;
}

const panel = () => page.locator("#visit-plans-plugin-panel");
const button = (name: string | RegExp) => panel().getByRole("button", { name, exact: true });
/** The shown tab; the others stay in the page. */
const view = () => panel().getByRole("tabpanel");
const tab = (name: string) => panel().getByRole("tab", { name });
const dialog = () => page.locator("dialog[open]");
const stops = () => panel().locator(".field-stop");
const names = () => stops().locator("strong").allTextContents();
/**
 * The map sits two frames deep: the frame that is shown holds another one, and the map itself is
 * drawn in there. Only a map marked as shown matches, so lookups wait until it is ready.
 */
const map = () =>
  panel().frameLocator(".field-map-frame[data-shown] iframe").frameLocator("iframe").locator(".map.shown");

async function openFieldSales(): Promise<void> {
  await openApp(page, /Agenda/);
  const agenda = page.locator("#field-sales-plugin-panel");
  await agenda.getByRole("heading", { name: /^今天 ·/ }).waitFor();
  const feishuSheet = agenda.getByRole("button", { name: "暂时仅本地使用" });
  const mode = agenda.getByText("外勤", { exact: true });
  // The sheet about Feishu may or may not come up. Whether it is visible is read at once, without
  // waiting, so one of the two must be there first.
  await feishuSheet.or(mode).first().waitFor();
  if (await feishuSheet.isVisible()) await feishuSheet.click();
  await mode.click();
  // The focus on the chosen mode shows that the switch is complete, and keys pressed from here on
  // land in the panel.
  await panel().locator("input[value=field]:focus").waitFor();
}

test("without a map key customers are imported and planned, and the map says what it needs", async () => {
  await button("载入样例").click();
  await panel().getByText("56 家客户").waitFor();
  await button("新建计划").first().click();
  // The name is typed without looking for a field, so it relies on the dialog having put the focus
  // there.
  await page.keyboard.type("华南拜访");
  await page.keyboard.press("Enter");
  await dialog().waitFor({ state: "detached" });

  await button(/^把 广州示例半导体42公司 加入/).click();
  await expect.poll(names).toEqual(["广州示例半导体42公司"]);
  await button("生成路线").click();
  // Imported customers have no position yet, so a route can't be measured and the view has to say
  // why.
  await view().getByText("计划里的客户都还没有地图定位").waitFor();

  await tab("客户").click();
  await typeInto(page, panel().getByRole("searchbox", { name: "搜索客户" }), "成都");
  await view().getByText("显示 2 / 56 家客户").waitFor();
  await tab("地图").click();
  await view().getByText("请在「设置」中填写 key 与安全密钥").waitFor();
  await button("填写地图 key").click();
  await typeInto(page, panel().getByLabel("高德 JS API key"), "my-own-key");
  await typeInto(page, panel().getByLabel("安全密钥"), "my-own-code");
  await button("保存").click();
  await view().getByText("已保存").waitFor();
  // The next test starts the application with another environment, which needs this one to be
  // gone. The customers and the plan stay in the walk's data.
  await application.quit();
});

test("the customers are located and seen on the map", async () => {
  await start({ CORVANTA_PRACTICE: "1" });
  await openFieldSales();
  await button("去定位").click();
  await button("GPS 定位").click();
  await view().getByText("本次定位 56 家").waitFor();
  await expect.poll(() => map().locator(".customer-dot").count()).toBe(56);

  await panel().getByRole("combobox", { name: "省份" }).selectOption("广东省");
  await button("深圳市").click();
  await button("南山区").waitFor();
  // The event is sent straight to the marker, because a real pointer would first need it to be
  // uncovered and still.
  await map().locator('.amap-marker[title^="深圳示例"]').last().dispatchEvent("mouseover");
  await map().locator(".customer-card").getByText("广东省深圳市").waitFor();
  // The script in the frame reaches neither the bridge nor the page around it.
  const reach = await map().evaluate(() => {
    // Reading the parent's title throws across origins, which discards the half-built string, so
    // the type is read again in the catch. With access to both, the result would start with
    // "object" and end in the page's title.
    try {
      return `${typeof (globalThis as { corvantaApi?: unknown }).corvantaApi} ${parent.document.title}`;
    } catch (error) {
      return `${typeof (globalThis as { corvantaApi?: unknown }).corvantaApi} ${(error as Error).name}`;
    }
  });
  expect(reach).toBe("undefined SecurityError");
});

test("a plan's visits are added on the map, moved by pointer and keyboard, and become a route", async () => {
  await tab("计划").click();
  // This map was made while no customer had a place yet.
  const isInSight = (markers: Element[]) =>
    markers
      .map((marker) => marker.getBoundingClientRect())
      .some(({ x, y }) => x > 0 && x < innerWidth && y > 0 && y < innerHeight);
  // The function runs inside the frame, so positions are measured against the frame's own window.
  // One marker within it is enough to show that the map has moved to the customers.
  await expect.poll(() => map().locator(".amap-marker").evaluateAll(isInSight)).toBe(true);
  for (const name of ["广州示例餐饮连锁28公司", "广州示例家居33公司"]) {
    await map().getByTitle(name, { exact: true }).dispatchEvent("click");
    await map().getByRole("button", { name: "加入今日路线" }).click();
    // Each visit must have arrived at the end of the list before the next is added, or the order
    // would be left to chance.
    await expect.poll(async () => (await names()).at(-1)).toBe(name);
  }
  // The third stop is dropped 4 pixels below the top edge of the first, which puts it before that
  // one: 42, 28, 33 becomes 33, 42, 28.
  await stops()
    .nth(2)
    .dragTo(stops().first(), { targetPosition: { x: 100, y: 4 } });
  await expect.poll(names).toEqual(["广州示例家居33公司", "广州示例半导体42公司", "广州示例餐饮连锁28公司"]);
  await button(/^移动 广州示例家居33公司/).focus();
  // Two presses take the visit from first place to third, and the second press works only if the
  // focus has moved along with it.
  for (let presses = 0; presses < 2; presses++) await page.keyboard.press("ArrowDown");
  await expect.poll(names).toEqual(["广州示例半导体42公司", "广州示例餐饮连锁28公司", "广州示例家居33公司"]);
  // The focus stays with the visit, so that the next key moves it on.
  await panel()
    .getByRole("button", { name: /^移动 广州示例家居33公司/ })
    .and(page.locator(":focus"))
    .waitFor();

  const measured = panel().getByText(/^驾车 全程 [\d.]+ 公里 · 约 \d+ 分钟$/);
  await button("生成路线").click();
  await measured.waitFor();
  await button(/^移动 广州示例家居33公司/).focus();
  await page.keyboard.press("ArrowUp");
  // Distance and time belong to one order of stops, so any move must take them away. Moving the
  // visit back doesn't restore them; the route has to be generated again.
  await measured.waitFor({ state: "hidden" });
  await page.keyboard.press("ArrowDown");
  await expect.poll(async () => (await names()).at(-1)).toBe("广州示例家居33公司");
  await button("生成路线").click();
  await measured.waitFor();
  await map().locator(".amap-route polyline").first().waitFor();
  await expect.poll(() => map().locator(".stop-number").allTextContents()).toEqual(["1", "2", "3"]);
});

test("the plan is kept in the knowledge base, and its visits are in the agenda", async () => {
  await button("加入记忆").click();
  await dialog().getByRole("button", { name: "加入记忆" }).click();
  await view().getByText("已存知识库").waitFor();
  const { vaultPath } = await page.evaluate(() => corvantaApi.getLlmWikiSnapshot());
  const folder = join(vaultPath, "55_VisitPlans");
  expect(existsSync(folder)).toBe(true);
  // Only one plan has been saved, so the first entry of the folder is its article.
  const article = readFileSync(join(folder, readdirSync(folder)[0]!), "utf8");
  expect(article).toContain("# 华南拜访");
  // The number comes from the order after the last move, so the article must hold the plan as it
  // now stands.
  expect(article).toContain("3. 广州示例家居33公司");

  await panel().getByText("日程", { exact: true }).click();
  const agenda = page.locator("#field-sales-plugin-panel");
  await agenda.getByText("华南拜访").first().waitFor();
  await agenda.getByText("广州示例家居33公司").first().waitFor();
});
