import type { ConnectionReport } from "../../shared/providers/connection-report.ts";
import type { ProviderConfig, ProviderSettings } from "../../shared/providers/provider-settings.ts";
import type { DeveloperSettings } from "../../shared/session/workbench-records.ts";
import { request } from "../members.ts";

export const settingsMembers = {
  updateProviderSettings: request<[settings: ProviderSettings], ProviderSettings>("settings:update-provider-settings"),
  testProviderConnection: request<[provider: ProviderConfig, options?: { forceChatProbe?: boolean }], ConnectionReport>(
    "settings:test-provider-connection",
  ),
  testWebRelay: request<[settings: ProviderSettings], ConnectionReport>("settings:test-web-relay"),
  updateDeveloperSettings: request<[settings: DeveloperSettings], DeveloperSettings>(
    "settings:update-developer-settings",
  ),
};
