// What every informational call passes before its tool runs: its read target, Security Center, the tool-call policy.
import { toolErrorResult, toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { FilePolicyContext } from "../policy/policy-context.ts";
import { validateReadFileArguments } from "../policy/read-arguments.ts";
import { validateProviderToolCall } from "../policy/validate-tool-call.ts";
import { rejectionResult } from "../policy/validation.ts";
import { createToolStep, type InformationalCall } from "./informational-call.ts";

/**
 * The key `refusal` tells the two apart: it holds the finished result to hand back in place of
 * running the tool.
 */
export type GateOutcome = InformationalCall | { refusal: ToolCallResult };

export async function passGate(
  host: CorvantaBackendHost,
  request: Omit<InformationalCall, "policy" | "step">,
): Promise<GateOutcome> {
  // The lookup goes by the prompt context object itself, so a copy with equal fields finds no
  // policy and is refused.
  const policy = host.providerToolPolicyContextByPromptContext.get(request.promptContext);
  if (!policy) {
    logRejection(host, request, "WECOM_POLICY_REJECTED");
    return { refusal: rejectionResult(request.toolCall, "no associated policy context for this provider prompt.") };
  }

  // The step exists before the read is resolved, because `resolveRead` reports a missing file on
  // it and sets its target.
  const given = { ...request, policy, step: createToolStep(host, request.toolCall) };
  const call = request.toolCall.name === "read_file" ? resolveRead(given) : given;
  if ("refusal" in call) return call;

  const { toolCall, ownerId, ledger } = call;
  // False for other tools. For a read it is the path that the ledger resolved, no longer what the
  // model typed.
  const readPath = toolCall.name === "read_file" && toolInputString(toolCall, "path");
  const readPolicy =
    (ownerId && readPath && (await host.expertDependencyReadPolicy(policy, ownerId, readPath))) || policy;
  let filePolicy: FilePolicyContext;
  // A refusal arrives here as an exception. It becomes a tool error, so the model reads the reason
  // and the turn goes on.
  try {
    // Without the ledger: the path is resolved already, and each further resolution would be recorded as evidence.
    filePolicy = host.fileCallPolicy(toolCall, readPolicy);
  } catch (error) {
    return { refusal: toolErrorResult(toolCall, String(error)) };
  }

  // The call that is handed on takes the normalised input from here but keeps the turn's own
  // `policy`, not `filePolicy`.
  const validation = validateProviderToolCall(toolCall, filePolicy, ledger, { wecomCatalog: host.wecomCatalog });
  if (validation.ok) return { ...call, toolCall: validation.toolCall };
  logRejection(host, call, "WECOM_INVALID_INPUT");
  return { refusal: validation.result };
}

/** Points a `read_file` call at the file that the turn's evidence says it means. */
function resolveRead(call: InformationalCall): GateOutcome {
  const { toolCall, ownerId, ledger, step } = call;
  const invalid = validateReadFileArguments(toolCall);
  if (invalid) return { refusal: invalid };

  const resourceRef = toolInputString(toolCall, "resource_ref");
  const requestedPath = toolInputString(toolCall, "path");
  const unknownRef = (why: string) => ({ refusal: rejectionResult(toolCall, `unknown_resource_ref: ${why}`) });
  // Without a ledger a plain path passes unresolved and without a `readTarget`, while a reference
  // has nothing to be looked up in.
  if (!ledger) return resourceRef ? unknownRef("No verified resource ledger for this turn.") : call;
  if (ownerId && ownerId !== ledger.sessionId) return unknownRef("The resource ledger belongs to a different session.");

  const resolution = ledger.resolveReadTarget({ resourceRef, requestedPath });
  // Only this outcome leaves a failed step; the other refusals here reach the model alone.
  if (resolution.kind === "not_found") {
    step.push("read_file 失败", `${requestedPath ?? ""}\nFile not found in the selected workspace.`, "failed");
  }
  if (resolution.kind !== "resolved")
    return { refusal: toolErrorResult(toolCall, ledger.formatReadRefusal(resolution)) };
  const { resource } = resolution;
  // The user reads which file it was, also where the model gave only a reference.
  step.toolRef.target = resource.displayValue;
  // The input is copied, so the model's original call stays as it was. Later stages find the file
  // under `path`, whichever argument named it.
  return {
    ...call,
    toolCall: { ...toolCall, input: { ...toolCall.input, path: resource.displayValue } },
    readTarget: resource,
  };
}

function logRejection(
  host: CorvantaBackendHost,
  { toolCall, ownerId }: { toolCall: ToolCallUse; ownerId: string | null },
  code: string,
): void {
  // A call without an owner is logged under the session of the running execution, and not at all
  // if there is none.
  const sessionId = ownerId ?? executionContext.getStore();
  if (toolCall.name === "wecom_read" && sessionId) host.logWecomPolicyRejection(sessionId, toolCall, code);
}
