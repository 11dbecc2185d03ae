import type { DramaAsset, DramaMaterialOrigin } from "../../prompt-studio/studio/drama-studio.ts";

/** A picture that the image studio made for a quick draft. */
export interface DramaMaterialReturn {
  origin: DramaMaterialOrigin;
  asset?: DramaAsset;
  /** Present if the image studio reports something else than a picture. */
  outcome?: unknown;
  /** Puts the picture into the draft. Returns false if the draft can't take it. */
  apply(material: { draftId: string; projectId?: string; asset: DramaAsset }): boolean;
}

/** What has reached its draft, for as long as the page lives. */
const appliedReturns = new Set<string>();

/** Returns true if the picture was put into the draft now. The same picture returns to one draft once. */
export function applyPromptCorvantaDramaMaterialReturn(request: DramaMaterialReturn): boolean {
  const { origin, asset, outcome, apply } = request;
  if (outcome !== undefined || asset?.kind !== origin.kind) return false;
  const key = `${origin.draftId}:${origin.kind}:${asset.id}`;
  if (appliedReturns.has(key)) return false;
  const { draftId, projectId } = origin;
  if (!apply({ draftId, ...(projectId && { projectId }), asset })) return false;
  appliedReturns.add(key);
  return true;
}
