import { plannedRequests } from "../members.ts";

export const mediaMembers = plannedRequests("media", [
  "getPromptCorvantaCreditStatus",
  "redeemPromptCorvantaCode",
  "getPromptCorvantaVideoCreditStatus",
  "redeemPromptCorvantaVideoCode",
  "getPromptCorvantaMediaCatalog",
  "getPromptCorvantaMediaTasks",
  "readPromptCorvantaMediaSessions",
  "recoverPromptCorvantaImageTask",
  "runPromptCorvantaImageGen",
  "proposePromptCorvantaRevision",
  "persistPromptCorvantaRevisionDraft",
  "dismissPromptCorvantaRevisionDraft",
  "rememberPromptCorvantaDirection",
  "downloadPromptCorvantaVideo",
  "savePromptCorvantaImage",
  "savePromptCorvantaVideo",
  "preparePromptCorvantaVideoHandoff",
  "prepareLocalVideoPreview",
  "prepareCompatibleLocalVideoPreview",
]);
