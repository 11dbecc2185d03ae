// What attention asks of the creative features. Each joins with its own members; until then none of its results opens.
import type { TargetOf, TaskAttentionRecord } from "../../../../shared/attention/records.ts";
import type { DramaResult } from "./drama-result-view.ts";

export interface ResultRoute<Target> {
  /** Resolves to true when the result is shown; throws `TaskAttentionTargetMissingError` when it is gone. */
  open(target: Target, record?: TaskAttentionRecord): Promise<boolean>;
  /** True while exactly this result, finished, is what the studio shows. */
  isExactOpen(target: Target): boolean;
}

/** A side of the prompt studio. */
export interface StudioRoute<Target> extends ResultRoute<Target> {
  /** Switches the open studio to this side. */
  reveal(): void;
}

export interface Studios {
  image?: StudioRoute<TargetOf<"prompt-image-result">>;
  video?: StudioRoute<TargetOf<"prompt-video-result">>;
  imageToUi?: ResultRoute<TargetOf<"image-to-ui-result">>;
  /** True while the drama studio shows what became of this shot or film. */
  isDramaShown?(target: TargetOf<"prompt-drama-result">): boolean;
  loadDramaResult?(target: TargetOf<"prompt-drama-result">): Promise<DramaResult | null>;
}

export const studios: Studios = {};

export function joinAttention(members: Studios): void {
  Object.assign(studios, members);
}
