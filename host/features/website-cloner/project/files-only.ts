import type { SessionRequestOptions } from "../../../agent/model-call/model-call.ts";
import { writeFileTool } from "../../../context/tools/tool-catalogue.ts";

/** For a request that is answered with whole files: the definitions of all other tools would only be paid for. */
export const filesOnly = {
  forceToolName: writeFileTool.name,
  toolDefinitions: [writeFileTool],
  agentRole: "coding",
  timeoutMs: 300_000,
} satisfies SessionRequestOptions;
