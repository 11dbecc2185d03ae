import { isOneOf } from "../../../../shared/rules.ts";

/** What the video models take, and what planning and quick films use. */
export const isShotDuration = isOneOf([5000, 10_000, 15_000]);

export const DEFAULT_SHOT_DURATION_MS = 15_000;
