/*
 * These browser tests open the account task list from its button and read the rows and the status
 * back from the page. The list is driven by a mocked `history`, whose answers are used up in the
 * order of the calls, so each click that loads has to match the next queued answer. A single test
 * carries one dialog through paging, a late answer, a change of tab and a failure, and later steps
 * rely on what the earlier ones left open.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { VidoraWebJob } from "../../../../shared/media/vidora.ts";
import { mountPromptCorvantaAccountHistory } from "./account-history.ts";
import type { SharedTaskPage } from "./account-sync.ts";

afterEach(() => document.body.replaceChildren());

/**
 * The order and the merging depend on `updatedAt`, so each call names it; `createdAt` is the same
 * for all rows.
 */
const job = (taskId: string, updatedAt: number, changes: Partial<VidoraWebJob> = {}): VidoraWebJob => ({
  ...{ siteId: "production", taskId, kind: "image", status: "running", model: null, createdAt: 1, updatedAt },
  ...changes,
});
const jobs = (rows: VidoraWebJob[], nextCursor: string | null = null): SharedTaskPage => ({
  ...{ ok: true, accountId: "7", siteId: "production", source: "vidora", jobs: rows, nextCursor },
});
const desktop: SharedTaskPage = {
  ...{ ok: true, accountId: "7", siteId: "production", source: "desktop", summaries: [], nextCursor: null },
};

/**
 * Task ids in the order of the page, so a comparison checks the sorting as well as the content.
 */
const shown = () => [...document.querySelectorAll("dialog li")].map((row) => row.querySelector("code")?.textContent);

/** Of an empty list it stands in the list's place. */
const status = () =>
  [...document.querySelectorAll("dialog [role=status]")].map(({ textContent }) => textContent?.trim()).join("");

test("pages join by task, the latest first, and an answer for the other tab is dropped", async () => {
  const history = vi
    .fn()
    .mockResolvedValueOnce(jobs([job("a", 5, { status: "succeeded" }), job("b", 7)], "next"))
    .mockResolvedValueOnce(jobs([job("a", 4), job("c", 6, { kind: "video" })]));
  const host = document.body.appendChild(document.createElement("div"));
  mountPromptCorvantaAccountHistory(host, { history });
  await userEvent.click(page.getByRole("button", { name: "账号任务" }));
  await expect.poll(shown).toEqual(["b", "a"]);
  await userEvent.click(page.getByRole("button", { name: "加载更多" }));
  await expect.poll(shown).toEqual(["b", "c", "a"]);
  expect(history).toHaveBeenLastCalledWith({ limit: 50, cursor: "next" }, "vidora");
  // Four rows arrived, but "a" came twice and counts once.
  await expect.poll(status).toBe("已载入 3 条网页端任务");
  expect(document.querySelector("dialog li:last-of-type")?.textContent).toMatch(/图片 · 图片模型.*生成成功/s);

  // The refresh hangs on this promise while the change of tab starts a newer load.
  const late = Promise.withResolvers<SharedTaskPage>();
  history.mockReturnValueOnce(late.promise).mockResolvedValueOnce(desktop);
  await userEvent.click(page.getByRole("button", { name: "刷新账号任务" }));
  await userEvent.click(page.getByRole("tab", { name: "桌面任务摘要" }));
  await expect.poll(status).toBe("暂无共享桌面任务摘要");
  late.resolve(jobs([job("late", 9)]));
  await late.promise;
  expect(shown()).toEqual([]);

  history.mockRejectedValueOnce(new Error("identity_mismatch"));
  await userEvent.click(page.getByRole("button", { name: "刷新账号任务" }));
  await expect.poll(status).toBe("账号已变化，请关闭后重新打开。");
});
