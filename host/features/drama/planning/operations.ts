export { applyPromptCorvantaDramaEpisodePlan } from "./adopt-plan.ts";
export { checkPromptCorvantaDramaContinuity } from "./check-continuity.ts";
export { planPromptCorvantaDramaEpisode } from "./request-plan.ts";
