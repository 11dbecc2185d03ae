import { randomUUID } from "node:crypto";
import type { ToolCallUse } from "../../shared/agent/tool-records.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";

/** What may be told of a call to the WeCom connector: names and types, never a value. */
export interface WecomCallDescription {
  /** Ties the records of one call together. */
  toolCorrelation: string | null;
  /** As the connector's catalogue names it, else "unknown". */
  operation: string;
  inputShape: { fields: Record<string, string>; missingRequired: string[] };
  isValid: boolean;
}

/** Records a call that was refused before anything was sent. */
export function logWecomPolicyRejection(
  host: CorvantaBackendHost,
  sessionId: string,
  call: ToolCallUse,
  errorCode: string,
): void {
  const effect = call.name === "wecom_read" ? "read" : "write";
  const { toolCorrelation, operation, inputShape, isValid } = host.describeWecomCall(call, effect);
  host.logDebugEvent("runtime_step", sessionId, {
    probe: "wecom_operation",
    requestId: randomUUID(),
    toolCorrelation,
    operation,
    effect,
    phase: "validation",
    outcome: "not_sent",
    verification: "unknown",
    // The input can't be to blame when it is valid.
    errorCode: errorCode === "WECOM_INVALID_INPUT" && isValid ? "WECOM_POLICY_REJECTED" : errorCode,
    requestDispatched: false,
    inputShape,
  });
}
