import type { TurnRecord } from "../../../shared/agent/tool-records.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { TurnEvidenceLedger } from "../../context/evidence/ledger.ts";
import type { ProviderPromptContext } from "./prompt-context-record.ts";

/** What stays the same from a turn's first model call to its last. */
export interface Turn extends TurnOwner, Readonly<TurnRecord> {
  readonly workspacePath: string;
  readonly frozenRoute: FrozenProviderRoute | null;
  /** Null without a workspace. */
  readonly evidenceLedger: TurnEvidenceLedger | null;
  readonly providerPromptContext: ProviderPromptContext;
}

export interface TurnOwner {
  readonly sessionId: string;
  readonly submissionId: string;
  readonly operationId: string;
  readonly turnMessageId: string;
}

/** Work that no queue and no operation owns is named after its turn. */
export function turnOwner(
  sessionId: string,
  turnMessageId: string,
  ids: { submissionId?: string | null; operationId?: string | null },
): TurnOwner {
  const direct = `direct:${turnMessageId}`;
  return { sessionId, turnMessageId, submissionId: ids.submissionId ?? direct, operationId: ids.operationId ?? direct };
}
