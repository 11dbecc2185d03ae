import { plannedRequests } from "../members.ts";

/** What starts, stops and resumes a turn. */
export const turnMembers = plannedRequests("session", [
  "submitPrompt",
  "pauseSession",
  "resumeSession",
  "resumePausedSubmission",
]);
