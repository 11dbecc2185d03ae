import { html } from "lit-html";
import { expect, test, vi } from "vitest";
import { page as screen } from "vitest/browser";
import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { mountSection } from "../settings-page.fixture.ts";
import { formatConnectionTestMessage } from "./connection-message.ts";
import { createProviderForm } from "./provider-form.ts";
import { createRelayForm } from "./relay-form.ts";

const unbound = { providerId: null, model: "" };
const provider = { id: "own", kind: "anthropic", name: "Own", baseUrl: "", apiKey: "", model: "one", enabled: false };
const providerSettings: ProviderSettings = {
  activeProviderId: "own",
  providers: [{ ...provider, credentialRef: "stored", anthropicAuthHeader: "bearer" }],
  modelBindings: { reasoning: unbound, vision: unbound, embedding: unbound },
  toolBindings: { webSearch: { providerId: null, backend: "zai-web-tools", enabled: true } },
  webTools: { enabled: false, relayBaseUrl: "" },
};

test("a provider save beside a relay save keeps both, and a failed check is no failed save", async () => {
  const host = Promise.withResolvers<void>();
  const updateProviderSettings = vi.fn((settings: ProviderSettings) => host.promise.then(() => settings));
  const { state } = mountSection(
    (page) => {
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

  await expect.element(screen.getByText("已保存，但连接验证未通过：✗ 401 — 检查 API key")).toBeVisible();
  expect(state.providerSettings?.webTools.enabled).toBe(true);
  expect(state.providerSettings?.providers).toStrictEqual([
    { ...provider, kind: "openai-compatible", enabled: true, credentialRef: "stored" },
  ]);
  expect([state.lastError, state.settingsSaveStatus]).toEqual([null, "Provider settings saved."]);
});

test.each([
  [{ statusCode: 204 }, "✓ 204 成功（7ms）"],
  [{ statusCode: 404 }, "✗ 404 — 检查 baseUrl/协议"],
  [{ error: "timeout" }, "✗ 超时"],
  [{ error: "refused sk-secret" }, "✗ 网络错误"],
])("%j reads %s", (found, line) => {
  expect(formatConnectionTestMessage({ ok: false, latencyMs: 7, ...found })).toBe(line);
});
