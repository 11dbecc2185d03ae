export { velmoraProviderForSite } from "./media-execution/host-media.ts";
export {
  connectAccount,
  disconnectAccount,
  getAccountBootstrap,
  getAccountUsage,
  refreshAccountModels,
  replaceAccountCredential,
  setAccountModelSelection,
} from "./routing/account-operations.ts";
export { resolveFrozenProviderRoute } from "./routing/frozen-route.ts";
export { assertVelmoraLlmRoute } from "./routing/language-models.ts";
export { accountOpenAIWire, resolveSessionAccountModelOptions } from "./routing/model-options.ts";
export { setDefaultModelPreference, setSessionModelPreference } from "./routing/model-preference.ts";
export { projectVelmoraProvider } from "./routing/provider-projection.ts";
export { updateDeveloperSettings, updateProviderSettings } from "./routing/settings-operations.ts";
