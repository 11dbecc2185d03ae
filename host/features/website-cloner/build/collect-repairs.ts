/*
 * Gathers repaired versions of a set of target files from the model without writing them. Each
 * round asks for a batch of the targets still missing, and `take` files what comes back under a
 * normalized path key. The rounds share that map, which tells what is missing, supplies the next
 * prompt with finished files and shows whether a round made progress.
 */
import { basename, dirname, join, relative } from "node:path";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { buildToolCallHandlingPlan } from "../../../agent/plans/handling-plan.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { websiteClonerFidelityRepairBatch } from "../fidelity/repair-batch.ts";
import { filesOnly } from "../project/files-only.ts";
import { pathOfFile, projectPathKey } from "../project/path-key.ts";
import { filesFromGameLiveDemoWritePlan } from "../project/plan-files.ts";
import { buildWebsiteClonerBuildRepairBatchPrompt } from "../repair-prompts/prompts.ts";
import { withSlashes } from "../repair-prompts/repaired-project.ts";
import { isCurrent, projectOf, type WebsiteClonerBuildContinuation } from "./continuations.ts";

/**
 * Counted on top of the first attempt, so a batch is asked for at most three times.
 */
const retries = 2;

/** Asks for the targets batch by batch, until all are there or a batch brings none. Returns them in the targets' order. */
export async function collectWebsiteClonerBuildRepairFiles(
  host: CorvantaBackendHost,
  continuation: WebsiteClonerBuildContinuation,
  repairPrompt: string,
  targets: readonly string[],
): Promise<GeneratedFile[]> {
  const { projectDirectory } = continuation;
  const collectedByKey = new Map<string, GeneratedFile>();
  const isCollected = (target: string) => collectedByKey.has(projectPathKey(target));

  function take(file: GeneratedFile): void {
    // A model names a file from the project, as the prompt does, or from the workspace.
    const keys = [projectDirectory, host.activeProject.path].map((folder) =>
      projectPathKey(relative(folder, pathOfFile(file))),
    );
    // A file that matches no target is dropped, and so is a second version of one already
    // collected.
    const target = targets.find((one) => keys.includes(projectPathKey(one)) && !isCollected(one));
    if (!target) return;
    // The destination is built from the target and not from the model's path, so the write lands
    // in the project whichever folder the model started from.
    const path = join(projectDirectory, withSlashes(target));
    collectedByKey.set(projectPathKey(target), {
      ...file,
      destinationDirectory: dirname(path),
      filename: basename(path),
    });
  }

  async function collectBatch(): Promise<boolean> {
    const before = collectedByKey.size;
    const targetFiles = websiteClonerFidelityRepairBatch(targets.filter((target) => !isCollected(target)));
    const batch = {
      repairPrompt,
      targetFiles,
      contextFiles: targets,
      alreadyPrepared: targets.filter(isCollected),
      collectedByKey,
    };
    // Built once per batch: a retry sends the same prompt, since nothing was collected in between.
    const prompt = buildWebsiteClonerBuildRepairBatchPrompt(projectOf(host, continuation), batch);
    // One collected file is enough to stop retrying, as the next batch covers the rest. A loop
    // that was called off ends here too.
    for (
      let attempt = 0;
      attempt <= retries && collectedByKey.size === before && isCurrent(host, continuation);
      attempt++
    ) {
      if (attempt > 0) {
        const detail = `Provider returned no repair files. Retrying the same file batch (${attempt}/${retries}): ${targetFiles.join(", ")}`;
        host.pushRuntimeStep("provider", "Website Cloner build repair retry", detail, "active");
      }
      for (const file of await askForFiles(host, continuation, prompt)) take(file);
    }
    return collectedByKey.size > before;
  }

  // Each further round needs the map to have grown, so this ends. Without targets the model isn't
  // asked at all.
  while (collectedByKey.size < targets.length && (await collectBatch()));
  // Targets that never came are left out, so the result can be shorter than `targets`.
  return targets.flatMap((target) => collectedByKey.get(projectPathKey(target)) ?? []);
}

async function askForFiles(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: WebsiteClonerBuildContinuation,
  prompt: string,
): Promise<GeneratedFile[]> {
  const workspacePath = host.activeProject.path;
  const turn = turnMessageId ?? getLatestUserTurnMessageId(requireSession(host, sessionId)) ?? "unknown";
  const context = await host.buildProviderPromptContext(sessionId, { prompt });
  const { toolCalls } = await host.completePromptForSession(
    sessionId,
    prompt,
    workspacePath,
    host.developerSettings,
    context,
    {
      ...filesOnly,
      retryDelaysMs: [2500],
      streamToThread: { turnMessageId: turn, phase: "answer" },
    },
  );
  // The tool calls are only turned into a plan, from which the files are read.
  return filesFromGameLiveDemoWritePlan(await buildToolCallHandlingPlan(toolCalls, workspacePath));
}
