import { plannedRequests } from "../members.ts";

export const commitMembers = plannedRequests("session", ["createCommit"]);
