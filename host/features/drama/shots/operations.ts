export { cancelDramaJobs, cancelPromptCorvantaDramaShot } from "./cancel-shot.ts";
export { runDramaQueueJob } from "./run-queue-job.ts";
export { generatePromptCorvantaDramaShots } from "./submit-shots.ts";
