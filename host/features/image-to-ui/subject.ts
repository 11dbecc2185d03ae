import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { startImageToUiTask, updateImageToUiTask } from "./task/task-session.ts";

export interface ImageToUiState {
  /** Ends the job of a thread; held until the job ends. */
  readonly imageToUiTaskCancels: Map<string, () => void>;
}

const operations = { startImageToUiTask, updateImageToUiTask };

export const imageToUi: Subject<ImageToUiState, typeof operations> = {
  operations,
  createState: () => ({ imageToUiTaskCancels: new Map() }),
  bySession: (host: CorvantaBackendHost) => [host.imageToUiTaskCancels],
};
