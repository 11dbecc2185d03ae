/*
 * Checks a planning proposal for one episode: its own members, its shots, and the scenes that
 * divide those shots up. The shots are parsed first because the scenes are then compared with
 * them, id by id. The result holds the parsed shots, but a clone of the structure as it was given.
 */
import type { DramaEpisodePlanningProposal } from "../../../../shared/drama/authoring-records.ts";
import type { DramaShot } from "../../../../shared/drama/project-records.ts";
import type { PromptCorvantaDramaStructure } from "../../../../shared/drama/structure-records.ts";
import { isCount, isRecord } from "../../../../shared/rules.ts";
import { isShotDuration } from "../projects/shot-durations.ts";
import {
  boundedText,
  exactKeys,
  identifier,
  listOf,
  members,
  oneOf,
  optionalMembers,
  record,
  text,
  textList,
  withUniqueIds,
} from "./field-checks.ts";
import { parseShot } from "./shot.ts";

const MOST_SHOTS = 200;
const MOST_CHARACTERS = 7000;

const planMembers = {
  id: identifier,
  episodeId: identifier,
  createdAt: text,
  sourceFingerprint: text,
  summary: boundedText(MOST_CHARACTERS),
};

export function parseDramaEpisodePlanningProposal(value: unknown): DramaEpisodePlanningProposal {
  const label = "planning proposal";
  const fields = exactKeys(value, label, [...Object.keys(planMembers), "shots", "structure", "status"]);
  const statuses = ["pending", "applied"] as const;
  const status = oneOf<DramaEpisodePlanningProposal["status"]>(statuses)(fields.status, `${label} status`);
  const plan = members(fields, label, planMembers);
  const shots = parsePlannedShots(fields.shots);
  // Needs the checked episode id and shots, so it has to come after both.
  const structure = checkScenes(fields.structure, plan.episodeId, shots);
  return { ...plan, shots, structure, status };
}

function parsePlannedShots(value: unknown): DramaShot[] {
  const wrongCount = "planning proposal requires 1–200 shots";
  // The empty label goes unused, as `listOf` has a message of its own here. A value that isn't a
  // list thus fails with the same words as a wrong number of shots.
  const shots = withUniqueIds(listOf(parseShot, wrongCount)(value, ""), "planning proposal shots");
  if (shots.length === 0 || shots.length > MOST_SHOTS) throw new Error(wrongCount);
  for (const { durationMs, prompt } of shots) {
    // Trimming serves only to find blank prompts; the length counts the spaces around the text as
    // well.
    if (!isShotDuration(durationMs) || prompt.trim() === "" || prompt.length > MOST_CHARACTERS) {
      throw new Error("planned shot duration or prompt is invalid");
    }
  }
  return shots;
}

/** Checks only what ties the structure to the plan; the rest of it is checked before the plan is adopted. */
function checkScenes(value: unknown, episodeId: string, shots: readonly DramaShot[]): PromptCorvantaDramaStructure {
  const scenes = isRecord(value) ? value.scenes : undefined;
  if (!Array.isArray(scenes) || scenes.length === 0) throw new Error("planning structure requires scenes");
  const parsed = withUniqueIds(scenes.map(parseScene), "planned scenes");
  // Joins the shot ids of all scenes in scene order. For shots a, b, c the scenes [a, b] and [c]
  // pass, but [a, c] and [b] fail, because c stands where b is expected. As shot ids are unique,
  // an equal sequence also means that no shot is used twice.
  const planned = parsed.flatMap(({ shotIds }) => shotIds);
  const isComplete =
    parsed.every((scene) => scene.episodeId === episodeId && scene.shotIds.length > 0) &&
    planned.length === shots.length &&
    planned.every((id, index) => id === shots[index]!.id);
  if (!isComplete) throw new Error("planned scenes must contain each shot exactly once in episode order");
  // The clone is taken from the whole value, so members that `parseScene` doesn't read are kept.
  return structuredClone(value) as PromptCorvantaDramaStructure;
}

function parseScene(value: unknown) {
  const fields = record(value, "scene");
  const { sceneNumber, continuityWarnings } = fields;
  // Scenes count from 1, and `isCount` alone would accept 0.
  if (!isCount(sceneNumber) || sceneNumber < 1) throw new Error("scene.sceneNumber must be positive");
  if (!Array.isArray(continuityWarnings)) throw new Error("scene.continuityWarnings must be an array");
  for (const warning of continuityWarnings) boundedText(4000)(warning, "scene.continuityWarnings");
  // Called only for its failures: the result is dropped, since `checkScenes` uses nothing but the
  // ids and shot lists.
  optionalMembers(fields, "scene", { timeOfDay: boundedText(1000), mood: boundedText(1000) });
  return members(fields, "scene", {
    id: identifier,
    episodeId: identifier,
    title: boundedText(1000),
    locationId: identifier,
    storyBeat: boundedText(MOST_CHARACTERS),
    characterIds: textList,
    shotIds: textList,
  });
}
