// What the image studio keeps of its references, characters and favourites beside the panel's state.
import type { CharacterDetail } from "../characters/character-detail.ts";
import type { ReferenceTarget } from "../studio/panel-state.ts";
import type { ReferencePicker } from "./picker/reference-picker.ts";

export interface ImagePicturesState {
  /** What the files of the open file chooser are for. */
  referenceTarget: ReferenceTarget | undefined;
  /** Pictures on their way into a task. */
  referencesUnderWay: number;
  /** Why the last pictures were not added; empty for none. */
  referenceProblem: string;
  promptCorvantaReferencePicker: ReferencePicker | undefined;
  characterDetail: CharacterDetail | undefined;

  // How far the account's list of favourites has been read and saved.
  favoritesStatus: "idle" | "loading" | "ready" | "unavailable";
  favoritesSaving: boolean;
  /** Rises with every load and save, so that only the latest answer counts. */
  favoritesLoadSequence: number;
  /** The opening of the panel for which they were read last. */
  favoritesVisit: number;
}

export const createImagePicturesState = (): ImagePicturesState => ({
  referenceTarget: undefined,
  referencesUnderWay: 0,
  referenceProblem: "",
  promptCorvantaReferencePicker: undefined,
  characterDetail: undefined,
  favoritesStatus: "idle",
  favoritesSaving: false,
  favoritesLoadSequence: 0,
  favoritesVisit: 0,
});

/** For a change of the account: closes what shows its pictures, and drops whatever is under way. */
export function resetImagePictures(state: ImagePicturesState): void {
  state.promptCorvantaReferencePicker?.close();
  state.characterDetail?.close();
  const favoritesLoadSequence = state.favoritesLoadSequence + 1;
  Object.assign(state, createImagePicturesState(), { favoritesLoadSequence });
}
