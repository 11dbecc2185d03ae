import { plannedRequests } from "../members.ts";

export const documentationMembers = plannedRequests("desktop", ["getDocumentationPage"]);
