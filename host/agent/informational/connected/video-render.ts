/*
 * Hands a video render call to the host together with its policy and the active turn's id, and
 * returns the host's result unchanged.
 */
import type { ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InformationalCall } from "../informational-call.ts";

export async function renderVideo(
  host: CorvantaBackendHost,
  { toolCall, policy }: InformationalCall,
): Promise<ToolCallResult> {
  return host.executeVideoCorvantaRenderToolCall(toolCall, policy, host.activeRuntimeTurnMessageId);
}
