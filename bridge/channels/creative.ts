import { plannedRequests } from "../members.ts";

export const creativeMembers = plannedRequests("plugin", [
  "updatePluginRegistry",
  "videoReelmarkRecommend",
  "clipCorvantaSuggestCustomization",
  "videoCorvantaClassifyContext",
  "videoCorvantaPersistContext",
  "runFigmaImageGen",
  "runSpriteAnimate",
]);
