export { restoreToolLoopCheckpoints } from "./checkpoint-restore.ts";
export { consumeToolLoopCheckpoint, persistToolLoopCheckpoint } from "./checkpoint-store.ts";
