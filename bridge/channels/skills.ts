import { plannedRequests } from "../members.ts";

export const skillMembers = plannedRequests("skill", [
  "getMcpRegistry",
  "updateMcpRegistry",
  "testMcpServer",
  "invokeMcpServer",
  "getSkillRegistry",
  "updateSkillRegistry",
  "runSkillExecution",
]);

/** Installing and removing skills. */
export const skillManagementMembers = plannedRequests("skill", [
  "selectSkillInstallSource",
  "previewSkillInstall",
  "applySkillInstall",
  "removeSkill",
  "readSkillDraft",
]);
