export { drainPromptCorvantaVideoQueue } from "./drain-videos.ts";
export {
  enqueuePromptCorvantaVideoGeneration,
  enqueueVelmoraVideo,
  waitForPromptVideoQueueJob,
} from "./enqueue-video.ts";
export { runVelmoraVideoGen } from "./run-gateway-video.ts";
export { runPromptCorvantaVideoGen } from "./run-video.ts";
