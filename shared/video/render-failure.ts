/** Why a render gave no video. The sentences are fixed, since an error's own text may name paths or come from the scene. */
export const RENDER_FAILURES = {
  scene_refused: "The model's scene did not pass the safety check, so no video was made.",
  scene_threw: "The model's scene stopped with an error while it was drawn, so no video was made.",
  scene_hung: "A frame of the scene took too long to draw, so no video was made.",
  scene_reached_out:
    "The scene tried to load something other than your materials and was stopped, so no video was made.",
  blank_frame: "The first, middle or last frame was one flat color, so no video was made.",
  browser_ended:
    "The browser that draws the frames ended unexpectedly, so no video was made. Corvanta's terminal shows what it said.",
  material_changed: "A picture or file was moved or changed after you confirmed it, so no video was made.",
  stopped:
    "The render was stopped before there was a video. Type /clip-corvanta in this chat to open it and generate it again.",
} as const;

export type RenderFailure = keyof typeof RENDER_FAILURES;

export const isRenderFailure = (value: unknown): value is RenderFailure =>
  typeof value === "string" && Object.hasOwn(RENDER_FAILURES, value);

const SCENE_FAULTS: readonly RenderFailure[] = ["scene_threw", "scene_hung", "scene_reached_out", "blank_frame"];

/** What another scene can mend. A check of its source is reported apart from these. */
export const isSceneFault = (failure: RenderFailure | undefined): failure is RenderFailure =>
  failure !== undefined && SCENE_FAULTS.includes(failure);

/** An error whose cause the user can be told. */
export class ExplainedRenderError extends Error {
  readonly failure: RenderFailure;

  constructor(failure: RenderFailure, message: string, options?: ErrorOptions) {
    super(message, options);
    this.failure = failure;
  }
}

/** The driver begins its standard error with the failure in brackets, where it knows one. */
const NAMED_FAILURE = /^\[(\w+)\] */;

export function failureOf(fault: unknown): RenderFailure | undefined {
  if (fault instanceof ExplainedRenderError) return fault.failure;
  const named = typeof fault === "string" && NAMED_FAILURE.exec(fault)?.[1];
  return isRenderFailure(named) ? named : undefined;
}

/** What the driver says after the failure's name: which frame, and what the scene threw. */
export const complaintOf = (fault: unknown): string =>
  typeof fault === "string" ? fault.replace(NAMED_FAILURE, "") : "";
