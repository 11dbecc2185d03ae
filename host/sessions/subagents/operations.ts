export {
  getRetainedToolResult,
  listSubagentStatuses,
  ownsMainAgentInspection,
  registerMainAgentOfTurn,
  restoreSubagentGraph,
} from "./host-graph.ts";
