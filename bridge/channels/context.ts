import { plannedRequests } from "../members.ts";

export const contextMembers = plannedRequests("session", [
  "compactContext",
  "retryContextCompaction",
  "confirmSemanticMemoryCandidate",
]);

export const mentionMembers = plannedRequests("workspace", ["searchMentions"]);
