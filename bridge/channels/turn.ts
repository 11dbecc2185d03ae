import type { SessionResponse } from "../../shared/session/session-response.ts";
import { plannedRequests, request } from "../members.ts";

/** What starts, stops and resumes a turn. */
export const turnMembers = {
  submitPrompt: request<[prompt: { sessionId: string; prompt: string }], SessionResponse>("session:submit-prompt"),
  pauseSession: request<[sessionId: string], SessionResponse>("session:pause-session"),
  resumeSession: request<[sessionId: string], SessionResponse>("session:resume-session"),
  ...plannedRequests("session", ["resumePausedSubmission"]),
};
