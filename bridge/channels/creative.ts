import { plannedRequests } from "../members.ts";

export const creativeMembers = plannedRequests("plugin", [
  "videoReelmarkRecommend",
  "clipCorvantaSuggestCustomization",
  "videoCorvantaClassifyContext",
  "videoCorvantaPersistContext",
  "runFigmaImageGen",
  "runSpriteAnimate",
]);
