// What a turn asks about WeCom before and while it runs.
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import type { WecomCallDescription } from "../../../diagnostics/wecom-rejection.ts";
import { getWecomOperation, validateWecomRequest } from "../catalog/catalog.ts";
import type { WecomEffect } from "../catalog/operation-spec.ts";
import { selectWecomMediaReceipt } from "../files/media-choice.ts";
import { buildWecomReadGrantDetail as readGrantDetail } from "../tools/approval-texts.ts";
import { wecomDiagnosticShape, wecomToolCorrelation } from "../tools/diagnostics.ts";
import { wecomSessionResourceFacts } from "../tools/resource-metadata.ts";

export function wecomReadNeedsGrant(host: Host, call: ToolCallUse, sessionId: string, turnId: string | null): boolean {
  // A read outside any turn always needs a grant. So does one whose turn differs from the granted
  // one: a grant for m1 doesn't cover m2. A write never does, since it has its own approval.
  return call.name === "wecom_read" && (turnId === null || host.wecomReadGrants.get(sessionId) !== turnId);
}

export const buildWecomReadGrantDetail = (_host: Host, reads: readonly ToolCallUse[]): string => readGrantDetail(reads);

/**
 * Describes a call for the log without its values. The operation's name is taken from the
 * catalogue and not from the input, so text that the model made up appears as "unknown".
 */
export function describeWecomCall(_host: Host, { id, input }: ToolCallUse, effect: WecomEffect): WecomCallDescription {
  return {
    toolCorrelation: wecomToolCorrelation(id),
    operation: getWecomOperation(input.operation)?.operation ?? "unknown",
    inputShape: wecomDiagnosticShape(input),
    isValid: validateWecomRequest(input, effect) !== null,
  };
}

/** Of the stored login; null without one. Starts no client. */
export const storedWecomBinding = (host: Host): Promise<string | null> =>
  host.wecomWorkspaceConnector.connection.storedFingerprint();

/** The documents and uploads that the thread has seen under the present login. */
export async function wecomSessionFacts(host: Host, sessionId: string, prompt: string): Promise<string[]> {
  // A session that isn't there counts as one without history and so yields no facts.
  const { executionHistory = [], messages = [] } = host.sessions.get(sessionId) ?? {};
  // Saves asking the connector for its login in threads that never touched WeCom. It relies on the
  // labels' prefix, as in "WeCom read evidence": a new kind of record with another prefix wouldn't
  // count.
  const hasWecomSessionActivity = executionHistory.some(({ label }) => label.startsWith("WeCom "));
  const binding = hasWecomSessionActivity && (await storedWecomBinding(host));
  // Without a login there is nothing to compare the records with, so none of them is told.
  if (!binding) return [];
  // What the user last wrote is passed on beside the prompt, as the two may differ. Undefined if
  // the user has written nothing.
  const typed = messages.findLast(({ role }) => role === "user")?.content;
  // Uploads are chosen by time too, hence the clock; documents are matched by login alone.
  const media = selectWecomMediaReceipt(executionHistory, binding, prompt, Date.now(), typed);
  return [...wecomSessionResourceFacts(executionHistory, binding), ...media.facts];
}
