/*
 * Joins a model's continuation to the shots and scenes that an episode already has. The answer is
 * first read as a plan of its own, then placed behind the existing material, and the whole is
 * parsed and validated once more. The result is a proposal; the project itself isn't changed.
 */
import { randomUUID } from "node:crypto";
import type { DramaEpisodePlanningProposal } from "../../../../shared/drama/authoring-records.ts";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { episodeBrief, episodeStructure, shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import type { PromptCorvantaDramaStructure } from "../../../../shared/drama/structure-records.ts";
import { textStart } from "../../../core/cut-text.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { idsOf } from "../document/field-checks.ts";
import { parseDramaEpisodePlanningProposal } from "../document/planning.ts";
import { parsePromptCorvantaDramaStructure } from "../document/structure.ts";
import { compilePromptCorvantaDramaStructure } from "../projects/compile-structure.ts";
import { isSameList, validateDramaEpisodePlan } from "./check-plan.ts";
import { parseDramaEpisodePlan } from "./read-plan.ts";

const MOST_BEAT_CHARACTERS = 7000;

/** Reads an answer that holds only what comes after the episode's shots, and puts it behind them. */
export function parseDramaEpisodeExtension(
  text: string,
  project: DramaProjectDocument,
  episodeId: string,
): DramaEpisodePlanningProposal {
  const addition = parseDramaEpisodePlan(text, project, episodeId);
  // Covers the shots of the whole project, not just this episode. Adopting a plan with a known id
  // would rewrite that shot instead of adding one.
  const known = idsOf(project.shots);
  if (addition.shots.some(({ id }) => known.has(id))) {
    throw new Error("续写不能修改已有镜头，请使用新的镜头ID");
  }
  const episode = project.episodes.find(({ id }) => id === episodeId)!;
  // Copied, so the proposal shares no objects with the project.
  const shots = copyPlainData(shotsOfEpisode(project, episode));
  // With nothing to continue, the answer already is the complete plan.
  if (shots.length === 0) return addition;

  const structure = continued(structureSoFar(project, episode), addition.structure);
  // The spread keeps the other members of the answer's proposal; shots and structure are replaced
  // by the joined ones.
  const proposal = parseDramaEpisodePlanningProposal({
    ...addition,
    shots: [...shots, ...addition.shots],
    structure,
  });
  validateDramaEpisodePlan(project, episodeId, proposal);
  return proposal;
}

/** The episode's own scenes where they cover its shots, else one scene with all of them. */
function structureSoFar(project: DramaProjectDocument, episode: DramaEpisode): PromptCorvantaDramaStructure {
  const { id: episodeId, shotIds } = episode;
  const stored = episodeStructure(project, episode);
  if (stored) {
    const structure = parsePromptCorvantaDramaStructure(stored);
    const scenes = structure.scenes.filter((scene) => scene.episodeId === episodeId);
    const covered = scenes.flatMap((scene) => scene.shotIds);
    // For shots s1, s2 and s3, scenes with `[s1, s2]` and `[s3]` are kept. Scenes with `[s1, s3]`
    // and `[s2]` break the order and lead to the single scene below. Scenes of other episodes are
    // left out either way.
    if (isSameList(covered, shotIds)) return { ...structure, scenes };
  }
  const { title } = project;
  return compilePromptCorvantaDramaStructure({
    title,
    scenes: [
      {
        id: `existing-scene-${randomUUID()}`,
        episodeId,
        sceneNumber: 1,
        title: "已有剧情",
        locationId: "location-default",
        // A whole script may be the brief.
        storyBeat: textStart(episodeBrief(project, episode) || title, MOST_BEAT_CHARACTERS),
        characterIds: [],
        shotIds: [...shotIds],
        continuityWarnings: [],
      },
    ],
  });
}

function continued(
  base: PromptCorvantaDramaStructure,
  addition: PromptCorvantaDramaStructure,
): PromptCorvantaDramaStructure {
  const usedIds = idsOf(base.scenes);
  // Numbers go on from the existing scenes: after three, two added ones become 4 and 5. A scene
  // whose id is taken gets a new one, while its shots stay the same.
  const scenes = addition.scenes.map((scene, index) => ({
    ...scene,
    id: usedIds.has(scene.id) ? `scene-${randomUUID()}` : scene.id,
    sceneNumber: base.scenes.length + index + 1,
  }));
  // Members not listed here, such as the title, come from the existing structure.
  return {
    ...base,
    characters: withNew(base.characters, addition.characters),
    locations: withNew(base.locations, addition.locations),
    styles: withNew(base.styles, addition.styles),
    scenes: [...base.scenes, ...scenes],
  };
}

/**
 * The known entry wins when ids meet: `[a, b]` and `[b, c]` give a, the known b, and c. Added
 * scenes that name b then refer to the known one.
 */
function withNew<Entry extends { id: string }>(known: readonly Entry[], added: readonly Entry[]): Entry[] {
  const ids = idsOf(known);
  return [...known, ...added.filter(({ id }) => !ids.has(id))];
}
