/*
 * Ties the sub-agent graph to the host's saving and restoring: a snapshot goes out, a rebuilt
 * graph comes in.
 */
import type { Subject } from "../../subject.ts";
import type { SubagentExecutionGraph } from "./execution-graph.ts";
import * as operations from "./operations.ts";
import { isSubagentGraphSnapshot } from "./stored-graph.ts";

export const subagents: Subject<{ subagentExecutionGraph: SubagentExecutionGraph }, typeof operations> = {
  operations,
  save: { subagentExecutionGraph: (host) => host.subagentExecutionGraph.snapshot() },
  restore(host, { document: { subagentExecutionGraph: graph } }) {
    // With null the logs are read whole, so a rejected snapshot still yields a graph.
    host.subagentExecutionGraph = host.restoreSubagentGraph(isSubagentGraphSnapshot(graph) ? graph : null);
  },
};
