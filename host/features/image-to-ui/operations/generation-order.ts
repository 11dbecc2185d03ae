/*
 * Turns an unknown request into a checked `GenerationOrder`, or throws before the runtime is
 * called. The checks go from the request's own values to those that need the workspace: the parent
 * revision, the selection on it and the room for the result. The parent must be found before the
 * selection is read, because `readSelection` binds the selection to the parent's HTML.
 */
import type { ImageToUiGeneration, ImageToUiSelection } from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_ASSET_BUDGET } from "../../../../shared/image-to-ui/limits.ts";
import { isCount, isText } from "../../../../shared/rules.ts";
import { ImageToUiError } from "../failure.ts";
import { bindImageToUiSelection } from "../jobs/selection.ts";
import { validateImageToUiGeneration } from "../projects/document-rules.ts";
import { type ImageToUiWorkspace, requireJobId, requireRecord } from "./workspace.ts";

export interface GenerationOrder {
  jobId: string;
  /** What every variant has in common. */
  generation: ImageToUiGeneration;
  variantCount: 1 | 2;
  assetBudget: number;
  parent?: { documentId: string; parentRevisionId: string; html: string; title: string };
  selection?: ImageToUiSelection;
}

/** Refuses whatever could only fail once it has been paid for. */
export function readGenerationOrder(workspace: ImageToUiWorkspace, request: unknown): GenerationOrder {
  const {
    jobId,
    variantCount = 1,
    assetBudget = 0,
    documentId,
    parentRevisionId,
    selection,
    ...asked
  } = requireRecord(request);
  // Picking the fields by name drops whatever else the request carries, such as `assets` or
  // `variantGroup`, before it can reach the stored generation.
  const { stack, prompt, inputMode, inputIds, provider, model } = asked;
  if (inputMode === "video") throw new ImageToUiError("video_unavailable");
  const id = requireJobId(jobId);
  // A request that is sent again must not be paid again.
  if (workspace.jobs.has(id)) throw new ImageToUiError("invalid_request", "The job has run already");
  const generation = validateImageToUiGeneration({ stack, prompt, inputMode, inputIds, provider, model });
  // The numbers 1 and 2 pass; 3 or the text "2" doesn't. Being a const, the test also narrows both
  // types for the order below.
  const isCounted = (variantCount === 1 || variantCount === 2) && isCount(assetBudget);
  if (!isCounted || assetBudget > IMAGE_TO_UI_ASSET_BUDGET) {
    throw new ImageToUiError("invalid_request", "Invalid number of variants or pictures");
  }
  const order: GenerationOrder = { jobId: id, generation, variantCount, assetBudget };
  // Either id alone asks for a parent, so one without the other is refused. The revision may be
  // any in the document's list, not just the latest.
  if (documentId !== undefined || parentRevisionId !== undefined) {
    if (!isText(documentId) || !isText(parentRevisionId)) throw new ImageToUiError("invalid_request", "Invalid parent");
    const { title, revisions } = workspace.store.read(documentId);
    const revision = revisions.find((known) => known.id === parentRevisionId);
    if (!revision) throw new ImageToUiError("stale_revision", "Parent revision is not current document history");
    order.parent = { documentId, parentRevisionId, html: revision.html, title };
  }
  if (selection !== undefined) order.selection = readSelection(selection, order.parent);
  // A page that finds no room would be paid for and lost.
  workspace.store.requireRoom(variantCount, order.parent);
  return order;
}

function readSelection(value: unknown, parent: GenerationOrder["parent"]): ImageToUiSelection {
  const selection = requireRecord(value) as unknown as ImageToUiSelection;
  // A selection makes sense only on the HTML that the order starts from, so without a parent it is
  // refused as well.
  if (!parent || selection.documentId !== parent.documentId || selection.revisionId !== parent.parentRevisionId) {
    throw new ImageToUiError("invalid_request", "The selection is of another revision");
  }
  const bound = bindImageToUiSelection(selection, parent.html);
  // The hash is optional. If the request brings one, it must match the hash from binding to the
  // stored HTML.
  if (selection.contentHash === undefined || selection.contentHash === bound.contentHash) return bound;
  throw new ImageToUiError("stale_revision", "The selection was drawn on another page");
}
