/*
 * Offers a page the account's shared media history, jobs and favorites, and in a second table the
 * calls that fetch a library or character picture as a reference. The page argument of history and
 * jobs may be left out, and then the host receives no argument at all.
 */
import type { CharacterReference, LibraryReference } from "../../shared/media/library.ts";
import type {
  VidoraAccountFavorites,
  VidoraFavoritesChange,
  VidoraHistory,
  VidoraJobs,
  VidoraPageRequest,
} from "../../shared/media/vidora.ts";
import { request } from "../members.ts";

/**
 * These strings are what travels to the host, while the keys are used only in this file.
 */
const VIDORA_ACCOUNT_SYNC_CHANNELS = {
  history: "vidora-account:get-shared-media-history",
  jobs: "vidora-account:get-shared-media-jobs",
  getFavorites: "vidora-account:get-favorites",
  setFavorites: "vidora-account:set-favorites",
};

/**
 * A change of favorites goes out as a change record, but the answer has the same type as a fresh
 * read.
 */
export const vidoraAccountMembers = {
  getVidoraSharedMediaHistory: request<[page?: VidoraPageRequest], VidoraHistory>(VIDORA_ACCOUNT_SYNC_CHANNELS.history),
  getVidoraSharedMediaJobs: request<[page?: VidoraPageRequest], VidoraJobs>(VIDORA_ACCOUNT_SYNC_CHANNELS.jobs),
  getVidoraAccountFavorites: request<[], VidoraAccountFavorites>(VIDORA_ACCOUNT_SYNC_CHANNELS.getFavorites),
  setVidoraAccountFavorites: request<[change: VidoraFavoritesChange], VidoraAccountFavorites>(
    VIDORA_ACCOUNT_SYNC_CHANNELS.setFavorites,
  ),
};

/** Each turns a ready-made picture into a local file. */
export const mediaReferenceMembers = {
  materializePromptCorvantaLibraryReference: request<[favorite: { slug: string }], LibraryReference>(
    "plugin:materialize-prompt-corvanta-library-reference",
  ),
  materializePromptCorvantaCharacterReference: request<[character: { characterId: string }], CharacterReference>(
    "plugin:materialize-prompt-corvanta-character-reference",
  ),
};
