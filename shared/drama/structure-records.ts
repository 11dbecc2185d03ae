/** The story bible of a project or of one episode. */
export interface PromptCorvantaDramaStructure {
  schemaVersion: 1;
  story: DramaStory;
  /**
   * An episode's own structure replaces the project's whole in `episodeStructure`; nothing is
   * merged. An episode structure with an empty list here therefore has no characters, even if the
   * project's structure lists some.
   */
  characters: DramaCharacter[];
  locations: DramaLocation[];
  styles: DramaStyle[];
  scenes: DramaScene[];
}

export interface DramaStory {
  id: string;
  title: string;
  logline: string;
  genre: string;
  tone: string;
  episodeCount: number;
  /** From 1. */
  currentEpisode: number;
  /**
   * Plain strings: the types don't tie these ids to entries of `characters`, so removing a
   * character leaves its id here until it is taken out too.
   */
  characterIds: string[];
  locationIds: string[];
  styleIds: string[];
  continuityRules: string[];
}

/** `referenceAssetIds` name asset revisions, or assets whatever their revision. */
export interface DramaCharacter {
  id: string;
  name: string;
  role?: string;
  appearance: string;
  wardrobe: string;
  constraints: string[];
  referenceAssetIds: string[];
  voiceProfile?: string;
}

export interface DramaLocation {
  id: string;
  name: string;
  description: string;
  visualAnchors: string[];
  referenceAssetIds: string[];
  continuityRules: string[];
}

export interface DramaStyle {
  id: string;
  name: string;
  visualStyle: string;
  colorPalette: string[];
  lighting: string;
  mood: string;
  negativePrompts: string[];
  referenceAssetIds: string[];
}

export interface DramaScene {
  id: string;
  episodeId: string;
  /** From 1. */
  sceneNumber: number;
  title: string;
  locationId: string;
  timeOfDay?: string;
  storyBeat: string;
  characterIds: string[];
  /**
   * `shotsOfEpisode` takes membership and playing order from the episode's `shotIds`, so a change
   * here alone moves no shot.
   */
  shotIds: string[];
  mood?: string;
  continuityWarnings: string[];
}
