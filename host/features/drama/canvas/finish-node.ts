// How a generation ends on its node. A result counts only while the node waits for this very job.
import { extname } from "node:path";
import { DRAMA_ASSET_ROLES } from "../../../../shared/drama/asset-records.ts";
import type { DramaCanvasNode } from "../../../../shared/drama/canvas-records.ts";
import type { DramaLogEvent } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { InDramaCanvasNode } from "../../../../shared/drama/requests.ts";
import { isOneOf } from "../../../../shared/rules.ts";
import { statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { ownerIdOf } from "../../media/gateway/execution-context.ts";
import { addRevision } from "../assets/add-revision.ts";
import { findCanvasNode, type NodeInProject } from "./find-node.ts";

/**
 * One generation of a node. A new order gives the node a new job id, which is how an older run
 * learns that it is no longer wanted.
 */
export interface NodeRun extends InDramaCanvasNode {
  jobId: string;
}

/**
 * A picture file on disk with the ids of its order. They go into the asset's source.
 */
export interface NodeImage {
  imageId: string;
  path: string;
  batchId: string;
  sessionId?: string;
}

const isAssetRole = isOneOf(DRAMA_ASSET_ROLES);

/**
 * An extension that isn't listed, ".png" among them, counts as image/png.
 */
const types: Readonly<Record<string, string>> = { ".webp": "image/webp", ".jpg": "image/jpeg", ".jpeg": "image/jpeg" };

/**
 * Gives the node only while it carries this run's job id and isn't cancelled. Call it after a wait
 * and before a result is written.
 */
export function waitingNode(host: CorvantaBackendHost, run: NodeRun): NodeInProject | undefined {
  const found = findCanvasNode(host, run);
  return found?.node.jobId === run.jobId && found.node.status !== "cancelled" ? found : undefined;
}

export function attachImage(host: CorvantaBackendHost, { project, node }: NodeInProject, image: NodeImage): void {
  const { title, role } = node;
  const asset = host.createPromptCorvantaAsset({
    assetId: `canvas-${project.id}-${node.id}`,
    kind: role === "background" ? "scene" : "subject",
    name: title,
    uri: image.path,
    mimeType: types[extname(image.path).toLowerCase()] ?? "image/png",
    ...(isAssetRole(role) && { roles: [role] }),
    source: { kind: "prompt-image-result", ...image },
  });
  // The library may have chosen another id, or know the picture already.
  Object.assign(node, { assetRevisionId: addRevision(project, asset).id, status: "succeeded" });
  // A node that failed before and was recovered would otherwise show its old error beside the
  // picture.
  delete node.errorMessage;
  host.schedulePersist();
  closeImageLog(host, project, node, "succeeded", "success");
}

/**
 * Does nothing for a node that is gone, cancelled or ordered anew, so a late failure can't
 * overwrite a newer state.
 */
export function failNode(host: CorvantaBackendHost, run: NodeRun, errorMessage: string): void {
  const found = waitingNode(host, run);
  if (!found) return;
  Object.assign(found.node, { status: "failed", errorMessage });
  host.schedulePersist();
  closeImageLog(host, found.project, found.node, "failed", "failure", errorMessage);
}

/** Gives a paid image that has been delivered to every node that still waits for it. */
export function attachRecoveredDramaCanvasImage(
  host: CorvantaBackendHost,
  ownerFingerprint: string,
  logicalTaskId: string,
): void {
  const receipt = host.velmoraMediaReceiptStore.get(ownerFingerprint, logicalTaskId);
  // There is a path only for an image whose delivery is complete. Without one no node is touched.
  const path = receipt?.kind === "image" && receipt.delivery === "delivered" ? receipt.verifiedOutputPath : undefined;
  if (!receipt || !path) return;
  const ownerId = ownerIdOf(ownerFingerprint);
  for (const project of host.promptCorvantaDramaProjects.projects) {
    for (const node of project.canvas?.nodes ?? []) {
      const task = node.velmoraImageTask;
      // The owner must match as well as the task. Nodes that already have their picture are passed
      // over, so a second call attaches nothing twice.
      if (task?.logicalTaskId !== logicalTaskId || task.ownerId !== ownerId || !awaitsImage(node)) continue;
      // The path is the same for all nodes, so a missing file ends the search.
      if (!statsOf(path)?.isFile()) return;
      const { sessionId } = receipt;
      attachImage(host, { project, node }, { imageId: logicalTaskId, path, batchId: task.batchId, sessionId });
    }
  }
}

/**
 * A failed node still waits: a picture that is recovered later turns it into a succeeded one.
 */
const awaitsImage = ({ jobId, status, assetRevisionId }: DramaCanvasNode) =>
  jobId !== undefined && status !== "cancelled" && !(status === "succeeded" && assetRevisionId);

function closeImageLog(
  host: CorvantaBackendHost,
  project: DramaProjectDocument,
  node: DramaCanvasNode,
  status: "succeeded" | "failed",
  event: DramaLogEvent,
  errorMessage?: string,
): void {
  // Takes the newest image entry of the node's job, which logImage wrote with that job id. A job
  // that never logged anything has no entry to close.
  const entry = project.generationLogs?.findLast(
    ({ type, sourceJobId }) => type === "image" && sourceJobId === node.jobId,
  );
  if (!entry) return;
  const updatedAt = new Date().toISOString();
  // On success errorMessage is undefined here and replaces a message that the entry may hold.
  host.recordDramaGenerationLog(project.id, { ...entry, status, updatedAt, errorMessage }, event);
}
