/*
 * Stores the canvas that the page sends into its drama project. The input is checked node by node,
 * merged with the stored canvas so that run state is not taken from the page, and parsed once more
 * before it replaces project.canvas. A throw at any of these steps leaves the stored canvas as it
 * was, and persisting is scheduled only after the replacement.
 */
import { DRAMA_RATIOS } from "../../../../shared/drama/asset-records.ts";
import {
  DRAMA_IMAGE_RESOLUTIONS,
  type DramaCanvasDocument,
  type DramaCanvasNode,
  type DramaCanvasNodeDraft,
} from "../../../../shared/drama/canvas-records.ts";
import { dramaVelmoraImageModel } from "../../../../shared/drama/image-model.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaCanvasSave } from "../../../../shared/drama/requests.ts";
import { isNonBlank, isOneOf, isRecord, isText } from "../../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isCoordinate, parseDramaCanvas } from "../document/canvas.ts";
import { idsOf, textList } from "../document/field-checks.ts";
import { dramaProject } from "../projects/find-project.ts";

const isRatio = isOneOf(DRAMA_RATIOS);
const isResolution = isOneOf(DRAMA_IMAGE_RESOLUTIONS);

export function savePromptCorvantaDramaCanvas(
  host: CorvantaBackendHost,
  { projectId, canvas }: DramaCanvasSave,
): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("Drama project not found");
  if (!isRecord(canvas) || canvas.schemaVersion !== 1 || !Array.isArray(canvas.nodes)) {
    throw new Error("Invalid canvas document");
  }
  checkNodes(canvas.nodes, project);
  // Nothing may be stored that the next start would refuse to read.
  project.canvas = parseDramaCanvas(mergedCanvas(canvas, project));
  host.schedulePersist();
  return project;
}

function checkNodes(nodes: readonly DramaCanvasNode[], project: DramaProjectDocument): void {
  const seen = new Set<string>();
  const revisions = idsOf(project.assetRevisions);
  // All ids are gathered before the loop, so a node may refer to one that comes later in the list.
  // The entries are still unchecked here, hence the optional access: a null entry is refused by
  // the loop instead of crashing this line.
  const known = new Set(nodes.map((node) => node?.id));
  for (const node of nodes) {
    if (!isRecord(node) || !isNonBlank(node.id)) throw new Error("Canvas node id is required");
    const { id, title, prompt, x, y, status } = node;
    // Ids have to be unique because the merge finds the stored node by id; two nodes with one id
    // would both take over the same run state.
    if (seen.has(id)) throw new Error(`Duplicate canvas node id ${id}`);
    seen.add(id);
    const assetIds = textList(node.referenceAssetRevisionIds, "canvas node references");
    const nodeIds = textList(node.referenceNodeIds, "canvas node references");
    if (new Set(assetIds).size < assetIds.length) throw new Error(`Duplicate canvas asset reference on ${id}`);
    if (new Set(nodeIds).size < nodeIds.length) throw new Error(`Duplicate canvas node reference on ${id}`);
    if (!isText(title) || !isText(prompt) || !isCoordinate(x) || !isCoordinate(y)) {
      throw new Error(`Invalid canvas editing fields on ${id}`);
    }
    // A draft may be saved with an empty prompt while the user is still writing. The status tested
    // is the one the page sent, which the merge does not store.
    if (status !== "draft" && prompt.trim() === "") throw new Error("Canvas node prompt is required");
    checkImageSettings(node);
    const unknownAsset = assetIds.find((assetId) => !revisions.has(assetId));
    if (unknownAsset !== undefined) throw new Error(`Unknown canvas asset revision ${unknownAsset}`);
    // A node's own id is in the known set, so a reference to itself needs its own test. With nodes
    // a and b, a may refer to b, but a to a is reported as unknown.
    const unknownNode = nodeIds.find((nodeId) => nodeId === id || !known.has(nodeId));
    if (unknownNode !== undefined) throw new Error(`Unknown canvas node reference ${unknownNode}`);
  }
}

function checkImageSettings({ kind, imageModel, aspectRatio, resolution }: DramaCanvasNodeDraft): void {
  const settings = [imageModel, aspectRatio, resolution];
  // Only undefined counts as not set, so a video node that carries null for one of these settings
  // is refused too.
  if (kind === "video" && settings.some((setting) => setting !== undefined)) {
    throw new Error("Image settings are only valid for canvas image nodes");
  }
  if (imageModel !== undefined) dramaVelmoraImageModel(imageModel);
  if (aspectRatio !== undefined && !isRatio(aspectRatio)) throw new Error("Invalid canvas image aspect ratio");
  if (resolution !== undefined && !isResolution(resolution)) throw new Error("Invalid canvas image resolution");
}

/** What the user edits comes from the page, how a node runs stays as the host knows it. */
function mergedCanvas(canvas: DramaCanvasDocument, project: DramaProjectDocument) {
  // A project without a canvas gives an empty map, and every incoming node is then treated as new.
  // Stored nodes that the page no longer sends are dropped, since the result is built from the
  // incoming list.
  const stored = new Map(project.canvas?.nodes.map((node) => [node.id, node]));
  const revisions = idsOf(project.assetRevisions);
  const nodes = canvas.nodes.map((node) => {
    const known = stored.get(node.id);
    // The edited members are spread last and include those that are undefined. An aspectRatio that
    // the page has removed therefore overwrites the stored one, while status and jobId stay the
    // host's.
    if (known) return { ...known, ...editedMembers(node) };
    // A node the host doesn't know can't bring a job or an error with it: these are taken out and
    // it starts as a draft. It keeps its picture only if that revision belongs to this project.
    const { jobId, velmoraImageTask, errorMessage, assetRevisionId, ...draft } = node;
    const hasImage = assetRevisionId !== undefined && revisions.has(assetRevisionId);
    return { ...draft, status: "draft", ...(hasImage && { assetRevisionId }) };
  });
  // With no viewport all three numbers become NaN, and parseDramaCanvas gets them like any other
  // value.
  const { x, y, zoom } = canvas.viewport ?? {};
  return { schemaVersion: 1, nodes, viewport: { x: Number(x), y: Number(y), zoom: Number(zoom) } };
}

/**
 * The members are named one by one so that nothing else from the page reaches a known node. A new
 * editable member has to be added here, or saving will keep its old stored value.
 */
const editedMembers = (node: DramaCanvasNodeDraft): Omit<DramaCanvasNodeDraft, "id"> => ({
  title: node.title,
  prompt: node.prompt,
  x: node.x,
  y: node.y,
  role: node.role,
  kind: node.kind,
  model: node.model,
  imageModel: node.imageModel,
  aspectRatio: node.aspectRatio,
  resolution: node.resolution,
  referenceAssetRevisionIds: node.referenceAssetRevisionIds,
  referenceNodeIds: node.referenceNodeIds,
});
