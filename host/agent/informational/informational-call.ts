import { randomUUID } from "node:crypto";
import type { EvidenceResource } from "../../../shared/agent/evidence-snapshot.ts";
import type { ToolCallUse, ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import type { AgentRole } from "../../../shared/session/progress/step-rules.ts";
import type { TimelineToolReference } from "../../../shared/session/progress/task-timeline.ts";
import type { TurnEvidenceLedger } from "../../context/evidence/ledger.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { providerToolTimelineRef } from "../../sessions/timeline/tool-references.ts";
import { agentRoleForInformationalToolCall } from "../tools/classification.ts";

/** What the tools read of the prompt context of the request that the model is answering. */
export interface ToolPromptContext {
  sessionId?: string | null;
  workspacePath: string | null;
}

/** A call that has passed the gate. */
export interface InformationalCall {
  /** As the policy has normalised it. */
  toolCall: ToolCallUse;
  ownerId: string | null;
  promptContext: ToolPromptContext;
  policy: ToolPolicyContext;
  ledger: TurnEvidenceLedger | null;
  /** The round of the tool loop, stamped on the evidence. */
  round: number;
  step: ToolStep;
  /** For `read_file`, the file that the ledger resolved the call to. */
  readTarget?: EvidenceResource;
}

/** The one runtime step of a call, which moves from "active" to "done" or "failed". */
export interface ToolStep {
  id: string;
  agentRole: AgentRole | undefined;
  toolRef: TimelineToolReference;
  push(
    title: string,
    detail: string,
    status: "active" | "done" | "failed",
    toolRef?: TimelineToolReference,
    output?: string,
  ): void;
}

export function createToolStep(host: CorvantaBackendHost, toolCall: ToolCallUse): ToolStep {
  const id = `command-${Date.now()}-${randomUUID().slice(0, 8)}`;
  const agentRole = agentRoleForInformationalToolCall(toolCall) ?? undefined;
  const ownRef = providerToolTimelineRef(toolCall, host.wecomCatalog?.wecomOperationLabel);
  return {
    id,
    agentRole,
    toolRef: ownRef,
    push(title, detail, status, toolRef = ownRef, output) {
      host.recordRuntimeStep({ id, kind: "command", title, detail, status, agentRole, toolRef, output });
    },
  };
}

/** Tells the model the id under which it can cite what it has just read. */
export function withEvidenceLine(content: string, observationId: string | null | undefined): string {
  return observationId ? `${content}\n\nEvidence: evidence_ref=${observationId}` : content;
}
