import type { TextKey } from "./texts.ts";

export type Stage = "idle" | "validate" | "upload" | "execute" | "processing" | "preview" | "complete" | "failed";

export interface Progress {
  stage: Stage;
  /** The shares of the steps; the service itself doesn't say how far it is. */
  percent: number;
  body: TextKey;
}

const percents: Record<Stage, number> = {
  idle: 0,
  validate: 5,
  upload: 12,
  execute: 34,
  processing: 46,
  preview: 88,
  complete: 100,
  failed: 100,
};

export const progressAt = (stage: Stage): Progress => ({ stage, percent: percents[stage], body: `${stage}Body` });

const TICK = 2_000;
/** Three minutes. */
const LONG_AFTER_TICKS = 90;

/** Creeps on while the service is at work, and never reaches the next step. Returns the function that stops it. */
export function startProcessingProgress(show: (progress: Progress) => void): () => void {
  let { percent } = progressAt("processing");
  let ticks = 0;
  show(progressAt("processing"));
  const timer = setInterval(() => {
    ticks++;
    percent = Math.min(85, percent + (percent < 70 ? 1 : 0.25));
    show({ stage: "processing", percent, body: ticks > LONG_AFTER_TICKS ? "processingLong" : "processingBody" });
  }, TICK);
  return () => clearInterval(timer);
}
