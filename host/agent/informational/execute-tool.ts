/*
 * Takes an informational tool call from the model and brings it to the function that carries it
 * out. The call first moves into its owner's execution context and waits until that session has
 * resumed. It then passes the gate, which yields either a refusal or the prepared call that the
 * tool receives. Tools are found by name in one table, and a name that is not there gives an
 * unsupported result.
 */
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { TurnEvidenceLedger } from "../../context/evidence/ledger.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { normalizeReadFileToolCall } from "../policy/read-arguments.ts";
import { rejectionResult } from "../policy/validation.ts";
import { publishContentReview } from "./connected/content-review.ts";
import { readFeishuSource } from "./connected/feishu-source.ts";
import { searchKnowledgeBase } from "./connected/knowledge-search.ts";
import { proposeMemory } from "./connected/propose-memory.ts";
import { prepareSkill, readSkill } from "./connected/skills.ts";
import { renderVideo } from "./connected/video-render.ts";
import { readWecom } from "./connected/wecom-read.ts";
import { passGate } from "./gate.ts";
import type { InformationalCall, ToolPromptContext } from "./informational-call.ts";
import { readFile } from "./read-file.ts";
import { runReadOnlyCommand } from "./read-only-command.ts";
import { searchFiles } from "./search-files.ts";
import { unsupportedCall } from "./tool-command.ts";
import { viewImage } from "./view-image.ts";
import { fetchUrl, searchWeb } from "./web.ts";

/**
 * A tool may answer at once or with a promise; the async caller below treats both alike.
 */
type Tool = (host: CorvantaBackendHost, call: InformationalCall) => ToolCallResult | Promise<ToolCallResult>;

/**
 * Both search names lead to the same function, which receives the whole call and can tell them
 * apart by its name.
 */
const tools = new Map<string, Tool>([
  ["read_file", readFile],
  ["view_image", viewImage],
  ["glob_search", searchFiles],
  ["grep_search", searchFiles],
  ["run_command", runReadOnlyCommand],
  ["search_web", searchWeb],
  ["fetch_url", fetchUrl],
  ["content_review", publishContentReview],
  ["propose_memory", proposeMemory],
  ["prepare_skill", prepareSkill],
  ["skills_read", readSkill],
  ["kb_search", searchKnowledgeBase],
  ["feishu_source", readFeishuSource],
  ["wecom_read", readWecom],
  ["video_corvanta_render", renderVideo],
]);

/**
 * Runs one informational call at once, in its owner's context. Refusals and failures come back as error results;
 * only what the skill service and the memory validators throw reaches the caller.
 */
export async function executeProviderInfoToolCall(
  host: CorvantaBackendHost,
  toolCall: ToolCallUse,
  promptContext: ToolPromptContext,
  ledger: TurnEvidenceLedger | null = null,
  round = 0,
): Promise<ToolCallResult> {
  // A missing or blank session id means that the call has no owner. It then skips the change of
  // context and the wait for the session.
  const ownerId = promptContext.sessionId?.trim() || null;
  // The function calls itself once inside the owner's context. On that second pass the stored id
  // equals the owner's, so the branch is skipped and the recursion ends. Tools that read the
  // session from the context depend on this.
  if (ownerId && ownerId !== executionContext.getStore()) {
    if (!host.sessions.has(ownerId)) return rejectionResult(toolCall, "the session owner is no longer available.");
    return executionContext.run(ownerId, () =>
      executeProviderInfoToolCall(host, toolCall, promptContext, ledger, round),
    );
  }
  // The wait comes before the gate, so neither the gate nor the tool works on a session that is
  // still resuming.
  if (ownerId) await host.waitForSessionResume(ownerId);

  const call = await passGate(host, {
    toolCall: normalizeReadFileToolCall(toolCall),
    ownerId,
    promptContext,
    ledger,
    round,
  });
  // The gate answers with one of two shapes, and the presence of "refusal" tells them apart. A
  // refused call never reaches the table.
  if ("refusal" in call) return call.refusal;
  // The fallback applies only to an unknown name, since each tool returns a result or a promise of
  // one. A rejected promise goes on to the caller.
  return tools.get(toolCall.name)?.(host, call) ?? unsupportedCall(toolCall);
}
