import type { CharacterReference, LibraryReference } from "../../shared/media/library.ts";
import type {
  VidoraAccountFavorites,
  VidoraFavoritesChange,
  VidoraHistory,
  VidoraJobs,
  VidoraPageRequest,
} from "../../shared/media/vidora.ts";
import { request } from "../members.ts";

export const vidoraAccountMembers = {
  getVidoraSharedMediaHistory: request<[page?: VidoraPageRequest], VidoraHistory>(
    "vidora-account:get-shared-media-history",
  ),
  getVidoraSharedMediaJobs: request<[page?: VidoraPageRequest], VidoraJobs>("vidora-account:get-shared-media-jobs"),
  getVidoraAccountFavorites: request<[], VidoraAccountFavorites>("vidora-account:get-favorites"),
  setVidoraAccountFavorites: request<[change: VidoraFavoritesChange], VidoraAccountFavorites>(
    "vidora-account:set-favorites",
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
