// Moves chosen shots from an asset's old settings to the new ones.
import type { DramaAssetChangePreview, DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import type { DramaAssetChangeOrder } from "../../../../../shared/drama/requests.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { refreshQuietly } from "../lists.ts";
import { type AssetLibrary, say, whileBusy } from "../state.ts";
import { t } from "./texts.ts";

/** The texts of an asset's settings, in the order of the screen. */
export const BIBLE_FIELDS = ["appearance", "wardrobe", "environment", "style"] as const;

export interface BibleImpact {
  readonly opened: DramaAssetRevision;
  readonly saved: DramaAssetRevision;
  /** Absent before a check, during one, and after a refused change: then nothing can be applied. */
  preview: DramaAssetChangePreview | undefined;
  /** Stays on screen after a refused change. */
  shown: DramaAssetChangePreview["targets"];
  /** The ids of the shots, by the position of their target. */
  ticked: Set<string>[];
  status: string;
  /** Whether the dialog that shows this is still open. */
  isOpen(): boolean;
  close(): void;
}

export function checkImpact(library: AssetLibrary, impact: BibleImpact): Promise<void> {
  return whileBusy(library, async () => {
    impact.preview = undefined;
    impact.shown = [];
    impact.status = t("checking");
    library.render();
    try {
      const check = library.api.previewPromptCorvantaDramaAssetChange;
      if (!check) throw new Error(t("check.noService"));
      const preview = await check({ fromRevisionId: impact.opened.id, toRevisionId: impact.saved.id });
      impact.preview = preview;
      impact.shown = preview.targets;
      impact.ticked = preview.targets.map(() => new Set());
      impact.status = t(preview.targets.length > 0 ? "choose" : "unused");
    } catch (error) {
      impact.status = t("check.failed", { reason: dramaAuthoringErrorMessage(error) });
    }
  });
}

export function applyImpact(library: AssetLibrary, impact: BibleImpact): Promise<void> {
  const { opened, saved, preview } = impact;
  const apply = library.api.applyPromptCorvantaDramaAssetChange;
  const targets = chosenTargets(impact);
  if (!preview || !apply || targets.length === 0) return Promise.resolve();
  return whileBusy(library, async () => {
    impact.status = t("applying");
    library.render();
    try {
      const { fingerprint } = preview;
      await apply({ fromRevisionId: opened.id, toRevisionId: saved.id, fingerprint, targets });
      if (!library.alive || !impact.isOpen()) return;
      impact.close();
      await refreshQuietly(library);
      say(library, t("applied", { count: targets.flatMap(({ shotIds }) => shotIds).length }));
    } catch (error) {
      // The projects may have changed since the check, so the user has to look again.
      impact.preview = undefined;
      impact.status = dramaAuthoringErrorMessage(error);
    }
  });
}

/** Nothing while there is no valid preview. */
export function chosenTargets({ preview, ticked }: BibleImpact): DramaAssetChangeOrder["targets"] {
  return (preview?.targets ?? []).flatMap(({ projectId, episodeId, shotIds }, position) => {
    const chosen = shotIds.filter((id) => ticked[position]!.has(id));
    return chosen.length > 0 ? [{ projectId, episodeId, shotIds: chosen }] : [];
  });
}
