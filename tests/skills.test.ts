/*
 * Brings a skill into a turn in two ways, through an expert from the hub and through an import
 * from a folder. The replies are scripted and prove little by themselves. What counts is the last
 * request to the model, which must contain something of the skill. Both tests share one window,
 * and the second starts a new thread for its turn.
 */
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { skillText } from "../host/skills/skills.fixture.ts";
import { folderWith } from "../host/test-folder.fixture.ts";
import { beginWalk, send, signIn, typeInto, type Walk, workbenchOpens } from "./application.ts";

let walk: Walk;
let page: Page;

beforeAll(async () => {
  walk = await beginWalk();
  page = (await walk.start()).page;
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

/**
 * Several buttons may bear the same name, and Playwright refuses to click when more than one
 * matches, so the first is taken.
 */
const press = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).first().click();
const said = (text: string) => page.locator("#message-stream").getByText(text).waitFor();
/**
 * The request as one JSON text, so a phrase is found wherever it stands. Quotes and line breaks
 * are escaped in it, so search for phrases without them.
 */
const lastRequest = () => JSON.stringify(walk.gateway.modelRequests.at(-1));

async function openHub(tab: "experts" | "skills"): Promise<void> {
  await press("技能与应用");
  await page.click(`#hub-tab-${tab}`);
}

test("an expert's turn installs its skill after one approval and goes on", async () => {
  await openHub("experts");
  await press(/合同审阅顾问/);
  await press("召唤专家");
  walk.gateway.scriptReplies({ text: "有三处风险。" });
  await send(page, "合同在附件里。");
  // The turn stops at this approval, which has to name the skill. The reply comes after it is
  // given.
  await page.locator("#permission-approval").getByText("corvanta.expert.contract-review").waitFor();
  await press("允许一次");
  await said("有三处风险。");
  // The path belongs to the skill, so its contents were told to the model within the same turn.
  expect(lastRequest()).toContain("references/clause-checklist.md");
});

test("a skill is imported from a folder through the host's dialogs, and used in a turn", async () => {
  const source = folderWith({ "SKILL.md": skillText("先写结论。") }, join(walk.dataFolder, "周报"));
  const hostDialog = page.frameLocator(".desktop-dialog iframe");
  await openHub("skills");
  await press("管理技能");
  await press("导入");
  await page.getByText("从文件夹导入").click();
  await typeInto(page, hostDialog.getByLabel("位置"), source);
  await hostDialog.getByRole("button", { name: "打开" }).click();
  await press("保存");
  // A second dialog of the host, after the one that chose the folder. The skill is installed once
  // it is confirmed.
  await hostDialog.getByRole("button", { name: "确认" }).click();
  await page.locator("#skill-install-dialog").waitFor({ state: "hidden" });
  await page.keyboard.press("Escape");

  await page.click("#sidebar-new-thread-button");
  walk.gateway.scriptReplies({ text: "周报写好了。" });
  // "$report" calls the imported skill by name, and its instructions must then be part of the
  // request.
  await send(page, "$report 本周");
  await said("周报写好了。");
  expect(lastRequest()).toContain("先写结论。");
});
