import { plannedRequests } from "../members.ts";

export const socialSourceMembers = plannedRequests("social-source", [
  "chinaChannelSubmitJob",
  "chinaChannelGetJobStatus",
  "chinaChannelGetJobResult",
  "chinaChannelGetJobArtifacts",
  "chinaChannelDownloadMedia",
  "chinaChannelExportJson",
  "chinaChannelExportMarkdown",
  "youtubeSearch",
  "youtubeGetDetail",
  "socialSourceRedeem",
]);
