import { request } from "../members.ts";

export const VIDORA_ACCOUNT_SYNC_CHANNELS = {
  history: "vidora-account:get-shared-media-history",
  jobs: "vidora-account:get-shared-media-jobs",
  getFavorites: "vidora-account:get-favorites",
  setFavorites: "vidora-account:set-favorites",
} as const;

export const PROMPT_CORVANTA_LIBRARY_REFERENCE_CHANNEL = "plugin:materialize-prompt-corvanta-library-reference";
export const PROMPT_CORVANTA_CHARACTER_REFERENCE_CHANNEL = "plugin:materialize-prompt-corvanta-character-reference";

const planned = request<unknown[], unknown>;

export const vidoraAccountMembers = {
  getVidoraSharedMediaHistory: planned(VIDORA_ACCOUNT_SYNC_CHANNELS.history),
  getVidoraSharedMediaJobs: planned(VIDORA_ACCOUNT_SYNC_CHANNELS.jobs),
  getVidoraAccountFavorites: planned(VIDORA_ACCOUNT_SYNC_CHANNELS.getFavorites),
  setVidoraAccountFavorites: planned(VIDORA_ACCOUNT_SYNC_CHANNELS.setFavorites),
  materializePromptCorvantaLibraryReference: planned(PROMPT_CORVANTA_LIBRARY_REFERENCE_CHANNEL),
  materializePromptCorvantaCharacterReference: planned(PROMPT_CORVANTA_CHARACTER_REFERENCE_CHANNEL),
};
