import type { SessionResponse } from "../../shared/session/session-response.ts";
import { request } from "../members.ts";

export const commitMembers = {
  createCommit: request<[commit: { sessionId: string; message: string }], SessionResponse>("session:create-commit"),
  /** The next bootstrap data show the thread's folder as it is now. */
  refreshRepository: request<[sessionId: string], void>("session:refresh-repository"),
};
