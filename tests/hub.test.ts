// The capability hub: from the catalog to a prompt, and what it says of the services that come later.
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  beginWalk,
  type RunningApplication,
  send,
  signIn,
  typeInto,
  type Walk,
  workbenchOpens,
} from "./application.ts";

/**
 * The tests share one application and run in order. `start` replaces `application` and `page` when
 * a test restarts it, so helpers have to read these variables at the time of the call.
 */
let walk: Walk;
let application: RunningApplication;
let page: Page;

/**
 * The default for `within` is evaluated at each call and so follows a restart. `first()` settles
 * for the first match where several buttons carry the same name, so pass a narrower place when it
 * matters which one is meant.
 */
const button = (name: string, within: Page | Locator = page) =>
  within.getByRole("button", { name, exact: true }).first();
/**
 * Turning the whole request into text lets a test look for a phrase without knowing which message
 * or field holds it.
 */
const lastRequest = () => JSON.stringify(walk.gateway.modelRequests.at(-1));

async function start(): Promise<void> {
  application = await walk.start();
  ({ page } = application);
}

async function openHub(tab: string): Promise<void> {
  await button("技能与应用").click();
  await page.getByRole("tab", { name: tab, exact: true }).click();
}

beforeAll(async () => {
  walk = await beginWalk();
  await start();
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

test("an expert is found and summoned, and answers the prompt that came along", async () => {
  await openHub("专家");
  await typeInto(page, page.getByRole("searchbox", { name: "搜索目录" }), "合同");
  await button("召唤").click();
  await page.locator("#composer-expert").getByText("合同审阅顾问").waitFor();
  // The 80 paragraphs make the conversation much taller than its view. The scrolling test further
  // down needs that height, since it has to be able to stop 300 pixels below the top.
  walk.gateway.scriptReplies({ text: `${"第三条有风险。\n\n".repeat(80)}审阅完毕。` });
  await page.keyboard.press("Enter");
  // The expert's own skill is installed at the first use.
  await button("允许一次").click();
  await page.getByText("审阅完毕。").waitFor();
  await expect.poll(() => page.locator(".thread-expert-author").innerText()).toBe("合同审阅顾问");
});

test("the window's menus open above the hub", async () => {
  await openHub("技能");
  await page.getByRole("menuitem", { name: "帮助", exact: true }).click();
  // This runs in the browser. `elementFromPoint` returns the topmost element at a point 8 pixels
  // inside the right edge, halfway down. If the hub covered the menu, that would be an element of
  // the hub, and `contains` would give false.
  const isOnTop = (entry: Element) => {
    const { right, top, height } = entry.getBoundingClientRect();
    return entry.contains(document.elementFromPoint(right - 8, top + height / 2));
  };
  expect(await page.locator("#app-chrome-menu [role=menuitem]").last().evaluate(isOnTop)).toBe(true);
  await page.keyboard.press("Escape");
  await button("返回会话").click();
});

test("an app opens from the composer's menu, and closing it leads back to the conversation's old place", async () => {
  const conversation = page.locator("#conversation-body");
  const place = () => conversation.evaluate(({ scrollTop }) => scrollTop);
  // A wheel that meets the last step of the view's own glide ends a pixel off.
  await page.locator(".turn-actions > .message-actions").waitFor();
  await expect
    .poll(() => conversation.evaluate((body) => body.scrollHeight - body.clientHeight - body.scrollTop))
    .toBeLessThan(1);
  // The wheel acts on whatever lies under the pointer, so the pointer has to be over the
  // conversation first. The large step up is cut off at 0, and from there 300 down gives an exact
  // place to compare with.
  await conversation.hover();
  await page.mouse.wheel(0, -100_000);
  await expect.poll(place).toBe(0);
  await page.mouse.wheel(0, 300);
  await expect.poll(place).toBe(300);

  await page.click("#composer-attach-button");
  await page.getByRole("menuitem", { name: "技能", exact: true }).click();
  await page.getByText("更多技能").click();
  await page.locator("#capability-hub article", { hasText: "Phone Agent" }).getByText("未包含").waitFor();
  await button("DOZ Ariz", page.locator("#capability-hub")).click();
  await button("返回会话", page.locator(".plugin-panel")).click();
  await page.locator("#composer-input:focus").waitFor();
  // This is read once and not polled: by the time the composer has the focus, the old place must
  // already be restored.
  expect(await place()).toBe(300);
});

test("a skill is made from a draft, switched to explicit for good, and used in a prompt", async () => {
  await openHub("技能");
  await button("管理技能").click();
  await button("创建技能").click();
  // The draft already has content, and the sentence goes after it. The end of this test looks for
  // the same sentence in the model request.
  await page.keyboard.press("ControlOrMeta+End");
  await page.keyboard.type("Always answer in haiku.");
  await button("预览").click();
  await button("保存").click();
  await page.frameLocator(".desktop-dialog iframe").getByRole("button", { name: "确认" }).click();
  const row = () => page.locator('[data-skill-id="personal-skill:my-skill"]');
  const stored = () => page.evaluate(() => corvantaApi.getSkillRegistry());
  // The explicit mode comes last because it is the one that has to survive the restart below. Each
  // click is checked in the stored registry and not just on the button.
  for (const [mode, allowImplicitInvocation] of [
    ["隐式", true],
    ["显式", false],
  ] as const) {
    await button(mode, row()).click();
    await expect
      .poll(async () => (await stored()).skills.find(({ name }) => name === "my-skill"))
      .toMatchObject({ allowImplicitInvocation });
  }

  // Nobody signs in after this second start, so the workbench has to open from what the
  // application kept.
  await application.quit();
  await start();
  await workbenchOpens(page);
  await openHub("技能");
  await typeInto(page, page.getByRole("searchbox", { name: "搜索目录" }), "my-skill");
  await button("my-skill", page.locator("#capability-hub")).click();
  await button("自动调用：关").waitFor();
  await button("在会话中使用").click();
  walk.gateway.scriptReplies({ text: "An old silent pond." });
  await send(page, "describe the pond");
  await page.getByText("An old silent pond.").waitFor();
  expect(lastRequest()).toContain("Always answer in haiku.");
});

test("an MCP server is added once, and the services that come later say so", async () => {
  await button("技能与应用").click();
  await button("返回目录").click();
  await page.getByRole("tab", { name: "连接器" }).click();
  const dialog = page.locator(".connector-dialog");
  // The same address is entered twice. The first time it must become a row of the catalog, the
  // second time the dialog must stay and refuse it.
  for (const outcome of [
    page.locator(".catalog-row code", { hasText: "localhost:3000" }),
    dialog.getByText("已存在使用该地址的连接器。"),
  ]) {
    await button("添加自定义 MCP").click();
    await typeInto(page, dialog.getByLabel("服务地址"), "http://localhost:3000/mcp");
    await page.keyboard.press("Enter");
    await outcome.waitFor();
  }
  // What stands in the field would be asked about.
  await dialog.getByLabel("服务地址").clear();
  await page.locator(".catalog-row", { hasText: "Figma" }).getByText("已配置").waitFor();
  for (const [service, notice] of [
    ["飞书", "CORVANTA_FEISHU_CLIENT"],
    ["企业微信", "写入操作会先提交给你审批"],
  ] as const) {
    // Escape closes the dialog of the round before. In the first round that is the one left over
    // from the refused address, whose field was cleared for this reason.
    await page.keyboard.press("Escape");
    await button(service, page.locator("#capability-hub")).click();
    await dialog.getByText(notice).waitFor();
  }
  await page.keyboard.press("Escape");
  await button("返回会话").click();
});

test("a prompt for Feishu waits in the composer, beside a card that says why", async () => {
  // The count is taken before sending and compared at the end, which shows that the prompt came
  // back to the composer without a request to the model.
  const asked = walk.gateway.modelRequests.length;
  await send(page, "/feishu-doc 总结这篇文档");
  const card = page.getByRole("dialog", { name: "连接飞书后使用文档" });
  await card.getByText("CORVANTA_FEISHU_CLIENT").waitFor();
  await page.keyboard.press("Escape");
  await card.waitFor({ state: "hidden" });
  await expect.poll(() => page.locator("#composer-input:focus").innerText()).toContain("总结这篇文档");
  expect(walk.gateway.modelRequests).toHaveLength(asked);
});

// The interface stays in English afterwards, so a test that looks for Chinese names has to come
// before this one.
test("in English, no expert, skill or app that ships is left in Chinese", async () => {
  // `match` gives null when nothing is found, which becomes an empty list here. Otherwise the list
  // holds the Chinese passages themselves, so a failure names what was left.
  const chineseIn = async (place: string) => (await page.locator(place).innerText()).match(/\p{Script=Han}+/gu) ?? [];
  await page.keyboard.press("ControlOrMeta+,");
  await button("外观与语言").click();
  await page.getByRole("radio", { name: "EN", exact: true }).click();
  await button("Close").click();
  await button("Skills & apps").click();
  await page.getByRole("tab", { name: "Experts" }).click();
  await page.getByRole("searchbox", { name: "Search catalog" }).clear();
  expect(await chineseIn("#capability-hub")).toEqual([]);
  const experts = await page.locator(".catalog-card [data-hub-expert]").all();
  // Without this check an empty list would skip the loop, and the test would pass without having
  // opened a single expert.
  expect(experts).not.toHaveLength(0);
  for (const expert of experts) {
    await expert.click();
    expect(await chineseIn(".expert-dialog")).toEqual([]);
    await button("Close", page.locator(".expert-dialog")).click();
  }
  await page.getByRole("tab", { name: "Skills" }).click();
  await button("Task Planner").waitFor();
  await expect.poll(() => button("Skills and experts").getAttribute("data-documentation-page")).toBe("skills");
  expect(await chineseIn("#capability-hub")).toEqual([]);
  await button("Manage skills").click();
  await page.getByRole("radio", { name: /^Apps/ }).click();
  expect(await chineseIn("#skill-management-dialog")).toEqual([]);
});
