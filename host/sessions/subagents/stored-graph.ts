/*
 * Decides whether a saved value may be used as the graph's snapshot: it needs schema version 1,
 * mains and nodes of the fitting kind, and framed receipts.
 */
import { z } from "zod";
import { isRecord } from "../../../shared/rules.ts";
import type { SubagentGraphSnapshot } from "./graph-records.ts";

const anyRecord = z.custom<Record<string, unknown>>(isRecord);
/**
 * The identity must be a record before its kind is read, so an entry without one fails the test
 * and doesn't throw.
 */
const ofKind = (kind: string) => anyRecord.refine(({ identity }) => isRecord(identity) && identity.kind === kind);

const SubagentGraph = z.object({
  schemaVersion: z.literal(1),
  mains: z.array(ofKind("main_agent")),
  nodes: z.array(ofKind("subagent")),
  receipts: z.array(z.object({ executionId: z.string(), receipt: anyRecord, fingerprint: z.string() })),
});

/** Tests only the frame: each entry is judged when the graph is rebuilt. */
export const isSubagentGraphSnapshot = (value: unknown): value is SubagentGraphSnapshot =>
  SubagentGraph.safeParse(value).success;
