/*
 * Drives the provider, relay and MCP forms in a browser with mocked host calls. Most of the cases
 * are about timing: a promise is held open while the user goes on, then settled, and the test
 * checks that neither saved settings nor typed text is lost and that a late result isn't shown in
 * the wrong place. The last table checks the wording of connection results without mounting a
 * form.
 */
import { html } from "lit-html";
import { expect, test, vi } from "vitest";
import { page as screen } from "vitest/browser";
import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import type { McpServerEntry } from "../../../shared/session/workbench-records.ts";
import { state } from "../../shell/state.ts";
import { refreshAfterChange } from "../../shell/threads/bootstrap-refresh.ts";
import { mountSection } from "../settings-page.fixture.ts";
import { formatConnectionTestMessage } from "./connection-message.ts";
import { createMcpForm } from "./mcp-form.ts";
import { createProviderForm } from "./provider-form.ts";
import { createRelayForm } from "./relay-form.ts";

const unbound = { providerId: null, model: "" };
/**
 * The plain base for the expected values. The credential reference and the header choice are added
 * only in the settings below, so a test can tell what was carried over and what was dropped.
 */
const provider = { id: "own", kind: "anthropic", name: "Own", baseUrl: "", apiKey: "", model: "one", enabled: false };
const providerSettings: ProviderSettings = {
  activeProviderId: "own",
  providers: [{ ...provider, credentialRef: "stored", anthropicAuthHeader: "bearer" }],
  modelBindings: { reasoning: unbound, vision: unbound, embedding: unbound },
  toolBindings: { webSearch: { providerId: null, backend: "zai-web-tools", enabled: true } },
  webTools: { enabled: false, relayBaseUrl: "" },
};

test("a provider save beside a relay save keeps both, and a failed check is no failed save", async () => {
  // Keeps both writes open until the two save buttons have been pressed, so that the saves
  // overlap.
  const host = Promise.withResolvers<void>();
  // Answers with exactly what it was sent. A write built on outdated settings would therefore undo
  // the other one, and the checks below would see it.
  const updateProviderSettings = vi.fn((settings: ProviderSettings) => host.promise.then(() => settings));
  const { state } = mountSection(
    (page) => {
      // Created once for the mounted page, as the forms keep their edits in closures.
      const forms = [createProviderForm(page), createRelayForm(page)];
      return () => html`${forms.map((form) => form())}`;
    },
    { updateProviderSettings, testProviderConnection: async () => ({ ok: false, statusCode: 401, latencyMs: 3 }) },
    { providerSettings },
  );
  await screen.getByRole("switch", { name: "启用中转" }).click();
  await screen.getByRole("button", { name: "保存", exact: true }).click();
  await screen.getByRole("radio", { name: "OpenAI 协议" }).click();
  await screen.getByRole("button", { name: "保存服务商" }).click();
  host.resolve();

  // Status 401 comes from the check after the save, and the line says both: saved, but not
  // verified.
  await expect.element(screen.getByText("已保存，但连接验证未通过：✗ 401 — 检查 API key")).toBeVisible();
  expect(state.providerSettings?.webTools.enabled).toBe(true);
  // The strict comparison also fails on a property that is present but undefined, so it proves
  // that `anthropicAuthHeader` is gone after the switch to the OpenAI protocol. The empty model
  // names have to be there as strings.
  expect(state.providerSettings?.providers).toStrictEqual([
    {
      ...provider,
      kind: "openai-compatible",
      enabled: true,
      credentialRef: "stored",
      visionModel: "",
      embeddingModel: "",
    },
  ]);
  // The failed check leaves no page error behind, and the status still tells of a successful save.
  expect([state.lastError, state.settingsSaveStatus]).toEqual([null, "Provider settings saved."]);
});

test("a provider that is chosen again after the account has its vision model", async () => {
  // The id matters: once the account is the active provider, the form falls back to the provider
  // with this id.
  const own = { ...provider, id: "provider-openai-compatible", kind: "openai-compatible" };
  const account = { ...provider, id: "account-velmora", name: "Velmora", model: "paid" };
  const { state } = mountSection(
    createProviderForm,
    {
      updateProviderSettings: async (settings: ProviderSettings) => settings,
      testProviderConnection: async () => ({ ok: true, statusCode: 200, latencyMs: 3 }),
    },
    { providerSettings: { ...providerSettings, activeProviderId: own.id, providers: [own, account] } },
  );
  const vision = () => state.providerSettings?.modelBindings.vision.model;
  const save = screen.getByRole("button", { name: "保存服务商" });
  await screen.getByRole("textbox", { name: "视觉模型" }).fill("sees");
  await save.click();
  // Moves the vision route to the account's model, "paid". Nothing is typed after this, so the
  // second save can only get "sees" from the provider's own stored `visionModel`.
  await screen.getByRole("button", { name: "改用账户" }).click();
  // Polls because the click returns before the write has finished.
  await expect.poll(vision).toBe("paid");
  await save.click();
  await expect.poll(vision).toBe("sees");
});

test("a vision model that was left empty stays so, though the host binds the reasoning model", async () => {
  const { state } = mountSection(
    createProviderForm,
    {
      // A host that binds the reasoning model for vision, whatever it was sent. The binding
      // becomes "one", while the provider itself still stores an empty vision model, and the field
      // must show the latter.
      async updateProviderSettings({ modelBindings, ...settings }: ProviderSettings): Promise<ProviderSettings> {
        return { ...settings, modelBindings: { ...modelBindings, vision: modelBindings.reasoning } };
      },
      testProviderConnection: async () => ({ ok: true, statusCode: 200, latencyMs: 3 }),
    },
    { providerSettings },
  );
  await screen.getByRole("button", { name: "保存服务商" }).click();
  await expect.poll(() => state.providerSettings?.modelBindings.vision.model).toBe("one");
  await expect.element(screen.getByRole("textbox", { name: "视觉模型" })).toHaveValue("");
});

test("a check's result isn't shown beneath another provider", async () => {
  const check = Promise.withResolvers<{ ok: boolean; statusCode: number; latencyMs: number }>();
  // A second provider is needed so that the user has somewhere to go while the check is pending.
  const providers = [...providerSettings.providers, { ...provider, id: "other", name: "Other" }];
  mountSection(
    createProviderForm,
    { testProviderConnection: () => check.promise },
    { providerSettings: { ...providerSettings, providers } },
  );
  const button = screen.getByRole("button", { name: "测试连接" });
  await button.click();
  await screen.getByRole("combobox").selectOptions("Other");
  check.resolve({ ok: true, statusCode: 204, latencyMs: 7 });
  // The button is released even when a result is discarded. Waiting for that shows that the answer
  // has been dealt with; looking at the empty status earlier would prove nothing.
  await expect.element(button).toBeEnabled();
  expect(screen.getByRole("status").element().textContent).toBe("");
});

test("what is typed into an MCP server during a save stays", async () => {
  const saved = Promise.withResolvers<void>();
  // Holds just the fields that the form reads, hence the cast.
  const server = { id: "own", name: "", transport: "stdio", command: "", args: [], url: "", notes: "", enabled: false };
  const mcpRegistry = { servers: [server as unknown as McpServerEntry], lastUpdatedAt: "" };
  mountSection(
    createMcpForm,
    { updateMcpRegistry: ({ servers }) => saved.promise.then(() => ({ ...mcpRegistry, servers })) },
    { mcpRegistry },
  );
  const command = screen.getByRole("textbox", { name: "命令" });
  await command.fill("npx");
  await screen.getByRole("button", { name: "保存", exact: true }).click();
  // Typed while the write is still pending, which gives the form a new `edits` object. The
  // finished save must not clear that one.
  await command.fill("npx server");
  saved.resolve();
  await expect.poll(() => state.settingsSaveStatus).toBe("MCP registry saved.");
  await expect.element(command).toHaveValue("npx server");
});

test("settings that were saved aren't reported as refused when only the workbench can't be read again", async () => {
  const getBootstrapData = () => Promise.reject(new Error("busy"));
  const updateProviderSettings = async (settings: ProviderSettings) => settings;
  const page = mountSection(createRelayForm, { getBootstrapData, updateProviderSettings }, { providerSettings });
  // Puts the workbench refresh under test in place on the page, so the rejected `getBootstrapData`
  // comes up after the settings were written.
  page.refreshWorkbench = refreshAfterChange;
  await screen.getByRole("button", { name: "保存", exact: true }).click();
  await expect.element(screen.getByText("已保存")).toBeVisible();
  // The error names the refresh, not the save, and the form still says that the settings were
  // saved.
  expect(page.state.lastError?.lead).toBe("Failed to refresh the thread list");
});

// `ok` is false in each row, so the tick for 204 comes from the status code alone. A recognized
// mistake outranks even a 200, and an unknown error text is replaced by the general network
// message, so nothing of it reaches the screen.
test.each([
  [{ statusCode: 204 }, "✓ 204 成功（7ms）"],
  [{ statusCode: 404 }, "✗ 404 — 检查 baseUrl/协议"],
  [{ statusCode: 200, mistaken: "web_page" as const }, "✗ 模型的接口地址返回的是一个网页"],
  [{ error: "timeout" }, "✗ 超时"],
  [{ error: "refused sk-secret" }, "✗ 网络错误"],
])("%j reads %s", (found, line) => {
  expect(formatConnectionTestMessage({ ok: false, latencyMs: 7, ...found })).toBe(line);
});
