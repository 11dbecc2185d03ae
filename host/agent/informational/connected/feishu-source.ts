/*
 * Searches Feishu documents or fetches one of them, and reports the progress as steps. Each
 * operation returns two things: the full answer, which goes to the model, and a small extract,
 * which goes into the step. A long document is handed out in pages whose token is a character
 * offset, so the model continues by sending back nextPageToken. Connector failures are reduced to
 * a code before they reach the model.
 */
import { toolErrorResult, toolInputString } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse, ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { estimateTokenCount } from "../../../context/history/token-estimates.ts";
import { TOOL_OUTPUT_TOKEN_LIMIT } from "../../../context/history/truncate-output.ts";
import { textStart } from "../../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InformationalCall } from "../informational-call.ts";
import { withConnectorSignal } from "./connector-request.ts";
import type { FeishuDocumentReader } from "./services.ts";

/** Leaves room for what the answer tells beside the content. */
const PAGE_TOKENS = TOOL_OUTPUT_TOKEN_LIMIT - 1_000;

/** The answer for the model, and the little of it that the step may show. */
type Outcome = Promise<{ answer: object; shown: object }>;

export async function readFeishuSource(
  host: CorvantaBackendHost,
  { toolCall, step, policy }: InformationalCall,
): Promise<ToolCallResult> {
  const connector = host.feishuWorkspaceConnector;
  if (!connector)
    return toolErrorResult(toolCall, "feishu_source failed: Feishu workspace Connector is not configured.");
  // A missing operation becomes the word "missing" and is refused by the check below, before a
  // step has been opened.
  const operation = toolInputString(toolCall, "operation") ?? "missing";
  if (operation !== "search" && operation !== "fetch") {
    return toolErrorResult(toolCall, `Unsupported feishu_source operation: ${operation}`);
  }

  const title = `Feishu document ${operation}`;
  const request = operation === "search" ? searchDocuments : fetchDocument;
  // The active step is opened before the request, and both the success and the failure path close
  // it with a step of their own.
  step.push(title, JSON.stringify({ operation, status: "active" }), "active");
  try {
    const { answer, shown } = await withConnectorSignal(host, (signal) => request(connector, toolCall, signal, policy));
    step.push(`${title} completed`, JSON.stringify({ operation, ...shown }), "done");
    return { tool_use_id: toolCall.id, content: JSON.stringify(answer, null, 2) };
  } catch (error) {
    step.push(`${title} failed`, JSON.stringify({ operation, status: "failed" }), "failed");
    return toolErrorResult(toolCall, `feishu_source ${operation} failed: ${codeOf(error)}`);
  }
}

async function searchDocuments(
  connector: FeishuDocumentReader,
  toolCall: ToolCallUse,
  signal: AbortSignal,
  { foundDocuments }: ToolPolicyContext,
): Outcome {
  const query = toolInputString(toolCall, "query") ?? "";
  // Only a real number counts: the string "30" is ignored and gives 15.
  const pageSize = typeof toolCall.input.page_size === "number" ? toolCall.input.page_size : 15;
  const pageToken = toolInputString(toolCall, "page_token") ?? undefined;
  const answer = await connector.searchDocuments({ query, pageSize, pageToken }, signal);
  // The addresses are added in place to the list that the policy carries, so whoever holds that
  // policy sees them after the search.
  foundDocuments?.push(...answer.items.map(({ canonicalUrl }) => canonicalUrl));
  return { answer, shown: { status: "ready" } };
}

async function fetchDocument(connector: FeishuDocumentReader, toolCall: ToolCallUse, signal: AbortSignal): Outcome {
  // The token is the position of the first character wanted; without one the reading begins at 0.
  const start = Number(toolInputString(toolCall, "page_token") ?? 0);
  const document = await connector.fetchDocument(toolInputString(toolCall, "url") ?? "", signal, start);
  const content = firstPage(document.content);
  // The document is whole only if nothing was cut here and the connector did not cut it either.
  const isWhole = content === document.content && !document.contentTruncated;
  // The offset counts from the start of the document, not of this page: a page of 5000 characters
  // that began at 8000 gives "13000". It uses the length after the cut, so the next page begins
  // right where this one ends.
  const rest = { content, contentTruncated: true, nextPageToken: String(start + content.length) };
  const answer = isWhole ? document : { ...document, ...rest };
  const { kind, revisionId: revision, contentHash, status } = answer;
  const title = textStart(oneLine(answer.title), 200);
  return { answer, shown: { kind, title, revision, hashPrefix: contentHash.slice(0, 12), status } };
}

/** As much as the history keeps of a result. Of a longer one it would drop the middle, which nothing could bring back. */
function firstPage(content: string): string {
  // The JSON form is measured because escaped quotes and line breaks cost tokens too. Text at
  // twice the budget is cut to half its characters and measured again, since its tokens may be
  // spread unevenly; the recursion ends once the page fits.
  const tokens = estimateTokenCount(JSON.stringify(content));
  if (tokens <= PAGE_TOKENS) return content;
  return firstPage(textStart(content, Math.floor((content.length * PAGE_TOKENS) / tokens)));
}

/**
 * Only a code is passed on, never the message. An error that is not the connector's own gets the
 * general code.
 */
function codeOf(error: unknown): string {
  const isConnectorError = error instanceof Error && error.name === "FeishuConnectorError" && "code" in error;
  return isConnectorError ? String(error.code) : "FEISHU_CONNECTOR_REQUEST_FAILED";
}
