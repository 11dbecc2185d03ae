/*
 * Turns the URL of a Feishu document into a preview of the visit plans in it. The document is
 * fetched first, its text goes to the plan extractor, and the plans found go with a new draft id,
 * the source and the warnings to the records step "previewFeishu". buildFieldSalesFeishuDraft
 * makes a draft of such input: the preview together with a hash of the local data it was compared
 * with.
 */
import { randomUUID } from "node:crypto";
import type {
  FeishuPlanPreviewRequest,
  FeishuPlanSource,
  FieldSalesFeishuPreview,
} from "../../../../shared/field-sales/feishu-import.ts";
import type { FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import type { FeishuDocumentSnapshot } from "../../feishu/documents/connector.ts";
import { hashFieldSalesFeishuApplySurface } from "./apply-surface.ts";
import type { FieldSalesFeishuDraft } from "./draft-store.ts";
import { buildFieldSalesFeishuPreview, type PreviewInput } from "./preview.ts";

/** Reads the document, has the model find the plans in it, and keeps what the page will review. */
export async function previewFieldSalesFeishuPlans(
  host: Host,
  request: FeishuPlanPreviewRequest,
  { signal = host.feishuLifetime.signal }: { signal?: AbortSignal } = {},
): Promise<FieldSalesFeishuPreview> {
  // Read as unknown, so that a missing request or a url that is no text ends in the error below
  // and not in a TypeError.
  const url: unknown = request?.url;
  if (!isNonBlank(url)) throw new Error("A Feishu document URL is required");
  const connector = host.feishuWorkspaceConnector;
  if (!connector) throw new Error("Feishu document connector is unavailable");
  // The same signal can stop this fetch and the extractor after it, but the records step at the
  // end doesn't get it.
  const document = await connector.fetchDocument(url.trim(), signal);
  const { title, content, embeddedResourceKinds } = document;
  const { plans } = await host.fieldSalesFeishuPlanExtractor({
    title,
    content,
    embeddedResourceKinds,
    workspacePath: host.activeProject.path || host.storageRoot,
    signal,
  });
  const input = {
    draftId: `feishu-plan-${randomUUID()}`,
    source: sourceOf(document),
    candidates: plans,
    warnings: warningsOf(document),
  };
  return (await host.fieldSalesRecords.run("previewFeishu", input)).preview;
}

export function buildFieldSalesFeishuDraft(input: PreviewInput, data: FieldSalesData): FieldSalesFeishuDraft {
  return {
    draftId: input.draftId,
    source: input.source,
    candidates: structuredClone([...input.candidates]),
    preview: buildFieldSalesFeishuPreview(input, data),
    localDataHash: hashFieldSalesFeishuApplySurface(data),
    createdAt: nowIso(),
    status: "draft",
  };
}

function sourceOf(document: FeishuDocumentSnapshot): FeishuPlanSource {
  const { sourceId, title, canonicalUrl, revisionId, contentHash, capturedAt } = document;
  return { sourceId, title, canonicalUrl, revisionId, contentHash, capturedAt };
}

/** The page puts them into the user's language. */
function warningsOf({ contentTruncated, embeddedResourceKinds }: FeishuDocumentSnapshot): string[] {
  // The Set gives one warning per kind: two embedded sheets make a single sentence.
  return [
    ...(contentTruncated ? ["Feishu document content was truncated for preview."] : []),
    ...[...new Set(embeddedResourceKinds)].map(
      (kind) => `Embedded ${kind === "sheet" ? "Sheet" : "Base"} content is unavailable and was not imported.`,
    ),
  ];
}
