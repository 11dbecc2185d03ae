/*
 * Ties the feature to the host: it declares the state that the host keeps for it, the operations
 * on its threads, the answers to the page's requests and what counts as busy. The cancel functions
 * link these parts: starting a task adds one, its final status removes it, and the host is busy
 * while one is left.
 */
import { imageToUiConfirmationMembers, imageToUiRequests } from "../../../bridge/channels/image-to-ui.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { createImageToUiQuestions, type ImageToUiQuestions } from "./desktop/page-questions.ts";
import { assembleImageToUi } from "./desktop/wiring.ts";
import { failureOf } from "./operations/messages.ts";
import { startImageToUiTask, updateImageToUiTask } from "./task/task-session.ts";

export interface ImageToUiState {
  /** Ends the job of a thread; held until the job ends. */
  readonly imageToUiTaskCancels: Map<string, () => void>;
  readonly imageToUiQuestions: ImageToUiQuestions;
}

const operations = { startImageToUiTask, updateImageToUiTask };

function registerImageToUiIpc(door: RequestDoor, host: CorvantaBackendHost): void {
  // The questions object is the one made in `createState`, so the page's answers reach the same
  // object that asks.
  door.answer(imageToUiConfirmationMembers, host.imageToUiQuestions);
  door.answer(imageToUiRequests, assembleImageToUi(host), () =>
    failureOf("invalid_request", "当前窗口无法使用 Tessarin。"),
  );
}

export const imageToUi: Subject<ImageToUiState, typeof operations> = {
  operations,
  createState: ({ options }) => ({
    imageToUiTaskCancels: new Map(),
    imageToUiQuestions: createImageToUiQuestions(options.sendToPage),
  }),
  // The map's keys are thread ids, which lets it be listed with the state held by session.
  bySession: (host) => [host.imageToUiTaskCancels],
  answer: registerImageToUiIpc,
  // Gives `false` when no job is held, otherwise the reason in both languages.
  busy: (host) =>
    host.imageToUiTaskCancels.size > 0 && { "zh-CN": "生成 UI 项目", "en-US": "Generating a user interface" },
  dispose: { sessionWork: (host) => host.imageToUiQuestions.end() },
};
