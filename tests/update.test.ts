/*
 * Asks for an update while a reply is still streaming in another thread. A started application
 * with a practice update is forced past its question, quit, and started again by the same walk.
 * The handoff files found in the walk's data folder show how far the restart has come.
 */
import { globSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import { beginWalk, send, signIn, workbenchOpens } from "./application.ts";

test("an update waits for a turn in another thread, and a forced one leaves the thread usable", async () => {
  const walk = await beginWalk();
  onTestFinished(() => walk.end());
  const handoffs = () => globSync("**/update-restart-handoff.json", { cwd: walk.dataFolder });
  const first = await walk.start({ CORVANTA_PRACTICE_UPDATE: "1" });
  const { page } = first;
  await signIn(page);
  await workbenchOpens(page);
  await page.evaluate(() => corvantaApi.checkForUpdates());
  await page.click("#whats-new-later");

  // The first text is 6,000 times 12 characters, long enough to be still running at the update
  // click; the second answers the message sent after the restart.
  walk.gateway.scriptReplies({ text: Array(6_000).fill("still going "), pauseMs: 100 }, { text: "Back again." });
  await send(page, "A long story");
  await page.getByText("still going").first().waitFor();
  await page.click("#sidebar-new-thread-button");
  await page.click("#sidebar-update-button");
  const question = page.getByRole("dialog").filter({ hasText: "命令或模型请求仍在执行" });
  await question.waitFor();
  // While the question is open, no handoff may exist yet. Forcing the update leaves one behind,
  // and the next start has to use it up.
  expect(handoffs()).toEqual([]);

  await question.getByRole("button", { name: /重启/ }).click();
  await expect.poll(first.output).toContain("would now install");
  await first.quit();
  expect(handoffs()).toHaveLength(1);

  const { page: next } = await walk.start();
  await workbenchOpens(next);
  await expect.poll(handoffs).toEqual([]);
  await next.getByText("A long story").first().click();
  await send(next, "Go on");
  await next.getByText("Back again.").first().waitFor();
});
