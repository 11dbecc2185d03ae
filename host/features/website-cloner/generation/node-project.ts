// The host seeds a clone's scaffold and evidence; the model writes the site, a few files at a time.
import { basename } from "node:path";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { saveAndRespond } from "../../../permissions/approvals/thread-updates.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { WEBSITE_CLONER_LABEL } from "../approval-texts.ts";
import { discardStagedEvidence, readStagedEvidence } from "../evidence/staged-evidence.ts";
import { isBlockingWebsiteClonerFidelityFailure } from "../fidelity/failures.ts";
import { validateWebsiteClonerFidelity } from "../fidelity/fidelity-gate.ts";
import { normalizeWebsiteClonerComponentPropContracts } from "../project/component-props.ts";
import { importFontSheet } from "../project/font-sheet.ts";
import {
  buildWebsiteClonerNodeProjectBatchPrompt,
  websiteClonerNodeProjectBatch,
} from "../project/generation-batches.ts";
import { normalizeWebsiteClonerGeneratedProjectFile } from "../project/normalize-file.ts";
import { scaffoldFiles } from "../project/scaffold.ts";
import { normalizeWebsiteClonerTypeExports } from "../project/type-exports.ts";
import { enterClonePhase, failProject, moveToFreeFolder, newProjectFolder, type ProjectTask } from "../project-task.ts";
import { buildFilesWrittenRuntimeCopy, buildNodeProjectApprovalCopy } from "./approval-copies.ts";
import { askForFiles, type FilesReply } from "./ask-for-files.ts";
import { FileCollection } from "./collect-files.ts";
import { repairFidelity } from "./fidelity-repair.ts";
import { writeProject } from "./write-project.ts";

/**
 * Counts fruitless replies over the whole run, not in a row. The loop goes on while the count is
 * at most 2, so the third reply that adds nothing ends it, even if useful replies came in between.
 */
const RETRIES = 2;

/**
 * The settings of one run, shared by its collecting, checking and writing steps.
 * `projectDirectory` changes during the run, so read it late: it is the wished-for folder until
 * collecting ends, and the free one after that. `ask` and `showStep` already hold the host and the
 * task, so a helper such as `repairFidelity` can question the model with nothing but this object.
 */
export interface Generation {
  prompt: string;
  projectLabel: string;
  projectDirectory: string;
  requiredFiles: readonly string[];
  isClone: boolean;
  ask(request: string): Promise<FilesReply>;
  showStep(title: string, detail: string): void;
}

/**
 * Collects the files, moves them to a free folder, then checks and writes them. An incomplete
 * project skips the checks and the build: what there is gets written and the task still ends as
 * failed.
 */
export async function generateNodeProject(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const {
    prompt = "",
    projectLabel = "Node Project",
    requiredFiles = [],
    projectDirectory,
    sourceSkill,
  } = approval.nodeProject ?? {};
  const generation: Generation = {
    prompt,
    projectLabel,
    requiredFiles,
    projectDirectory: projectDirectory ?? newProjectFolder(task.workspacePath, "project"),
    isClone: sourceSkill === "website-cloner",
    // The approval's prompt goes along with every request, since a request by itself names little
    // more than the files still to come.
    ask: (request) => askForFiles(host, task, prompt, request),
    showStep: (title, detail) => host.pushRuntimeStep("provider", title, detail, "done"),
  };
  try {
    const { files: collected, reason } = await collectProject(host, task, approval, generation);
    // The files were collected for the planned folder, so they and the recorded folder must move
    // together, before the checks and the write use either.
    const { files, projectDirectory } = moveToFreeFolder(collected, generation.projectDirectory);
    generation.projectDirectory = projectDirectory;
    // The `await` matters in this `try`: returning the bare promise would run the `finally` block
    // at once, and the evidence could be discarded while the files are still being written.
    if (!reason) return await checkAndWrite(host, task, approval, generation, files);
    const failure = { commandId: "node-project-write-empty", label: projectLabel, command: "write_file", reason };
    if (files.length === 0) return await failProject(host, task, failure);
    // These have been paid for, and a follow-up can complete them.
    const { response, isWritten } = await writeFiles(host, task, approval, generation, files);
    // An unfinished project that was written is reported with its folder. If the write itself
    // failed or waits for the user, its own response stands and no second failure is put over it.
    return isWritten
      ? await failProject(host, task, { ...failure, unfinishedIn: generation.projectDirectory })
      : response;
  } finally {
    // A routine task that has lost its full access asks this approval after all.
    const isNeeded =
      pendingApprovalOf(host, task.sessionId)?.id === approval.id || host.stoppedClones.has(task.sessionId);
    // A stopped clone keeps its evidence because a new run for the same approval reads it again
    // before taking up the delivered files.
    if (!isNeeded) await discardStagedEvidence(host, approval.id);
  }
}

/** With a reason, the project is not whole; without files, the model has written none. */
async function collectProject(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
  generation: Generation,
): Promise<{ files: GeneratedFile[]; reason?: string }> {
  const { projectLabel, projectDirectory, isClone } = generation;
  const normalize = isClone ? normalizeWebsiteClonerGeneratedProjectFile : undefined;
  // The spread copies the values of this moment, so a later change of
  // `generation.projectDirectory` does not reach the collection.
  const collection = new FileCollection({ ...task, ...generation, normalize });
  const currentPhase = `Generating ${projectLabel} project`;
  host.setRuntimeSummary("executing", {
    currentPhase,
    nextStep: "Generate the project files, check them and write them locally.",
    blockingReason: null,
    verificationStatus: "pending",
  });
  if (isClone) {
    const evidence = await readStagedEvidence(host, approval.id);
    // Ends the run before the model is asked. With no files, the caller fails the project and
    // writes nothing.
    if (!evidence) return { files: [], reason: "取证时保存的截图和素材已经不在了。请重新发起复刻。" };
    for (const [path, text] of [...scaffoldFiles(basename(projectDirectory)), ...evidence.documents]) {
      collection.seed(path, text);
    }
    for (const [path, base64] of evidence.binaries) collection.seed(path, base64, "base64");
  }

  const stepId = timedId("project-generation");
  // Both numbers must be taken after seeding and before stopped files come back. `seeded` then
  // marks where the model's files begin, and `wanted` is the fixed total against which progress is
  // measured.
  const [seeded, wanted] = [collection.files.length, collection.missing.length];
  const stopped = host.stoppedClones.get(task.sessionId);
  // Files kept from a stopped run count only for the same approval. The entry is removed in either
  // case, so leftovers of another approval cannot turn up in a later run.
  if (stopped?.approval.id === approval.id) collection.collect(stopped.files);
  host.stoppedClones.delete(task.sessionId);
  function showProgress(status: "active" | "done" | "failed"): void {
    const done = wanted - collection.missing.length;
    // Collecting covers the range from 45 to 80 percent. With 3 of 8 wanted files present, 35 * 3
    // / 8 rounds to 13, which shows 58. A resumed run starts above 45, since its kept files are no
    // longer missing.
    if (isClone && status === "active")
      enterClonePhase(host, task, "generation", 45 + Math.round((35 * done) / wanted));
    host.pushRuntimeStepWithId(stepId, "provider", currentPhase, `Project files generated: ${done}/${wanted}`, status);
  }
  /** What the model has delivered is paid for. */
  function keepIfStopped(): void {
    // Seeded files are left out, as the next run seeds them again. Without an aborted execution
    // nothing is stored, so an ordinary failure leaves no entry behind.
    if (isClone && executionAbortContext.getStore()?.aborted)
      host.stoppedClones.set(task.sessionId, { approval, files: collection.files.slice(seeded) });
  }
  let failure: string | null = null;
  try {
    let fruitless = 0;
    // The second condition covers a project with no list of required files: nothing is missing
    // there, yet the model must be asked until it has delivered something.
    while ((collection.missing.length > 0 || collection.files.length === seeded) && fruitless <= RETRIES) {
      showProgress("active");
      const reply = await generation.ask(requestFor(generation, collection.missing));
      // Holds the outcome of the latest reply only, so a later good reply clears an earlier
      // failure.
      failure = reply.failure;
      if (collection.collect(reply.files) === 0) fruitless++;
    }
  } finally {
    // Runs as well when `ask` throws, so that files delivered before a stop are kept before the
    // error leaves this function.
    keepIfStopped();
    showProgress(collection.missing.length > 0 ? "failed" : "done");
  }

  // Only seeded files are present. Returning an empty list instead of them keeps a bare scaffold
  // from being written as if it were an unfinished site.
  if (collection.files.length === seeded) {
    const reason = failure ?? "The approved Node project generation did not return any files to write.";
    return { files: [], reason };
  }
  if (collection.missing.length > 0) {
    const reason = `The model did not return these files: ${collection.missing.join(", ")}.`;
    return { files: collection.files, reason: failure ? `${reason} ${failure}` : reason };
  }
  // The repair can be stopped too, and by then the model's files are all there, so the same
  // keeping step follows it.
  return isClone ? repairFidelity(generation, collection).finally(keepIfStopped) : collection;
}

function requestFor(generation: Generation, missing: readonly string[]): string {
  const { projectLabel, projectDirectory, requiredFiles } = generation;
  if (!generation.isClone) {
    // Other projects are asked for everything missing at once, while a clone gets one batch per
    // request. An empty list asks for the whole project.
    const files = missing.join(", ") || "all that the project needs";
    return `Project directory: ${projectDirectory}\nReturn one write_file tool call with the complete content for each of these files: ${files}`;
  }
  // Built anew for each round from what is still missing. If `src/a.tsx`, `src/b.tsx` and
  // `package.json` are required and only `src/b.tsx` is missing, just `src/a.tsx` is named as
  // completed, because files outside `src/` are left out.
  return buildWebsiteClonerNodeProjectBatchPrompt({
    prompt: "",
    projectLabel,
    projectDirectory,
    files: websiteClonerNodeProjectBatch(missing),
    completedFiles: requiredFiles.filter((path) => path.startsWith("src/") && !missing.includes(path)),
  });
}

async function checkAndWrite(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
  generation: Generation,
  files: GeneratedFile[],
): Promise<SessionResponse> {
  const { prompt, projectLabel, projectDirectory, isClone } = generation;
  if (isClone) {
    // These three steps change `files` in place. They come before the fidelity check so that it
    // judges the content that will be written.
    normalizeWebsiteClonerComponentPropContracts(files, projectDirectory);
    normalizeWebsiteClonerTypeExports(files, projectDirectory);
    importFontSheet(files, projectDirectory);
  }
  const warning = isClone ? validateWebsiteClonerFidelity(files, prompt) : null;
  // A blocking failure ends here with nothing on disk. A milder warning is shown as a step and
  // travels on into the texts of the build phase.
  if (warning && isBlockingWebsiteClonerFidelityFailure(warning)) {
    return failProject(host, task, {
      commandId: "website-cloner-fidelity-gate",
      label: `${projectLabel} fidelity gate`,
      command: "write_file",
      reason: warning,
    });
  }
  if (warning) host.pushRuntimeStep("command", `${projectLabel} fidelity gate warning`, warning, "done");

  const { response, isWritten } = await writeFiles(host, task, approval, generation, files);
  return isWritten ? goOnToBuild(host, task, projectLabel, projectDirectory, warning) : response;
}

function writeFiles(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
  { projectLabel, projectDirectory, requiredFiles }: Generation,
  files: GeneratedFile[],
) {
  // Without an expected count the larger number wins: 5 files of 9 required give a total of 9, so
  // an unfinished project shows as such, while 12 files with 9 required give 12.
  const total = approval.nodeProject?.expectedFileCount ?? Math.max(files.length, requiredFiles.length);
  const coreFiles = requiredFiles.length > 0 ? requiredFiles : files.map(({ filename }) => filename);
  const copy = buildNodeProjectApprovalCopy(projectLabel, projectDirectory, files.length, total, coreFiles);
  return writeProject(host, task, { approval, scope: "node_project", files, copy });
}

export async function goOnToBuild(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: ProjectTask,
  label: string,
  projectDirectory: string,
  warning: string | null = null,
): Promise<SessionResponse> {
  const { stepTitle, stepDetail, summaryPhase, nextStep } = buildFilesWrittenRuntimeCopy(
    label,
    projectDirectory,
    warning,
  );
  const isClone = label === WEBSITE_CLONER_LABEL;
  // Set before the steps and cleared after the build check is staged, so everything reported in
  // between belongs to this turn.
  host.setRuntimeTurnMessageId(turnMessageId);
  host.pushRuntimeStep("command", stepTitle, stepDetail, "done");
  // Only a clone is built; any other project's turn would plan for ever.
  host.setRuntimeSummary(isClone ? "planning" : "completed", {
    currentPhase: summaryPhase,
    nextStep,
    blockingReason: null,
    verificationStatus: "pending",
  });
  if (isClone) {
    // Must finish before the session is saved below, so that the returned response includes the
    // staged check.
    await host.stageWebsiteClonerBuildVerification(sessionId, turnMessageId, label, projectDirectory, summaryPhase);
  }
  host.setRuntimeTurnMessageId(null);
  return saveAndRespond(host, sessionId);
}
