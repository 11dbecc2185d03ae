/*
 * Names the calls with which a page updates provider and developer settings and tests a provider
 * or a web relay. Building the table sends nothing: each entry holds only a kind and a channel,
 * from which the bridge makes the page's function.
 */
import type { ConnectionTestResult } from "../../shared/providers/connection-test-result.ts";
import type { ProviderConfig, ProviderSettings, WebToolSettings } from "../../shared/providers/provider-settings.ts";
import type { DeveloperSettings } from "../../shared/session/workbench-records.ts";
import { request } from "../members.ts";

/**
 * The types serve only the compiler, so no value is checked on its way through.
 */
export const settingsMembers = {
  updateProviderSettings: request<[settings: ProviderSettings], ProviderSettings>("settings:update-provider-settings"),
  testProviderConnection: request<
    [provider: ProviderConfig, options?: { forceChatProbe?: boolean }],
    ConnectionTestResult
  >("settings:test-provider-connection"),
  testWebRelay: request<[relay: WebToolSettings], ConnectionTestResult>("settings:test-web-relay"),
  updateDeveloperSettings: request<[settings: DeveloperSettings], DeveloperSettings>(
    "settings:update-developer-settings",
  ),
};
