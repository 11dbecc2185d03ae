import { expect, test, vi } from "vitest";
import { page as screen } from "vitest/browser";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { generations } from "../../shell/guards.ts";
import { account, catalog, connection, hostFailure } from "../login/account/accounts.fixture.ts";
import { mountSection } from "../settings-page.fixture.ts";
import { createAccountSettings } from "./account-settings.ts";
import { createModelContextLimitsPanel } from "./context-limits/context-limits-panel.ts";
import { handleDefaultModelPreference, handleRefreshAccountModels } from "./model-changes.ts";

const open = (known: AccountBootstrap, members: Partial<CorvantaApi> = {}) =>
  mountSection((page) => createAccountSettings(page, { openWebsite() {}, signOut() {} }), members, { account: known });
const press = (name: string) => screen.getByRole("button", { name, exact: true }).click();

test("a ninth model stays unchecked, and the default can't be taken out", async () => {
  const ids = [..."abcdefghi"];
  open(
    account({
      catalog: catalog(...ids),
      selectedModelIds: ids.slice(0, 8),
      defaults: { modelId: "a", reasoningEffort: null },
    }),
  );
  await screen.getByText("8/9").click();
  await screen.getByRole("checkbox", { name: "i" }).click();
  await expect.element(screen.getByText("最多只能选择 8 个模型。")).toBeVisible();
  await expect.element(screen.getByRole("checkbox", { name: "i" })).not.toBeChecked();
  await expect.element(screen.getByRole("checkbox", { name: "a" })).toBeDisabled();
});

test("a refused default springs back", async () => {
  open(account(), { setDefaultModelPreference: () => Promise.reject(new Error("refused")) });
  const choice = screen.getByRole("combobox", { name: "默认模型" });
  await choice.selectOptions("two");
  await expect.element(screen.getByText("操作没有完成，请稍后重试。")).toBeVisible();
  await expect.element(choice).toHaveValue("one");
});

test.each([
  ["takes the host's new state", "production", 0, "reauth_required"],
  ["drops the account of another site", "test", 0, "connected"],
  ["changes nothing after another login", "production", 1, "connected"],
] as const)("a failed catalog refresh %s", async (_, siteId, logins, status) => {
  const page = open(account(), {
    refreshAccountModels: () => Promise.reject(hostFailure("invalid_api_key")),
    getAccountBootstrap: async () => account({ connection: connection({ siteId, status: "reauth_required" }) }),
  });
  const refresh = handleRefreshAccountModels(page);
  generations.accountConnectionGeneration += logins;
  await refresh;
  expect(page.state.account?.connection.status).toBe(status);
});

test("a refresh of the usage notices a key that was revoked", async () => {
  const status = "reauth_required";
  open(account(), {
    getAccountUsage: () => Promise.reject(new Error("401")),
    refreshAccountModels: () => Promise.reject(hostFailure("invalid_api_key")),
    getAccountBootstrap: async () => account({ connection: connection({ status }) }),
  });
  const chip = () => document.querySelector("#account-settings-status-chip")?.textContent?.trim();
  expect(chip()).toBe("已连接");
  await screen.getByRole("button", { name: "刷新", exact: true }).click();
  await expect.poll(chip).not.toBe("已连接");
});

test("a default that is confirmed after another login isn't that account's", async () => {
  const saved = Promise.withResolvers<ModelPreference>();
  const page = open(account(), { setDefaultModelPreference: () => saved.promise });
  const change = handleDefaultModelPreference(page, { modelId: "two", reasoningEffort: null });
  generations.accountConnectionGeneration++;
  page.state.account = account({ defaults: { modelId: "other", reasoningEffort: null } });
  saved.resolve({ modelId: "two", reasoningEffort: null });
  await change;
  expect([page.state.account.defaults?.modelId, page.state.accountDefaultPending]).toEqual(["other", false]);
});

test("bars go by the quota where there is no amount, and equal models by their id", () => {
  const known = account();
  const models = ["b", "a"].map((modelId) => ({ modelId, amount: null, quota: 20, tokens: 0, requests: 1 }));
  const hourlyBuckets = known.usage.hourlyBuckets.with(0, { ...known.usage.hourlyBuckets[0]!, quota: 40, models });
  open({ ...known, usage: { ...known.usage, status: "available", coverage: "complete", hourlyBuckets } });
  const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
  expect(all(".usage-stack > span").map(({ style }) => style.height)).toEqual(["50%", "50%"]);
  expect(all("#account-usage-chart-legend li").map(({ textContent }) => textContent)).toEqual(["a", "b"]);
});

test("a window of 150K opens as custom, refuses what is out of range, and isn't stored once it is the default", async () => {
  const save = vi.fn(async () => ({}));
  const root = document.createElement("div");
  document.body.replaceChildren(root);
  createModelContextLimitsPanel(root, { save }).render([{ id: "one", displayName: "One" }], {
    one: { contextWindow: 150_000 },
  });
  await press("编辑");
  await expect.element(screen.getByRole("spinbutton")).toHaveValue(150);
  await screen.getByRole("spinbutton").fill("4001");
  await press("保存");
  await expect.element(screen.getByText("窗口大小要在 8K 到 4000K 之间。")).toBeVisible();
  await expect.element(screen.getByRole("spinbutton")).toHaveValue(150);

  await press("272K（默认）");
  await press("保存");
  await expect.element(screen.getByText("One 与默认值相同，没有单独保存。")).toBeVisible();
  expect(save).toHaveBeenCalledExactlyOnceWith({});
});
