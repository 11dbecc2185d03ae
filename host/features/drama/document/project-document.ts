/*
 * Checks a stored project in two passes. The tables `required` and `optional` pair field names
 * with checks: their keys decide which fields may appear, and their functions build the copy.
 * After that, `checkRelations` follows the ids from one list to another, which no single field
 * check can do. A new project field needs an entry in one of the two tables.
 */
import type { DramaCreationMode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { PromptCorvantaDramaStructure } from "../../../../shared/drama/structure-records.ts";
import { parseRevision } from "./asset-revision.ts";
import { parseAttempt, parseTake } from "./attempt-and-take.ts";
import { parseAuthoringTask, parseDramaAuthoringProposal } from "./authoring.ts";
import { parseDramaCanvas } from "./canvas.ts";
import { parseDelivery, parseDeliveryHistoryEntry, parseTimeline } from "./delivery.ts";
import { parseEpisode } from "./episode.ts";
import {
  exactKeys,
  identifier,
  idsOf,
  listById,
  listOf,
  members,
  oneOf,
  optionalMembers,
  ratio,
  references,
  text,
} from "./field-checks.ts";
import { parseDramaGenerationLogEntry } from "./generation-log.ts";
import { parseQuickProduction } from "./quick-production.ts";
import { parseSettlement } from "./settlement.ts";
import { parseShot } from "./shot.ts";

/**
 * A name listed here must be present in a stored project, so a field added later belongs in
 * `optional` if older projects are still to open.
 */
const required = {
  schemaVersion: oneOf<1>([1]),
  id: identifier,
  title: text,
  brief: text,
  assetRevisions: listById(parseRevision),
  episodes: listById(parseEpisode),
  shots: listById(parseShot),
  generationAttempts: listById(parseAttempt),
  timeline: parseTimeline,
  delivery: parseDelivery,
};

const optional = {
  creationMode: oneOf<DramaCreationMode>(["quick", "professional"]),
  ratio,
  takes: listById(parseTake),
  deliveryHistory: listOf(parseDeliveryHistoryEntry),
  canvas: parseDramaCanvas,
  // Copied without a look at its fields; the cast merely asserts the type. The clone keeps later
  // changes to the input out of the project, and it throws on what can't be cloned, such as a
  // function.
  structure: (value: unknown) => structuredClone(value) as PromptCorvantaDramaStructure,
  settlement: parseSettlement,
  generationLogs: listById(parseDramaGenerationLogEntry),
  authoringTasks: listById(parseAuthoringTask),
  authoringProposals: listById(parseDramaAuthoringProposal),
  quickProduction: parseQuickProduction,
};

/**
 * Returns a checked copy of a whole project; fails with the first fault. Whoever changes a copy of a project runs it before
 * the copy replaces the stored one. Logs, the quick film and structures may name deleted episodes.
 */
export function parseDramaProjectDocument(value: unknown): DramaProjectDocument {
  const fields = exactKeys(value, "project", Object.keys(required), Object.keys(optional));
  const project = { ...members(fields, "project", required), ...optionalMembers(fields, "project", optional) };
  checkRelations(project);
  return project;
}

/**
 * `takes` may be absent, hence the empty default. Whoever deletes a shot must also drop it from
 * its episode and remove its attempts and their takes: an attempt for shot "s2" has to find "s2"
 * in `shots`. A shot that no episode lists is not looked for here.
 */
function checkRelations({ episodes, shots, generationAttempts, takes = [] }: DramaProjectDocument): void {
  const shotIds = idsOf(shots);
  const attemptIds = idsOf(generationAttempts);
  for (const episode of episodes) references(episode.shotIds, shotIds, `episode ${episode.id} shot`);
  for (const { id, shotId } of generationAttempts) references([shotId], shotIds, `generation attempt ${id} shot`);
  for (const { id, generationAttemptId } of takes) references([generationAttemptId], attemptIds, `take ${id} attempt`);
}
