export * from "../planning/operations.ts";
export { expandPromptCorvantaDramaSettlement } from "./expand-settlement.ts";
export { refinePromptCorvantaDramaScript } from "./refine-script.ts";
export { resolvePromptCorvantaDramaAuthoringProposal } from "./resolve-proposal.ts";
export { revisePromptCorvantaDramaShot } from "./revise-shot.ts";
