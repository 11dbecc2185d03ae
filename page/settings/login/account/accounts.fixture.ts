/*
 * Builds account records for the tests, by default a connected account with two models, both
 * selected. Each builder returns a new object, so a test can change its own without touching
 * another's.
 */
import { accountErrorMarker } from "../../../../shared/account/account-errors.ts";
import type { AccountBootstrap, VelmoraAccountSnapshot } from "../../../../shared/account/account-records.ts";
import type { VelmoraCatalog } from "../../../../shared/account/model-catalog.ts";
import { unavailableAccountUsageSnapshot } from "../../../shell/start/account-usage.ts";

/**
 * The changes come last and win. Nothing is derived from them: `modelCount` stays 2 unless a test
 * changes it as well.
 */
export const connection = (changes: Partial<VelmoraAccountSnapshot> = {}): VelmoraAccountSnapshot => ({
  status: "connected",
  provider: "velmora",
  displayName: "Velmora",
  authType: "api-key",
  siteId: "production",
  keyHint: "-key",
  baseUrl: "https://gateway.example",
  connectedAt: "2026-01-05T09:00:00.000Z",
  lastValidatedAt: "2026-01-05T09:00:00.000Z",
  lastCatalogRefreshAt: "2026-01-05T09:00:00.000Z",
  catalogSource: "remote",
  modelCount: 2,
  error: null,
  ...changes,
});

/**
 * `catalog("one", "two")` has the revision "one,two" and two entries, both eligible for the
 * composer, which lets them survive in an edited model list.
 */
export const catalog = (...ids: string[]): VelmoraCatalog => ({
  revision: ids.join(),
  source: "remote",
  fetchedAt: "2026-01-05T09:00:00.000Z",
  entries: ids.map((id) => ({
    id,
    displayName: id,
    family: "other",
    owner: null,
    endpointTypes: ["openai"],
    modality: "text",
    composerEligible: true,
    featuredRank: null,
    supportedReasoningEfforts: [],
  })),
});

/**
 * Changes replace whole members and aren't merged into them, so a test that wants another status
 * passes a full `connection({ status })`.
 */
export const account = (changes: Partial<AccountBootstrap> = {}): AccountBootstrap => ({
  connection: connection(),
  catalog: catalog("one", "two"),
  defaults: { modelId: "one", reasoningEffort: null },
  selectedModelIds: ["one", "two"],
  usage: unavailableAccountUsageSnapshot(),
  ...changes,
});

/** A failure of the host as it arrives in the page. */
export const hostFailure = (code: string) =>
  new Error(`Error invoking remote method 'account:connect-account': Error: ${accountErrorMarker}{"code":"${code}"}`);
