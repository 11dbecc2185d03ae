import type { TargetOf } from "../../../../shared/attention/records.ts";
import { createSignal } from "../../../../shared/signal.ts";

/** Settles the notice of a result that is on the screen. */
export const resultViewed = createSignal<TargetOf<"image-to-ui-result">>();
