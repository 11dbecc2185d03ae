import type { SessionResponse } from "../../shared/session/session-response.ts";
import { request } from "../members.ts";

export const commitMembers = {
  createCommit: request<[commit: { sessionId: string; message: string }], SessionResponse>("session:create-commit"),
};
