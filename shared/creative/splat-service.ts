/** The service that turns a picture into a model, as the page reaches it. */
export interface SplatService {
  /** The paths of its tasks are appended to it. */
  apiBaseUrl: string;
  /** Where the service keeps its results, and what it computes them with: both are paths on its own machine. */
  outputDir: string;
  modelPath: string;
}
