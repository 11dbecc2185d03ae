/*
 * Checks the structure of a drama: a story with its characters, locations, styles and scenes.
 * Tables of field checks settle the form of each part, one parser per part. `checkRelations` then
 * works on the finished whole, because an id can be looked up only once the lists are parsed.
 * Other parts of the project are not at hand here, so ids of episodes, shots and reference assets
 * are checked for form alone.
 */
import type {
  DramaCharacter,
  DramaLocation,
  DramaScene,
  DramaStory,
  DramaStyle,
  PromptCorvantaDramaStructure,
} from "../../../../shared/drama/structure-records.ts";
import { isCount } from "../../../../shared/rules.ts";
import {
  type Check,
  exactKeys,
  identifier,
  idsOf,
  listOf,
  members,
  optionalMembers,
  references,
  text,
  textList,
  withUniqueIds,
} from "./field-checks.ts";

/**
 * Counts from 1, so 0 is refused along with fractions and negative numbers.
 */
export const ordinal: Check<number> = (value, label) => {
  if (!isCount(value) || value < 1) throw new Error(`${label} must be a whole number of at least 1`);
  return value;
};

/**
 * Two steps: the value must first be a list of texts, then each text must be an identifier. An
 * empty list has nothing to fail in the second step.
 */
const identifierList: Check<string[]> = (value, label) => textList(value, label).map((id) => identifier(id, label));

/**
 * Kept apart from `story`, which spreads it in, so that `parseStory` can read these two as numbers
 * and compare them first.
 */
const numbers = { episodeCount: ordinal, currentEpisode: ordinal };

const story = {
  id: identifier,
  title: text,
  logline: text,
  genre: text,
  tone: text,
  ...numbers,
  characterIds: identifierList,
  locationIds: identifierList,
  styleIds: identifierList,
  continuityRules: textList,
};

const characterMembers = {
  id: identifier,
  name: text,
  appearance: text,
  wardrobe: text,
  constraints: textList,
  referenceAssetIds: identifierList,
};
const optionalOfCharacter = { role: text, voiceProfile: text };

const locationMembers = {
  id: identifier,
  name: text,
  description: text,
  visualAnchors: textList,
  referenceAssetIds: identifierList,
  continuityRules: textList,
};

const styleMembers = {
  id: identifier,
  name: text,
  visualStyle: text,
  colorPalette: textList,
  lighting: text,
  mood: text,
  negativePrompts: textList,
  referenceAssetIds: identifierList,
};

const sceneMembers = {
  id: identifier,
  episodeId: identifier,
  sceneNumber: ordinal,
  title: text,
  locationId: identifier,
  storyBeat: text,
  characterIds: identifierList,
  shotIds: identifierList,
  continuityWarnings: textList,
};
const optionalOfScene = { timeOfDay: text, mood: text };

export function parsePromptCorvantaDramaStructure(value: unknown): PromptCorvantaDramaStructure {
  const keys = ["schemaVersion", "story", "characters", "locations", "styles", "scenes"];
  const fields = exactKeys(value, "structure", keys);
  // Checked ahead of the parts, so that a structure of another version is reported as such and not
  // by some field that differs.
  if (fields.schemaVersion !== 1) throw new Error("schemaVersion must be 1");
  const structure: PromptCorvantaDramaStructure = {
    schemaVersion: 1,
    story: parseStory(fields.story),
    characters: listOf(parseCharacter)(fields.characters, "characters"),
    locations: listOf(parseLocation)(fields.locations, "locations"),
    styles: listOf(parseStyle)(fields.styles, "styles"),
    scenes: listOf(parseScene)(fields.scenes, "scenes"),
  };
  checkRelations(structure);
  return structure;
}

function checkRelations({ story, characters, locations, styles, scenes }: PromptCorvantaDramaStructure): void {
  // Unique ids come first: the sets built below would quietly merge two entries with the same id,
  // and a reference to it would be ambiguous. The property names serve as labels, so a repeat
  // among the characters is reported under "characters". The type argument gives the differing
  // lists the one thing they share, an id.
  for (const [label, entries] of Object.entries({ characters, locations, styles, scenes }))
    withUniqueIds<{ id: string }>(entries, label);
  const [characterIds, locationIds] = [idsOf(characters), idsOf(locations)];
  references(story.characterIds, characterIds, "story character");
  references(story.locationIds, locationIds, "story location");
  references(story.styleIds, idsOf(styles), "story style");
  for (const scene of scenes) {
    // A scene has one location, not a list, and it must be among the structure's own. The story's
    // lists needn't name it: a scene may use a location that `story.locationIds` leaves out.
    if (!locationIds.has(scene.locationId)) {
      throw new Error(`scene ${scene.id} references missing location ${scene.locationId}`);
    }
    references(scene.characterIds, characterIds, `scene ${scene.id} character`);
  }
}

function parseStory(value: unknown): DramaStory {
  const fields = exactKeys(value, "story", Object.keys(story));
  // The two numbers are parsed here for the comparison and once more with the whole story below.
  // Episode 3 of 3 passes, 4 of 3 throws.
  const { episodeCount, currentEpisode } = members(fields, "story", numbers);
  if (currentEpisode > episodeCount) throw new Error("story.currentEpisode must not exceed episodeCount");
  return members(fields, "story", story);
}

function parseCharacter(value: unknown): DramaCharacter {
  const fields = exactKeys(value, "character", Object.keys(characterMembers), Object.keys(optionalOfCharacter));
  return {
    ...members(fields, "character", characterMembers),
    ...optionalMembers(fields, "character", optionalOfCharacter),
  };
}

function parseLocation(value: unknown): DramaLocation {
  return members(exactKeys(value, "location", Object.keys(locationMembers)), "location", locationMembers);
}

function parseStyle(value: unknown): DramaStyle {
  return members(exactKeys(value, "style", Object.keys(styleMembers)), "style", styleMembers);
}

function parseScene(value: unknown): DramaScene {
  const fields = exactKeys(value, "scene", Object.keys(sceneMembers), Object.keys(optionalOfScene));
  return { ...members(fields, "scene", sceneMembers), ...optionalMembers(fields, "scene", optionalOfScene) };
}
