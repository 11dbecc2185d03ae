import type { DramaProjectDocument } from "../../../../../shared/drama/project-records.ts";
import { dramaRatio } from "../../../../../shared/drama/reading-rules.ts";
import { proportionOf } from "../../../prompt-studio/look/ratio-choice.ts";

/** The `style` of whatever shows a film or its shots: their proportion. */
export const filmStyle = (film: Pick<DramaProjectDocument, "ratio">): string =>
  `--ratio: ${proportionOf(dramaRatio(film))}`;
