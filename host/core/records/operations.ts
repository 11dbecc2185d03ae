export { getLatestPromptSummary } from "./session-message.ts";
