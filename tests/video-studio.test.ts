// The video studio, as someone uses it who orders one film and goes on with the next.
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { refusal } from "../dev/gateway/answer.ts";
import { beginWalk, openApp, signIn, typeInto, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
beforeAll(async () => {
  walk = await beginWalk();
});
afterAll(() => walk.end());

const prompt = (page: Page) => page.getByPlaceholder("描述镜头、主体、动作、场景、光线与节奏");
const film = (page: Page) => page.locator(".status-completed video");

async function openStudio(page: Page): Promise<void> {
  await openApp(page, /Vidora/);
  await page.getByRole("tab", { name: "视频创作" }).click();
}

test("a film is paid for once and found again after a restart, with the next prompt as it was left", async () => {
  const first = await walk.start();
  const { page } = first;
  await signIn(page);
  await openStudio(page);
  await typeInto(page, prompt(page), "黎明时分，海浪涌上黑沙滩");
  // Both buttons of the order are clicked twice on purpose; the count of requests further down
  // shows that this still buys one film.
  await page.getByRole("button", { name: "生成视频" }).dblclick();
  await page.getByRole("alertdialog").getByText("黎明时分").waitFor();
  await page.getByRole("button", { name: "确认生成视频" }).dblclick();

  // The next one is written while the first is made.
  await page.getByRole("button", { name: "新任务" }).and(page.locator(":enabled")).click();
  // This text is not ordered, so it has to live on as a draft while the finished task is opened.
  await typeInto(page, prompt(page), "一只猫头鹰落在屋顶");
  await page.getByRole("button", { name: "任务中心" }).click();
  const task = page.getByRole("dialog").getByText("黎明时分，海浪涌上黑沙滩");
  await page.getByRole("dialog").getByText("成功").first().waitFor();
  await task.click();
  await film(page).waitFor();
  // Opening the finished task puts its own prompt into the field, in place of the unsent draft.
  // The draft must then be reachable through the list, under its text.
  await expect.poll(() => prompt(page).inputValue()).toBe("黎明时分，海浪涌上黑沙滩");

  await page.getByLabel("未生成的视频草稿").selectOption({ label: "一只猫头鹰落在屋顶" });
  await expect.poll(() => prompt(page).inputValue()).toBe("一只猫头鹰落在屋顶");
  // The caret has to stand behind the last character, or the addition would land inside the text.
  // The longer text also tells a draft saved after this edit from the one that the list held.
  await prompt(page).press("Control+End");
  await page.keyboard.type("，雪夜");
  await first.quit();

  const { page: next } = await walk.start();
  await workbenchOpens(next);
  await openStudio(next);
  await expect.poll(() => prompt(next).inputValue()).toBe("一只猫头鹰落在屋顶，雪夜");
  await next.getByRole("tab", { name: "历史记录" }).and(next.locator(":visible")).click();
  await next.getByText("已完成").first().click();
  await film(next).waitFor();
  // The gateway belongs to the walk and outlives the application, so this counts the orders of
  // both runs. It has to come before the refused order below, which goes to the same path.
  expect(walk.gateway.asked.filter(({ method, path }) => method === "POST" && path === "/v1/videos")).toHaveLength(1);

  // A refusal that the user has read here is no news in the list of threads.
  walk.gateway.scriptAnswers("/v1/videos", refusal(402, "insufficient_balance", "No credit"));
  await next.getByRole("button", { name: "新任务" }).and(next.locator(":enabled")).click();
  await typeInto(next, prompt(next), "一列夜行的火车");
  await next.getByRole("button", { name: "生成视频" }).click();
  await next.getByRole("button", { name: "确认生成视频" }).click();
  await next.getByText("余额不足").waitFor();
  await expect.poll(() => next.locator(".thread-row.unread").count()).toBe(0);
});
