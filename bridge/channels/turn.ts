import type {
  InferenceAcceptance,
  ResumePausedSubmissionRequest,
  SubmitPromptRequest,
} from "../../shared/session/session-requests.ts";
import type { SessionResponse } from "../../shared/session/session-response.ts";
import { request } from "../members.ts";

/** What starts, stops and resumes a turn. */
export const turnMembers = {
  submitPrompt: request<[prompt: SubmitPromptRequest], SessionResponse>("session:submit-prompt"),
  pauseSession: request<[sessionId: string], SessionResponse>("session:pause-session"),
  resumeSession: request<[sessionId: string], SessionResponse>("session:resume-session"),
  resumePausedSubmission: request<[resume: ResumePausedSubmissionRequest], InferenceAcceptance>(
    "session:resume-paused-submission",
  ),
};
