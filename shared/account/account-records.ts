import type { AccountConnectionError } from "./account-errors.ts";
import type { VelmoraCatalog } from "./model-catalog.ts";
import type { ModelPreference } from "./model-preference.ts";
import type { VelmoraSiteId } from "./sites.ts";
import type { VelmoraUsageSnapshot } from "./usage.ts";

/** The ids of the models that a key can use. */
export interface VelmoraCapabilities {
  siteId: VelmoraSiteId;
  checkedAt: string;
  llm: string[];
  image: string[];
  video: string[];
  unsupportedMedia: string[];
}

export type AccountStatus =
  | "unconfigured"
  | "connected"
  /** Restored from what is stored, or kept while the gateway can't be reached. */
  | "offline_cached"
  | "reauth_required"
  | "secure_storage_unavailable";

export interface VelmoraAccountSnapshot {
  /** This and the capabilities are absent in an account that was never connected. */
  siteId?: VelmoraSiteId;
  capabilities?: VelmoraCapabilities;
  status: AccountStatus;
  provider: "velmora";
  displayName: "Velmora";
  authType: "api-key";
  /** The last four characters of the key. */
  keyHint: string | null;
  baseUrl: string;
  connectedAt: string | null;
  lastValidatedAt: string | null;
  lastCatalogRefreshAt: string | null;
  catalogSource: "remote" | "cache" | "none";
  modelCount: number;
  error: AccountConnectionError | null;
}

/** All that the page shows of the account. */
export interface AccountBootstrap {
  connection: VelmoraAccountSnapshot;
  catalog: VelmoraCatalog | null;
  defaults: ModelPreference | null;
  selectedModelIds: string[];
  usage: VelmoraUsageSnapshot;
}
