import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { EffectiveFieldSalesConfig } from "../../../../shared/field-sales/records.ts";
import { t } from "../texts.ts";

export type AmapKeySource = EffectiveFieldSalesConfig["amapKeySource"] | "relay";

/** The settings with the keys that the map is opened with, which may be lent by the relay. */
export type MapConfig = Omit<EffectiveFieldSalesConfig, "amapKeySource"> & { amapKeySource: AmapKeySource };

export interface ResolvedAmapConfig {
  config: MapConfig;
  source: AmapKeySource;
}

export const hasKeys = ({ amapJsApiKey, amapSecurityCode }: Pick<MapConfig, "amapJsApiKey" | "amapSecurityCode">) =>
  Boolean(amapJsApiKey.trim() && amapSecurityCode.trim());

/** The user's own keys, else those of the relay, else those of the installation. */
export async function resolveAmapRuntimeConfig(
  api: Pick<CorvantaApi, "amapGetJsConfig">,
  config: MapConfig,
): Promise<ResolvedAmapConfig> {
  if (config.amapKeySource === "user" && hasKeys(config)) return { config, source: "user" };
  // A relay that can't be reached lends no keys.
  const answer = await api.amapGetJsConfig().catch(() => null);
  if (answer?.ok) {
    const lent = { amapJsApiKey: answer.jsApiKey, amapSecurityCode: answer.securityJsCode };
    if (hasKeys(lent)) return { config: { ...config, ...lent, amapKeySource: "relay" }, source: "relay" };
  }
  return { config, source: config.amapKeySource === "official" ? "official" : "none" };
}

export class MissingMapKeys extends Error {}

/** Refuses settings with which the map can't be loaded. */
export function checkAmapConfig(config: Pick<MapConfig, "amapJsApiKey" | "amapSecurityCode">): void {
  if (!hasKeys(config)) throw new MissingMapKeys(t("keyMissing"));
}
