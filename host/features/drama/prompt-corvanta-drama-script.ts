// Loaded by the first task that writes shots or production notes.

export { parseDramaScriptProposal, parseDramaSettlementExpansion, parseDramaShotRevision } from "./script/answers.ts";
export {
  buildDramaScriptPrompt,
  buildDramaSettlementExpansionPrompt,
  buildDramaShotRevisionPrompt,
} from "./script/prompts.ts";
