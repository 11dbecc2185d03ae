import { withoutLocalPaths } from "../../../../shared/video/local-paths.ts";
import { ExplainedRenderError, RENDER_FAILURES, type RenderFailure } from "../../../../shared/video/render-failure.ts";

const MAX_COMPLAINT = 400;

/** The scene passed the static check, but gave no video. Its message is for the model that wrote the scene. */
export class SceneFaultError extends ExplainedRenderError {
  constructor(failure: RenderFailure, complaint = "") {
    super(failure, withoutLocalPaths(complaint).trim().slice(0, MAX_COMPLAINT) || RENDER_FAILURES[failure]);
  }
}
