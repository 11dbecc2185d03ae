/*
 * Turns an unknown value into a project canvas, or throws at the first rule it breaks. Nodes are
 * first checked one by one, and only then are the references between them compared with the full
 * set of ids. The canvas and its viewport are rebuilt from the members read here, so other members
 * are dropped at those two levels.
 */
import { DRAMA_RATIOS } from "../../../../shared/drama/asset-records.ts";
import {
  DRAMA_CANVAS_STATUSES,
  DRAMA_IMAGE_RESOLUTIONS,
  type DramaCanvasDocument,
  type DramaCanvasImageTask,
  type DramaCanvasNode,
} from "../../../../shared/drama/canvas-records.ts";
import { dramaVelmoraImageModel } from "../../../../shared/drama/image-model.ts";
import { DRAMA_VIDEO_TIERS } from "../../../../shared/drama/project-records.ts";
import { isOneOf, isText } from "../../../../shared/rules.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { record } from "./field-checks.ts";

const isRatio = isOneOf(DRAMA_RATIOS);
const isResolution = isOneOf(DRAMA_IMAGE_RESOLUTIONS);
const isStatus = isOneOf(DRAMA_CANVAS_STATUSES);
const isTier = isOneOf(DRAMA_VIDEO_TIERS);

/**
 * NaN and the infinities are numbers to `typeof`, so they need the second test.
 */
export const isCoordinate = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);

/** Members that this release doesn't know stay in the nodes. */
export function parseDramaCanvas(value: unknown): DramaCanvasDocument {
  const { schemaVersion, nodes, viewport } = record(value, "project.canvas");
  if (schemaVersion !== 1 || !Array.isArray(nodes)) throw new Error("project.canvas is invalid");
  const { x, y, zoom } = record(viewport, "project.canvas.viewport");
  if (!isCoordinate(x) || !isCoordinate(y) || !isCoordinate(zoom)) {
    throw new Error("project.canvas.viewport is invalid");
  }
  const parsed = nodes.map(parseNode);
  // A node may refer to one that comes later in the list, so this has to wait until all nodes are
  // parsed.
  checkReferences(parsed);
  return { schemaVersion, nodes: parsed, viewport: { x, y, zoom } };
}

function parseNode(value: unknown): DramaCanvasNode {
  const fields = record(value, "project.canvas.node");
  const { id, title, kind, prompt, x, y, referenceAssetRevisionIds, referenceNodeIds, velmoraImageTask } = fields;
  const isNode = isText(id) && isText(title) && (kind === "image" || kind === "video") && isText(prompt);
  if (!isNode || !isCoordinate(x) || !isCoordinate(y)) throw new Error("canvas node is invalid");
  if (!Array.isArray(referenceAssetRevisionIds) || !Array.isArray(referenceNodeIds)) {
    throw new Error("canvas node references are invalid");
  }
  if (!isTier(fields.model)) throw new Error("canvas node model is invalid");
  if (!isOptional(fields.imageModel, isImageModel)) throw new Error("canvas node imageModel is invalid");
  // A video node that carries a task is refused even when the task itself is well formed.
  if (velmoraImageTask !== undefined && !(kind === "image" && isImageTask(velmoraImageTask))) {
    throw new Error("canvas Velmora image task is invalid");
  }
  if (!isOptional(fields.aspectRatio, isRatio)) throw new Error("canvas node aspectRatio is invalid");
  if (!isOptional(fields.resolution, isResolution)) throw new Error("canvas node resolution is invalid");
  if (!isStatus(fields.status)) throw new Error("canvas node status is invalid");
  // The spread comes first so that the two lists replace the copied ones. Their entries become
  // texts, so 7 is kept as "7", and `checkReferences` compares them in that form.
  return {
    ...copyPlainData(fields),
    referenceAssetRevisionIds: referenceAssetRevisionIds.map(String),
    referenceNodeIds: referenceNodeIds.map(String),
  } as DramaCanvasNode;
}

function checkReferences(nodes: readonly DramaCanvasNode[]): void {
  const ids = new Set(nodes.map(({ id }) => id));
  if (ids.size < nodes.length) throw new Error("project.canvas has duplicate node ids");
  for (const { id, referenceNodeIds, referenceAssetRevisionIds } of nodes) {
    // A node may not refer to itself, to an id outside this canvas or to the same node twice.
    if (hasRepeats(referenceNodeIds) || referenceNodeIds.some((other) => other === id || !ids.has(other))) {
      throw new Error(`canvas node ${id} has invalid node references`);
    }
    if (hasRepeats(referenceAssetRevisionIds)) throw new Error(`canvas node ${id} has duplicate asset references`);
  }
}

const hasRepeats = (ids: readonly string[]) => new Set(ids).size < ids.length;

/**
 * Null doesn't count as absent; it goes to the check like other values.
 */
const isOptional = (value: unknown, isValid: (value: unknown) => boolean) => value === undefined || isValid(value);

/**
 * Turns a throw from the model lookup into false, so that `parseNode` can report the failure in
 * its own words.
 */
export function isImageModel(value: unknown): boolean {
  if (!isText(value)) return false;
  try {
    dramaVelmoraImageModel(value);
    return true;
  } catch {
    return false;
  }
}

/**
 * The task id must be the batch id plus "-01": batch `prompt-corvanta-abcd1234` needs task
 * `prompt-corvanta-abcd1234-01`. A value that isn't a record throws instead of giving false.
 */
function isImageTask(value: unknown): value is DramaCanvasImageTask {
  const { logicalTaskId, batchId, ownerId } = record(value, "project.canvas.velmoraImageTask");
  return (
    isText(batchId) &&
    /^prompt-corvanta-[a-z0-9-]{8,120}$/.test(batchId) &&
    logicalTaskId === `${batchId}-01` &&
    isText(ownerId) &&
    /^velmora:[0-9a-f]{64}$/.test(ownerId)
  );
}
