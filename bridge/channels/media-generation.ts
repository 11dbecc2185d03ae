import type {
  ImageBatchResponse,
  PromptCorvantaImageProgress,
  PromptCorvantaImageRequest,
  PromptCorvantaMediaCatalog,
  PromptCorvantaMediaTask,
  PromptCorvantaVideoGenerationRequest,
  PromptCorvantaVideoProgress,
  VideoJobResponse,
} from "../../shared/media/generation.ts";
import type { Session } from "../../shared/session/session.ts";
import { request, requestWithProgress } from "../members.ts";

export const mediaGenerationMembers = {
  /** Tells one connected account from another; null while there is none. */
  currentVelmoraOwner: request<[], string | null>("media:current-velmora-owner"),
  getPromptCorvantaMediaCatalog: request<[], PromptCorvantaMediaCatalog>("media:get-prompt-corvanta-media-catalog"),
  getPromptCorvantaMediaTasks: request<[], PromptCorvantaMediaTask[]>("media:get-prompt-corvanta-media-tasks"),
  /** Leaves out the threads that hold another account's media. */
  readPromptCorvantaMediaSessions: request<[sessionIds: string[]], Session[]>(
    "media:read-prompt-corvanta-media-sessions",
  ),
  /** Fetches a paid image again and never orders one. Null if there is nothing to fetch. */
  recoverPromptCorvantaImageTask: request<[task: { logicalTaskId: string }], ImageBatchResponse | null>(
    "media:recover-prompt-corvanta-image-task",
  ),
  runPromptCorvantaImageGen: requestWithProgress<
    PromptCorvantaImageRequest,
    PromptCorvantaImageProgress,
    ImageBatchResponse
  >("media:run-prompt-corvanta-image-gen"),
  /** A job that is still "running" in the answer goes on in the background. */
  enqueuePromptCorvantaVideoGeneration: requestWithProgress<
    PromptCorvantaVideoGenerationRequest,
    PromptCorvantaVideoProgress,
    VideoJobResponse
  >("media:enqueue-prompt-corvanta-video-generation"),
};
