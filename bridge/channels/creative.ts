import { plannedRequests } from "../members.ts";

export const creativeMembers = plannedRequests("plugin", ["runFigmaImageGen", "runSpriteAnimate"]);
