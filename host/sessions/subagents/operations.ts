export {
  createSubagentGraph,
  listSubagentStatuses,
  ownsMainAgentInspection,
  registerMainAgentOfTurn,
  restoreSubagentGraph,
} from "./host-graph.ts";
