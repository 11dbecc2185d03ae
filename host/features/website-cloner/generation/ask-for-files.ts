import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import { isModelReply } from "../../../agent/model-call/model-call.ts";
import { buildWriteFileToolPlan } from "../../../agent/plans/write-plans.ts";
import { recordHostPrompt } from "../../../context/recording/turn-input.ts";
import { timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { filesOnly } from "../project/files-only.ts";
import { filesFromGameLiveDemoWritePlan } from "../project/plan-files.ts";
import { assertTaskGoesOn, type ProjectTask } from "../project-task.ts";

export interface FilesReply {
  files: GeneratedFile[];
  text: string;
  toolCalls: readonly ToolCallUse[];
  /** Why no model answered. */
  failure: string | null;
}

const received = "Received. The host writes the files that it asked for together, once the project is complete.";
const notRun = "This call was not executed: only complete write_file calls are taken while a project is generated.";

/**
 * The project's prompt enters the history once, and the model sees its earlier files there. `request` says what this one
 * reply is for.
 */
export async function askForFiles(
  host: CorvantaBackendHost,
  task: ProjectTask,
  projectPrompt: string | null,
  request: string,
): Promise<FilesReply> {
  const { sessionId, turnMessageId, workspacePath } = task;
  host.ensureContextHistory(sessionId, turnMessageId);
  if (projectPrompt) recordHostPrompt(host, sessionId, turnMessageId, projectPrompt);
  // The history takes the same words only once, and a request may be repeated.
  const prompt = `${request.trim()}\n(${timedId("request")})`;
  const context = await host.buildProviderPromptContext(sessionId, { prompt });
  const reply = await host.completePromptForSession(sessionId, prompt, workspacePath, host.developerSettings, context, {
    ...filesOnly,
    streamToThread: { turnMessageId, phase: "answer" },
  });
  assertTaskGoesOn(host, task);
  if (!isModelReply(reply)) return { files: [], text: "", toolCalls: [], failure: reply.errorDetail ?? reply.content };

  const { toolCalls = [], content } = reply;
  const plans = toolCalls.map((call) => buildWriteFileToolPlan(withSlashedPath(call), workspacePath));
  const toolResults = toolCalls.map((call, index) =>
    plans[index] ? { tool_use_id: call.id, content: received } : toolErrorResult(call, notRun),
  );
  host.recordContinuation(sessionId, turnMessageId, {
    previousAssistantContent: "",
    previousToolCalls: [],
    toolResults,
  });
  return { files: plans.flatMap(filesFromGameLiveDemoWritePlan), text: content.trim(), toolCalls, failure: null };
}

/** The prompts name files with backslashes, which outside Windows would become part of a file's name. */
function withSlashedPath(call: ToolCallUse): ToolCallUse {
  const { path } = call.input;
  return typeof path === "string" ? { ...call, input: { ...call.input, path: path.replaceAll("\\", "/") } } : call;
}
