/*
 * Builds a complete drama structure from a partly filled idea, and takes asset references back out
 * of stored values. Missing parts get defaults, ids are brought into identifier form both on the
 * entries and in the scene fields that point at them, and the assembled object passes through the
 * structure parser before it is returned. Because the same text yields the same id, links from
 * scenes to characters and locations survive the conversion. The removal walks a value in place
 * and has nothing to do with the compilation.
 */
import type {
  DramaCharacter,
  DramaLocation,
  DramaScene,
  DramaStyle,
  PromptCorvantaDramaStructure,
} from "../../../../shared/drama/structure-records.ts";
import { UNSET_GENRE, UNSET_LOCATION, UNSET_STYLE, UNSET_TONE } from "../../../../shared/drama/unset-structure.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { text } from "../document/field-checks.ts";
import { ordinal, parsePromptCorvantaDramaStructure } from "../document/structure.ts";
import { identifierFor } from "./identifiers.ts";

export interface DramaStructureIdea {
  projectId?: string;
  title: string;
  logline?: string;
  genre?: string;
  tone?: string;
  episodeCount?: number;
  currentEpisode?: number;
  characters?: readonly DramaCharacter[];
  locations?: readonly DramaLocation[];
  styles?: readonly DramaStyle[];
  scenes?: readonly DramaScene[];
  continuityRules?: string[];
}

/** A whole structure from as little as a title. */
export function compilePromptCorvantaDramaStructure(idea: DramaStructureIdea): PromptCorvantaDramaStructure {
  const title = text(idea.title, "title");
  const { episodeCount = 1, currentEpisode = 1, genre = UNSET_GENRE, tone = UNSET_TONE } = idea;
  ordinal(episodeCount, "episodeCount");
  ordinal(currentEpisode, "currentEpisode");
  // The defaults are filled in by now, so an idea that gives only currentEpisode 2 fails here:
  // episodeCount is then 1, and 2 > 1.
  if (currentEpisode > episodeCount) throw new Error("currentEpisode must not exceed episodeCount");

  const characters = withIds(idea.characters ?? []);
  // An empty list counts as a missing one. The list therefore has at least one entry, on which
  // onlyScene relies when it takes the id of the first.
  const locations = withIds(idea.locations?.length ? idea.locations : [UNSET_LOCATION]);
  const styles = withIds(idea.styles?.length ? idea.styles : [UNSET_STYLE]);
  const idsOf = (entries: readonly { id: string }[]) => entries.map(({ id }) => id);
  const onlyScene = (): DramaScene => ({
    id: "scene-1",
    episodeId: "episode-1",
    sceneNumber: 1,
    title,
    locationId: locations[0]!.id,
    storyBeat: text(idea.logline || title, "storyBeat"),
    characterIds: idsOf(characters),
    shotIds: [],
    continuityWarnings: [],
  });
  return parsePromptCorvantaDramaStructure({
    schemaVersion: 1,
    story: {
      id: identifierFor(idea.projectId ?? title),
      title,
      logline: text(idea.logline ?? title, "logline"),
      genre,
      tone,
      episodeCount,
      currentEpisode,
      characterIds: idsOf(characters),
      locationIds: idsOf(locations),
      styleIds: idsOf(styles),
      continuityRules: idea.continuityRules ?? [],
    },
    characters,
    locations,
    styles,
    scenes: idea.scenes?.length ? idea.scenes.map(sceneWithIds) : [onlyScene()],
  });
}

const withIds = <Entry extends { id: string }>(entries: readonly Entry[]): Entry[] =>
  entries.map((entry) => ({ ...entry, id: identifierFor(entry.id) }));

/**
 * The references go through the same function as the ids in withIds, otherwise a scene would still
 * point at the old text of a renamed location or character. episodeId and shotIds are passed on as
 * given.
 */
const sceneWithIds = (scene: DramaScene): DramaScene => ({
  ...scene,
  id: identifierFor(scene.id),
  locationId: identifierFor(scene.locationId),
  characterIds: scene.characterIds.map(identifierFor),
});

/** Takes one asset revision out of whatever a structure refers to. Entries that name the asset itself stay. */
export function removeDramaStructureAssetReference(value: unknown, assetRevisionId: string): void {
  if (Array.isArray(value)) {
    for (const entry of value) removeDramaStructureAssetReference(entry, assetRevisionId);
  } else if (isRecord(value)) {
    if (Array.isArray(value.referenceAssetIds)) {
      // The filtered list is a new array set on the same object, so whoever holds that object sees
      // the change.
      value.referenceAssetIds = value.referenceAssetIds.filter((id) => id !== assetRevisionId);
    }
    // Object.values makes a new array, but the objects in it are the originals, so nested lists
    // are changed too. Texts, numbers and null match neither branch and end the descent.
    removeDramaStructureAssetReference(Object.values(value), assetRevisionId);
  }
}
