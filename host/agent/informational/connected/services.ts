// What the connected tools need of the features behind them, which lie on a higher floor and are reached through the host.
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import type { CatalogueTool } from "../../../context/tools/tool-catalogue.ts";
import type { WecomCatalog } from "../../policy/connector-requests.ts";
import type { OwnedTurn } from "./owned-turn.ts";

interface FeishuDocumentAnswer {
  title: string;
  kind: string;
  revisionId: unknown;
  contentHash: string;
  status: string;
  content: string;
  contentTruncated: boolean;
}

export interface FeishuDocumentReader {
  searchDocuments(
    search: { query: string; pageSize: number; pageToken?: string },
    signal: AbortSignal,
  ): Promise<{ items: { canonicalUrl: string }[] }>;
  fetchDocument(url: string, signal: AbortSignal, start?: number): Promise<FeishuDocumentAnswer>;
}

export interface WecomReader {
  /** Changes with the connected account. */
  bindingFingerprint(): Promise<string>;
  execute(request: Record<string, unknown>, options: object): Promise<unknown>;
}

export interface SafeWecomResult {
  outcome: string;
  errorCode?: string;
}

/** Copies verified downloads into the workspace. */
export interface WecomDownloadDelivery {
  persistDownload(download: unknown): Promise<unknown>;
  verifiedActions(): Promise<ToolActionResult[]>;
  discard(): Promise<void>;
}

export interface WecomDownloadOwner extends OwnedTurn {
  bindingFingerprint: string;
  assertOwner(): Promise<void>;
  withLease<Result>(destinationPath: string, copy: () => Promise<Result>): Promise<Result>;
}

export interface WecomRules extends WecomCatalog {
  readonly toolDefinitions: CatalogueTool[];
  /** Begins with a line break, so that the first line of a result stays its JSON. */
  readonly WECOM_READ_DATA_NOTICE: string;
  wecomOperationLabel(operation: string): string;
  isWecomAuthorizationRequired(errorCode: string): boolean;
  wecomConnectorOptions(request: Record<string, unknown>, policy: ToolPolicyContext, options: object): object;
  safeWecomResult(answer: unknown): SafeWecomResult;
  wecomResultDiagnostic(result: SafeWecomResult): object;
  wecomResourceMetadata(result: SafeWecomResult): object[];
  createWecomDownloadDelivery(owner: WecomDownloadOwner): Promise<WecomDownloadDelivery>;
}
