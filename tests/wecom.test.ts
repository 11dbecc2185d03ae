import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { companyIn } from "../dev/wecom/company.ts";
import {
  resolveDevelopmentDataOverridePaths,
  resolveDevelopmentProfileKey,
} from "../host/shell/development-profile.ts";
import {
  beginWalk,
  openFolder,
  type RunningApplication,
  send,
  signIn,
  type Walk,
  workbenchOpens,
} from "./application.ts";
import { replaceSystemBrowser } from "./system-browser.ts";

let walk: Walk;
let application: RunningApplication;
let browser: ReturnType<typeof replaceSystemBrowser>;
let company: ReturnType<typeof companyIn>;

/**
 * Used again after the restart, so that both runs get the same environment; the browser must have
 * been replaced before.
 */
async function start(): Promise<void> {
  application = await walk.start({ CORVANTA_PRACTICE: "1", CORVANTA_WECOM_CLIENT: "", PATH: browser.PATH });
}

beforeAll(async () => {
  walk = await beginWalk();
  browser = replaceSystemBrowser(walk.dataFolder);
  const profile = resolveDevelopmentProfileKey({ appRoot: join(import.meta.dirname, "..") });
  const { localAppRoot } = resolveDevelopmentDataOverridePaths(walk.dataFolder, profile);
  // The path is worked out with the host's own functions, so the test and the application meet in
  // the same folder.
  company = companyIn(join(localAppRoot, "practice", "wecom"));
  await start();
  await signIn(application.page);
  await workbenchOpens(application.page);
  await openFolder(application.page, join(walk.dataFolder, "工作"));
});
afterAll(() => walk.end());

/**
 * Reads the page at each call and therefore follows the application through its restart.
 */
const shows = (text: string) =>
  application.page.getByText(text).filter({ visible: true }).first().waitFor({ timeout: 60_000 });

async function allow(text: string): Promise<void> {
  // Waiting for the card's text first keeps the click from answering an earlier card.
  await shows(text);
  await application.page.getByRole("button", { name: "允许一次" }).click();
}

test("WeCom is connected from the hub", async () => {
  const { page } = application;
  // Holds the connection at the scan, so the request to scan can be seen before it is granted
  // below.
  company.change({ scanned: false });
  await page.click("#sidebar-skills-apps-button");
  await page.getByRole("tab", { name: "连接器" }).click();
  await page.click("[data-connector=wecom]");
  await page.click("[data-action=connect-wecom]");
  expect(await browser.openedAddress()).toContain("/ai/qc/gen");
  await shows("请在官方页面完成扫码授权");
  company.change({ scanned: true });
  await shows("练习账号 · 练习机器人");
  await page.click("[data-action=use-wecom-docs]");
});

test("a to-do is deleted after one grant and one approval, and waits for its right across a restart", async () => {
  await send(application.page, "删除企业微信里的第一条待办");
  await allow("本轮要查看你的企业微信数据");
  await shows("涉及对象：练习：提交季度报销");
  // The right is withdrawn between the card and its approval, so the deletion is approved but
  // cannot be carried out.
  company.change({ withoutRight: ["todo"] });
  await allow("涉及对象：练习：提交季度报销");
  await shows("待办能力尚未授权");
  await application.quit();
  // Both to-dos are still there, so the later drop to one is the work of the second run.
  expect(company.read().todos).toHaveLength(2);

  await start();
  await shows("需要企业微信授权");
  // Giving the right back is enough: the approved deletion goes on without a new message or card.
  company.change({ withoutRight: [] });
  await shows("已删除待办");
  expect(company.read().todos).toHaveLength(1);
});

test("a to-do that changed behind its card is not deleted", async () => {
  await send(application.page, "再删除一条企业微信待办");
  await allow("本轮要查看你的企业微信数据");
  await shows("涉及对象：练习：回复供应商报价");
  // The entry changes after the card has shown its old title, so the approval no longer fits what
  // would be deleted.
  company.change({ todos: [{ todo_id: "td-2", title: "别人改过了", status: "proceed" }] });
  await allow("涉及对象：练习：回复供应商报价");
  await shows("目标或内容已变化");
  expect(company.read().todos).toHaveLength(1);
});
