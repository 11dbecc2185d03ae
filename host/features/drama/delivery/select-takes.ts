/*
 * Settles which shots make up the film and which take stands for each. The shots come first, in
 * playing order, and the takes are then chosen against that list. Gaps, duplicates and broken
 * references throw, so an incomplete film is refused before any rendering starts.
 */
import type { DramaSelectedTake } from "../../../../shared/drama/delivery-records.ts";
import type { DramaProjectDocument, DramaShot, DramaTake } from "../../../../shared/drama/project-records.ts";
import { selectedTake, selectedTakesFromAttempts } from "../cut/choose-takes.ts";

/** The shots of the project's cut, in playing order. */
export function orderedShots({ timeline, episodes, shots }: DramaProjectDocument): DramaShot[] {
  // A Map keeps the order of insertion, so its values are the playing order, and it also shows
  // when a shot is listed twice.
  const ordered = new Map<string, DramaShot>();
  for (const episodeId of timeline.episodeIds) {
    const episode = episodes.find(({ id }) => id === episodeId);
    if (!episode) throw new Error(`Timeline episode ${episodeId} is missing`);
    for (const shotId of episode.shotIds) {
      const shot = shots.find(({ id }) => id === shotId);
      if (!shot) throw new Error(`Episode shot ${shotId} is missing`);
      if (ordered.has(shotId)) throw new Error(`Timeline contains duplicate shot ${shotId}`);
      ordered.set(shotId, shot);
    }
  }
  if (ordered.size === 0) throw new Error("Delivery requires a complete nonempty episode");
  return [...ordered.values()];
}

/** One take for each shot: the chosen ones, or without a list the newest. An empty list is a choice too. */
export function selectTakes(
  project: DramaProjectDocument,
  shots: readonly DramaShot[],
  chosenIds?: readonly string[],
): DramaSelectedTake[] {
  const { generationAttempts: attempts, takes = [] } = project;
  // An empty array is truthy, so it goes to chosenTakes and fails there at the first shot.
  const selected = chosenIds
    ? chosenTakes(project, shots, chosenIds)
    : selectedTakesFromAttempts({ attempts, takes, shots });
  // Matters for the takes found through attempts; chosenTakes already throws for a shot without
  // one.
  if (selected.length !== shots.length)
    throw new Error("A complete delivery requires a successful take for every shot");
  return selected;
}

function chosenTakes(
  { takes = [], generationAttempts }: DramaProjectDocument,
  shots: readonly DramaShot[],
  ids: readonly string[],
): DramaSelectedTake[] {
  if (new Set(ids).size !== ids.length) throw new Error("Duplicate selected take IDs");
  const ofShot = new Map<string, DramaTake>();
  for (const id of ids) {
    const take = takes.find((candidate) => candidate.id === id);
    if (!take) throw new Error(`Selected take ${id} is missing`);
    const { shotId, generationAttemptId } = take;
    // Different ids can still belong to the same shot, which the check for repeated ids doesn't
    // notice.
    if (ofShot.has(shotId)) throw new Error(`Duplicate selected take for shot ${shotId}`);
    if (!shots.some((shot) => shot.id === shotId)) throw new Error(`Selected take ${id} is outside the timeline`);
    const attempt = generationAttempts.find((candidate) => candidate.id === generationAttemptId);
    // Take and attempt must point at each other and at the same shot. A missing attempt has no
    // status and fails here as well.
    if (attempt?.status !== "succeeded" || attempt.shotId !== shotId || attempt.takeId !== id)
      throw new Error(`Selected take ${id} has no successful generation attempt`);
    ofShot.set(shotId, take);
  }
  // The order comes from the shots and not from the ids: for shots A and B, a list with B's take
  // first still gives A's take first.
  return shots.map((shot) => {
    const take = ofShot.get(shot.id);
    if (!take) throw new Error(`A complete delivery requires a selected take for every shot; missing ${shot.id}`);
    return selectedTake(shot, take);
  });
}
