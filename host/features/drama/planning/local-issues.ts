// What can be told without a model: whether the episode's shots and scenes fit together. A stored structure may have been
// written by hand, so nothing about its form is taken for granted.
import type { DramaContinuityIssue } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { episodeStructure } from "../../../../shared/drama/reading-rules.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { textStart } from "../../../core/cut-text.ts";
import { validateDramaShotReferences } from "../document/shot-references.ts";
import { parsePromptCorvantaDramaStructure } from "../document/structure.ts";
import { isShotDuration } from "../projects/shot-durations.ts";
import { isSameList } from "./check-plan.ts";

const MOST_EVIDENCE_CHARACTERS = 4000;

/**
 * How each check hands in a finding. The members that are the same for all findings are filled in
 * where it is created.
 */
type Report = (shotIds: readonly string[], message: string, evidence: string, suggestion: string) => void;

/**
 * Collects findings instead of throwing: first the listed shots, then the structure, then its
 * form. An unknown episode gives an empty list, just as one without findings does.
 */
export function localDramaContinuityIssues(project: DramaProjectDocument, episodeId: string): DramaContinuityIssue[] {
  const episode = project.episodes.find(({ id }) => id === episodeId);
  if (!episode) return [];
  const issues: DramaContinuityIssue[] = [];
  // Ids follow the position, `local-1`, `local-2` and so on, so they are unique within one result
  // but repeat in the next.
  const report: Report = (shotIds, message, evidence, suggestion) => {
    issues.push({
      id: `local-${issues.length + 1}`,
      shotIds: [...shotIds],
      category: "structure",
      severity: "error",
      message,
      evidence: textStart(evidence, MOST_EVIDENCE_CHARACTERS),
      suggestion,
      source: "local",
    });
  };

  const shots = new Map(project.shots.map((shot) => [shot.id, shot]));
  // Goes by the episode's list rather than the project's shots; otherwise an id without a shot
  // would go unnoticed.
  for (const id of episode.shotIds) checkShot(id, shots.get(id), project, report);
  const structure: unknown = episodeStructure(project, episode);
  // An episode without a structure is no issue in itself.
  if (structure !== undefined) {
    checkStructure(structure, project, episode, report);
    // The strict parser stops at its first failure and can name no particular scene, so it runs
    // only when the checks above found nothing. A finding about a shot holds it back too.
    if (issues.length === 0) checkForm(structure, episode.shotIds, report);
  }
  return issues;
}

function checkShot(id: string, shot: DramaShot | undefined, project: DramaProjectDocument, report: Report): void {
  if (!shot) {
    report([id], "本集引用了不存在的镜头", id, "移除失效镜头引用或重新创建镜头");
    return;
  }
  if (!isShotDuration(shot.durationMs)) {
    report([id], "镜头时长不受支持", String(shot.durationMs), "改为5、10或15秒");
  }
  // Runs even after a wrong duration, so one shot can bring two findings.
  const failure = failureOf(() => validateDramaShotReferences(shot, project.assetRevisions, true));
  if (failure !== undefined) report([id], "镜头参考素材无效", failure, "重新选择有效的镜头参考素材和用途");
}

function checkStructure(
  structure: unknown,
  { assetRevisions }: DramaProjectDocument,
  { id: episodeId, shotIds }: { id: string; shotIds: readonly string[] },
  report: Report,
): void {
  // Nothing below can be read without a list of scenes, so this finding ends the check.
  if (!isRecord(structure) || !Array.isArray(structure.scenes)) {
    report(shotIds, "场次结构无效", "缺少场次数组", "重新生成并采用场次提案");
    return;
  }
  const { characters, locations, styles, scenes } = structure;
  // Holds unknown values because the ids looked up come from a structure of any form.
  const assets = new Set<unknown>(assetRevisions.flatMap(({ id, assetId }) => [id, assetId]));
  for (const entity of [characters, locations, styles].flatMap(recordsOf)) {
    // If a1 exists and x9 doesn't, an entity `hero` that refers to both is reported as `hero: x9`.
    const missing = listOf(entity.referenceAssetIds).filter((id) => !assets.has(id));
    if (missing.length === 0) continue;
    const evidence = `${entity.id}: ${missing.join(", ")}`;
    report(shotIds, "角色或场景设定引用了不存在的资产", evidence, "重新关联已有参考素材");
  }

  const known = { characters: idsOf(characters), locations: idsOf(locations), shots: new Set(shotIds) };
  const covered: string[] = [];
  // Scenes of other episodes are skipped. One that is no record is reported and covers no shots,
  // so the comparison below may report its shots as well.
  for (const scene of scenes as unknown[]) {
    if (!isRecord(scene)) report(shotIds, "场次格式无效", "场次必须是对象", "重新生成场次提案");
    else if (scene.episodeId === episodeId) covered.push(...checkScene(scene, known, report));
  }
  // Compares order and repeats too: for s1, s2 and s3, scenes with `[s1, s3]` and `[s2]` are
  // reported although no shot is missing.
  if (!isSameList(covered, shotIds)) {
    const evidence = `场次: ${covered.join(", ")}；本集: ${shotIds.join(", ")}`;
    report(shotIds, "场次镜头顺序或覆盖不完整", evidence, "每个镜头按本集顺序分配到一个场次");
  }
}

/** Returns the shots that the scene lists. */
function checkScene(
  { id, shotIds, locationId, characterIds }: Record<string, unknown>,
  known: { characters: ReadonlySet<unknown>; locations: ReadonlySet<unknown>; shots: ReadonlySet<string> },
  report: Report,
): string[] {
  const listed = listOf(shotIds).filter(isText);
  // Findings point only at shots of this episode. If a scene lists s1 and the foreign x7, the
  // finding names s1, and x7 shows up in the evidence.
  const own = listed.filter((shotId) => known.shots.has(shotId));
  // A scene without shots is reported here as well.
  if (listed.length === 0 || own.length < listed.length) {
    report(own, "场次包含缺失或跨集镜头", `${id}: ${listed.join(", ")}`, "让每个场次只引用本集镜头");
  }
  if (!known.locations.has(locationId)) {
    report(own, "场次引用了不存在的地点", `${id}: ${locationId}`, "选择已有地点或补全地点设定");
  }
  // An empty list of characters passes, but a missing one is reported.
  if (!Array.isArray(characterIds) || !characterIds.every((character) => known.characters.has(character))) {
    const evidence = `${id}: ${JSON.stringify(characterIds)}`;
    report(own, "场次引用了不存在的角色", evidence, "选择已有角色或补全角色设定");
  }
  // Returns foreign ids too, so the comparison of the coverage sees them.
  return listed;
}

/**
 * The parser's message can't be tied to a shot, so the finding covers the whole episode.
 */
function checkForm(structure: unknown, shotIds: readonly string[], report: Report): void {
  const failure = failureOf(() => parsePromptCorvantaDramaStructure(structure));
  if (failure === undefined) return;
  report(shotIds, "角色或场次结构格式无效", failure, "修正设定引用或重新生成场次提案");
}

/**
 * Turns a check that throws into a text. Callers compare with undefined, because an error with an
 * empty message is still a failure.
 */
function failureOf(check: () => void): string | undefined {
  try {
    check();
    return undefined;
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}

/**
 * A missing or wrongly formed member is read as an empty list, so the checks can go through any
 * structure without throwing.
 */
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const recordsOf = (value: unknown) => listOf(value).filter(isRecord);
const idsOf = (value: unknown) => new Set(recordsOf(value).map(({ id }) => id));
