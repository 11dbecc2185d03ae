import { plannedRequests } from "../members.ts";

export const artifactMembers = plannedRequests("artifact", [
  "getArtifactFileCapabilities",
  "performArtifactFileAction",
  "revealArtifactForSpectacle",
  "monsterLaunchSpectacle",
]);
