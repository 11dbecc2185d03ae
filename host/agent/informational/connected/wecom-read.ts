/*
 * Runs one WeCom read once the user has granted it, and returns the cleaned result with a notice
 * about the data. The account's fingerprint is taken before the request and accompanies it, so
 * that downloads and evidence can be tied to that account. A download is delivered and published
 * while the request is still open; afterwards the resources that were shown are recorded as
 * evidence. Each stage is written to a diagnostic log under one request id.
 */
import { randomUUID } from "node:crypto";
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { addToHistory } from "../../../actions/executor/execution-history.ts";
import { estimateTokenCount } from "../../../context/history/token-estimates.ts";
import { TOOL_OUTPUT_TOKEN_LIMIT } from "../../../context/history/truncate-output.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InformationalCall } from "../informational-call.ts";
import { withConnectorSignal } from "./connector-request.ts";
import type { SafeWecomResult, WecomReader, WecomRules } from "./services.ts";
import { isWecomDownload, publishWecomDownload, wecomDownloadOwner, wecomRecord } from "./wecom-download.ts";

/** The history drops the middle of such a result, and nothing else would tell the user. */
const readInPart =
  "\nThis result is too long to be kept whole: you see its beginning and its end. Say so in your answer if the rest could matter.";

const REQUEST_FAILED = "WECOM_CONNECTOR_REQUEST_FAILED";

interface Account {
  connector: WecomReader;
  rules: WecomRules;
  bindingFingerprint: string;
}

/** Failures reach the model only as codes: the connector's messages may contain credentials. */
export async function readWecom(host: CorvantaBackendHost, call: InformationalCall): Promise<ToolCallResult> {
  const { toolCall, step } = call;
  const { wecomWorkspaceConnector: connector, wecomCatalog: rules } = host;
  if (!rules) return toolErrorResult(toolCall, "wecom_read failed: WeCom workspace Connector is not configured.");
  // The session comes from the execution context, so the call must run inside it; without a
  // session the read is refused like one that was not approved.
  const sessionId = executionContext.getStore();
  if (!sessionId || host.wecomReadNeedsGrant(toolCall, sessionId, host.activeRuntimeTurnMessageId)) {
    return toolErrorResult(
      toolCall,
      "wecom_read was not run: the user has not yet approved viewing WeCom data in this turn.",
    );
  }

  const operation = String(toolCall.input.operation);
  const label = rules.wecomOperationLabel(operation);
  const log = createDiagnosticLog(host, toolCall);
  log({ phase: "execution_requested", requestDispatched: null });
  step.push(label, operation, "active");
  try {
    // The fingerprint is fetched inside the try, so a failure here also closes the active step and
    // becomes an error result.
    const account = { connector, rules, bindingFingerprint: await connector.bindingFingerprint() };
    const result = await withConnectorSignal(host, (signal) => execute(host, call, account, signal));
    log({ phase: "result", ...rules.wecomResultDiagnostic(result) });
    // The evidence is recorded before the step is closed. If this throws, the whole read is
    // reported as failed.
    await recordReadEvidence(host, call, account, result);
    const succeeded = result.outcome === "succeeded";
    step.push(label, result.errorCode ?? operation, succeeded ? "done" : "failed");
    const data = JSON.stringify(result);
    // The estimate covers the JSON alone, and 1000 tokens are kept free for the notices added
    // behind it.
    const isLong = estimateTokenCount(data) > TOOL_OUTPUT_TOKEN_LIMIT - 1_000;
    return {
      tool_use_id: toolCall.id,
      content: data + rules.WECOM_READ_DATA_NOTICE + (isLong ? readInPart : ""),
      is_error: !succeeded,
    };
  } catch (error) {
    log({
      phase: "result",
      outcome: "failed",
      verification: "unknown",
      errorCode: REQUEST_FAILED,
      requestDispatched: null,
    });
    // An error's text is passed on only if the rules recognise it as a code that asks for
    // authorization. Any other text is replaced by the general code.
    const errorCode = rules.isWecomAuthorizationRequired(errorMessage(error)) ? errorMessage(error) : REQUEST_FAILED;
    step.push(label, errorCode, "failed");
    if (errorCode === REQUEST_FAILED) return toolErrorResult(toolCall, `wecom_read failed: ${REQUEST_FAILED}`);
    // The staging of the authorization reads this record.
    return toolErrorResult(toolCall, JSON.stringify({ operation, outcome: "not_sent", errorCode }));
  }
}

async function execute(
  host: CorvantaBackendHost,
  call: InformationalCall,
  account: Account,
  signal: AbortSignal,
): Promise<SafeWecomResult> {
  const { connector, rules } = account;
  const request = call.toolCall.input;
  // Only a download gets a delivery. For other reads it stays null, and the options then carry no
  // persistDownload.
  const delivery = isWecomDownload(String(request.operation))
    ? await rules.createWecomDownloadDelivery(wecomDownloadOwner(host, call, account, signal))
    : null;
  let isPublished = false;
  try {
    // The method is passed without its object, so an implementation must not rely on "this".
    const options = { signal, sessionId: executionContext.getStore(), persistDownload: delivery?.persistDownload };
    const result = rules.safeWecomResult(
      await connector.execute(request, rules.wecomConnectorOptions(request, call.policy, options)),
    );
    // The files are published only after the connector has reported success, and the flag is set
    // only once publishing has finished.
    if (delivery && result.outcome === "succeeded") {
      await publishWecomDownload(host, call, delivery);
      isPublished = true;
    }
    return result;
  } finally {
    // The delivery is discarded after a thrown request, a result that did not succeed, or a failed
    // publication. A published one is kept, since the history now refers to its files.
    if (!isPublished) await delivery?.discard();
  }
}

/** Later writes may name only resources that a read under the same account has shown. */
async function recordReadEvidence(
  host: CorvantaBackendHost,
  call: InformationalCall,
  { connector, rules, bindingFingerprint: binding }: Account,
  result: SafeWecomResult,
): Promise<void> {
  const resources = rules.wecomResourceMetadata(result);
  // The fingerprint is asked for again because the account may have changed during the read.
  // Evidence stored under the old binding would then be wrong, so none is written. A result that
  // names no resources skips the question.
  if (resources.length === 0 || (await connector.bindingFingerprint()) !== binding) return;
  const sessionId = executionContext.getStore();
  // The session may have been removed during the wait above, so it is looked up before the history
  // is touched.
  if (!sessionId || !host.sessions.has(sessionId)) return;
  const record = wecomRecord(host, call, {
    executionId: `wecom-read-${randomUUID()}`,
    label: "WeCom read evidence",
    summary: "Verified WeCom resource metadata",
    stdout: JSON.stringify({ binding, resources }),
  });
  addToHistory(host, sessionId, record);
}

/**
 * The session and the request id are fixed once, so the lines for the start and the result of a
 * call can be matched. Outside a session the returned function writes nothing.
 */
function createDiagnosticLog(host: CorvantaBackendHost, toolCall: ToolCallUse): (facts: object) => void {
  const sessionId = executionContext.getStore();
  const { toolCorrelation, operation, inputShape } = host.describeWecomCall(toolCall, "read");
  const request = {
    probe: "wecom_operation",
    requestId: randomUUID(),
    toolCorrelation,
    operation,
    effect: "read",
    inputShape,
  };
  return (facts) => {
    if (sessionId) host.logDebugEvent("runtime_step", sessionId, { ...request, ...facts });
  };
}
