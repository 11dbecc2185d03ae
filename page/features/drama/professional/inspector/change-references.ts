import type {
  DramaReferenceRole,
  DramaShot,
  DramaShotReferenceBinding,
} from "../../../../../shared/drama/project-records.ts";
import { shotBindings } from "../../../../../shared/drama/shot-bindings.ts";
import { dramaReferenceError } from "../../studio/reference-error.ts";
import { setBindings } from "../board/episode-shots.ts";
import type { ProfessionalCanvas } from "../rooms.ts";

export interface ReferencePanel {
  canvas: ProfessionalCanvas;
  /** Why the last change wasn't made, or how an upload goes. Ends with the next change or selection. */
  notice: string;
}

export const bindingsOf = ({ draft }: ProfessionalCanvas, shot: DramaShot): DramaShotReferenceBinding[] =>
  shotBindings(shot, draft?.assetRevisions ?? []);

/** Changes the model or the mode of a shot, if its references allow it. */
export function changeShot(
  panel: ReferencePanel,
  shot: DramaShot,
  change: Pick<DramaShot, "mode"> | Pick<DramaShot, "referenceMode">,
): void {
  const { canvas } = panel;
  const bindings = bindingsOf(canvas, shot);
  if (isRefused(panel, dramaReferenceError({ ...shot, ...change }, bindings))) return;
  Object.assign(shot, change);
  if ("referenceMode" in change) setBindings(shot, bindings);
  canvas.changed();
}

export function toggleReference(panel: ReferencePanel, shotId: string, assetRevisionId: string): void {
  const { canvas } = panel;
  const shot = shotOf(canvas, shotId);
  const asset = canvas.draft?.assetRevisions.find(({ id }) => id === assetRevisionId);
  if (!shot || !asset) return;
  const role = asset.mimeType.startsWith("video/") ? "reference_video" : "reference_image";
  const bindings = bindingsOf(canvas, shot);
  const others = bindings.filter((binding) => binding.assetRevisionId !== assetRevisionId || binding.role !== role);
  const isAdded = others.length === bindings.length;
  const wanted = isAdded ? [...bindings, { assetRevisionId, role } as const] : others;
  if (isRefused(panel, isAdded ? dramaReferenceError(shot, wanted) : undefined)) return;
  setBindings(shot, wanted);
  canvas.changed();
}

/** A new frame takes the place of the old one; other references are added. */
export function withReferences(
  bindings: readonly DramaShotReferenceBinding[],
  role: DramaReferenceRole,
  assetIds: readonly string[],
): DramaShotReferenceBinding[] {
  const kept = role.endsWith("_frame") ? bindings.filter((binding) => binding.role !== role) : bindings;
  const isBound = (id: string) => kept.some((binding) => binding.role === role && binding.assetRevisionId === id);
  const added = assetIds.filter((id) => !isBound(id)).map((assetRevisionId) => ({ assetRevisionId, role }));
  return [...kept, ...added];
}

/** Says why a change isn't made. The drawing after it puts the control back. */
export function isRefused(panel: ReferencePanel, reason: string | undefined): boolean {
  panel.notice = reason ?? "";
  if (reason) {
    panel.canvas.status(reason);
    panel.canvas.update();
  }
  return reason !== undefined;
}

export const shotOf = ({ draft }: ProfessionalCanvas, shotId: string) => draft?.shots.find(({ id }) => id === shotId);
