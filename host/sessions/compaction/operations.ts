export { endCompactionPause } from "./attempt.ts";
export { resumeDeferredCompaction } from "./compaction-job.ts";
export {
  compactContext,
  enqueueAutomaticCompaction,
  retryContextCompaction,
  shouldAutomaticallyCompact,
} from "./compaction-requests.ts";
export { compactSessionHistoryIfNeeded } from "./inline-compaction.ts";
export { isCompactionSafeBoundary } from "./safe-boundary.ts";
