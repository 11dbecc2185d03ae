// A request to a service that was on its way when the host was killed may have arrived, although its step looks cancelled.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { addToHistory } from "../../actions/executor/execution-history.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { SideEffectIdentity } from "./identity.ts";

/** Call it right before an approved request is sent. The record is shown if the host doesn't live to see the outcome. */
export async function claimRequest(
  host: CorvantaBackendHost,
  identity: SideEffectIdentity,
  recordIfCutOff: ExecutionRecord,
): Promise<void> {
  host.sideEffectActionLedger.set(identity.actionId, { ...identity, status: "claimed", record: recordIfCutOff });
  await host.saved();
}

/** Adds the record of each request that the last run left open to its thread. */
export function reportCutOffRequests(host: CorvantaBackendHost): void {
  for (const [actionId, entry] of host.sideEffectActionLedger) {
    const { status, record } = entry;
    if (status !== "claimed" || !record) continue;
    const approval = host.approvalHistory.find(({ id }) => id === record.commandId);
    if (approval) addToHistory(host, approval.sessionId, record);
    host.sideEffectActionLedger.set(actionId, { ...entry, status: "recovery_required" });
  }
}
