/*
 * Turns an approved game request into a project on disk and a closing message. generateGame
 * collects the files in memory over one or more model replies, writes them as one batch, and hands
 * over to finishGame, which looks at the folder itself and asks once for what is absent.
 * deliverGame then searches the written source and reports either a playable game or the list of
 * what is wrong. A write that was not carried out stops this path and its response is returned
 * instead. What the finishing steps need is read from the disk, so they don't depend on the memory
 * of the collecting steps.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import { appendWrittenFileBlocks } from "../../../agent/html-delivery/written-files.ts";
import { recordAssistantAnswer } from "../../../context/recording/continuation.ts";
import { timedId } from "../../../core/clock.ts";
import { isInside } from "../../../core/path-identity.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread, saveAndRespond } from "../../../permissions/approvals/thread-updates.ts";
import { routineTaskContext } from "../../../permissions/staging/routine-context.ts";
import { pathOfFile } from "../project/path-key.ts";
import { failProject, moveToFreeFolder, NO_WORKSPACE, newProjectFolder, type ProjectTask } from "../project-task.ts";
import { buildGameLiveDemoProjectApprovalCopy } from "./approval-copies.ts";
import { askForFiles, type FilesReply } from "./ask-for-files.ts";
import { FileCollection } from "./collect-files.ts";
import { gameLiveDemoDeliveryIssues } from "./delivery-checks.ts";
import * as prompts from "./game-prompts.ts";
import { projectDirectoryFromWritePlan } from "./project-root.ts";
import { writeProject } from "./write-project.ts";

const requiredFiles = prompts.GAME_LIVE_DEMO_REQUIRED_DELIVERY_FILES;
const phase = "Generating Game Live Demo project";

export async function generateGame(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const fail = (commandId: string, command: string, reason: string) =>
    failProject(host, task, { commandId, label: "Game Live Demo project generation", command, reason });
  // A prompt of blanks counts as missing too, since there would be nothing to build the game from.
  if (!approval.gameLiveDemo?.prompt.trim()) {
    const reason = "The Game Live Demo approval did not include the generation prompt.";
    return fail("game-live-demo-approval-missing-prompt", "approval", reason);
  }
  if (!task.workspacePath) return fail("game-live-demo-workspace-missing", "approval", NO_WORKSPACE);

  const endStep = announce(host);
  // `finally` closes the active step also when the collection throws, for instance because the
  // task was stopped; otherwise it would go on showing as active.
  const { files, projectDirectory, failure } = await collectGame(host, task, approval).finally(endStep);
  if (!projectDirectory) {
    const reason = "The provider did not return file-writing tool calls for the approved Game Live Demo project.";
    // An error from the model call explains more than the general reason, so it takes precedence.
    return fail("game-live-demo-write-missing", "write_file", failure ?? reason);
  }
  const { response, isWritten } = await writeGame(host, task, approval, projectDirectory, files);
  // finishGame looks for files on the disk, so it may run only after the write has been carried
  // out.
  return isWritten ? finishGame(host, task, approval, projectDirectory) : response;
}

function announce(host: CorvantaBackendHost): () => void {
  host.setRuntimeSummary("executing", {
    currentPhase: phase,
    nextStep: "Generate the project files, write them locally, then verify the playable handoff.",
    blockingReason: null,
    verificationStatus: "pending",
  });
  const detail = routineTaskContext.getStore()
    ? "Current-session full access permits project generation; code generation is starting now."
    : "Project-level approval was accepted; code generation is starting now.";
  // Opening and closing must use the same id, so that the second push concerns the step that the
  // first one opened.
  const stepId = timedId("game-generation");
  host.pushRuntimeStepWithId(stepId, "provider", phase, detail, "active");
  host.schedulePersist();
  return () => host.pushRuntimeStepWithId(stepId, "provider", phase, detail, "done");
}

async function ask(host: CorvantaBackendHost, task: ProjectTask, approval: ApprovalRequest, request: string) {
  // The prompt goes along with each request, which is harmless because the history takes the same
  // words only once.
  const reply = await askForFiles(host, task, approval.gameLiveDemo?.prompt ?? null, request);
  if (reply.text) changeThread(host, task.sessionId, {}, createMessage("assistant", "Corvanta", reply.text));
  return reply;
}

async function collectGame(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
): Promise<Pick<FilesReply, "files" | "failure"> & { projectDirectory: string | null }> {
  const { workspacePath } = task;
  const newFolder = newProjectFolder(workspacePath, "game-demo");
  let first = await ask(host, task, approval, prompts.buildFirstGameRequest(newFolder));
  // A reply with a command is discarded as a whole, including files that came with it, and the
  // correction asks for the full set again. This happens once; the second reply is used as it is.
  if (first.toolCalls.some(({ name }) => name === "run_command")) {
    const detail =
      "Initial Game Live Demo delivery must write project files instead of staging directory-listing commands.";
    host.pushRuntimeStep("provider", "Game Live Demo command blocked", detail, "done");
    first = await ask(host, task, approval, prompts.buildGameCorrectionRequest(newFolder));
  }

  // Sources that come first have no anchor yet, and would be taken for those of a project around the new folder.
  const isInNewFolder = first.files.some((file) => isInside(pathOfFile(file), newFolder));
  // One file inside the new folder settles the matter: game-demo/src/App.jsx alone makes game-demo
  // the project. Otherwise the folder is derived from where the files lie, for example when the
  // user has named another one.
  const projectDirectory = isInNewFolder ? newFolder : projectDirectoryFromWritePlan(first.files);
  // Keeps the failure of the first reply, which the caller shows as the reason.
  if (!projectDirectory) return { ...first, projectDirectory };
  const collection = new FileCollection({ projectDirectory, workspacePath, requiredFiles });
  let taken = collection.collect(first.files);
  // Ends when the set is complete or a reply adds nothing. Since at least one of the nine files is
  // there on entry and each further pass must bring another, at most eight follow-ups are sent. A
  // failed model call brings no files and ends the loop in the same way.
  while (taken > 0 && collection.missing.length > 0) {
    const request = prompts.buildRemainingGameFilesRequest(projectDirectory, collection.missing, collection.keys);
    taken = collection.collect((await ask(host, task, approval, request)).files);
  }
  // With fewer than two recognised files, the first reply's files are passed on as they came,
  // including those that are not on the required list.
  const files = collection.files.length > 1 ? collection.files : first.files;
  // Only the folder that the host proposed may be exchanged for a free one; a folder found through
  // the files keeps its name. An incomplete set still goes on with no failure, because finishGame
  // asks for the rest after the write.
  return { ...(isInNewFolder ? moveToFreeFolder(files, newFolder) : { files, projectDirectory }), failure: null };
}

function writeGame(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
  projectDirectory: string,
  files: GeneratedFile[],
) {
  // The count is that of this batch, so a later write of two absent files reads as two of nine.
  const copy = buildGameLiveDemoProjectApprovalCopy(projectDirectory, files.length);
  return writeProject(host, task, { approval, scope: "game_live_demo_project", files, copy });
}

const deliveryTexts = {
  incomplete: {
    "zh-CN": "游戏项目已写入 {folder}，但没有通过交付检查：",
    "en-US": "The game's project is in {folder}, but it didn't pass its checks:",
  },
  playable: {
    "zh-CN": "游戏项目已写入 {folder}，还没有运行过。点“预览”，生成后即可试玩。",
    "en-US": "The game's project is in {folder}. It hasn't run yet: press Preview to build it and play.",
  },
};

/**
 * Asks the disk rather than a collection, so the answer also holds after a restart, when no
 * collection exists any more.
 */
const missingIn = (projectDirectory: string) =>
  requiredFiles.filter((path) => !existsSync(join(projectDirectory, path)));

/** Asks once for what a written game still lacks. */
export async function finishGame(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
  projectDirectory: string,
): Promise<SessionResponse> {
  const missing = missingIn(projectDirectory);
  if (missing.length > 0) {
    host.setRuntimeSummary("executing", { currentPhase: phase });
    // Only the absent files count as required here, so a reply that repeats package.json cannot
    // replace the one already written.
    const collection = new FileCollection({ ...task, projectDirectory, requiredFiles: missing });
    const reply = await ask(
      host,
      task,
      approval,
      prompts.buildGameLiveDemoContinuationPrompt(projectDirectory, missing),
    );
    // If nothing useful came back, the write is skipped and deliverGame reports the files as
    // missing.
    if (collection.collect(reply.files) > 0) {
      const { response, isWritten } = await writeGame(host, task, approval, projectDirectory, collection.files);
      if (!isWritten) return response;
    }
  }
  return deliverGame(host, task, projectDirectory);
}

/** Says how to start the game, or what is wrong with it. */
function deliverGame(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: ProjectTask,
  projectDirectory: string,
): Promise<SessionResponse> {
  // Looked up again, since the second write may have filled some or all of the gaps.
  const missing = missingIn(projectDirectory);
  const issues = [
    ...(missing.length > 0 ? [`Missing required files: ${missing.join(", ")}`] : []),
    ...gameLiveDemoDeliveryIssues(projectDirectory, (path, most) =>
      host.readProjectFileSync(projectDirectory, path, most),
    ),
  ];
  const t = textReader(deliveryTexts, () => host.preferences.language);
  const folder = `\`${projectDirectory}\``;
  const text =
    issues.length > 0
      ? [t("incomplete", { folder }), "", ...issues.map((issue) => `- ${issue}`)].join("\n")
      : t("playable", { folder });
  // Lists just the documents that exist, so the message has no block for a file that was not
  // written.
  const documents = ["game-gdd.md", "playtest.md", "src/App.jsx"].filter((path) => !missing.includes(path));
  const blocks = appendWrittenFileBlocks(
    [],
    text,
    documents.map((path) => join(projectDirectory, path)),
  );
  changeThread(host, sessionId, {}, createMessage("assistant", "Corvanta", text, blocks));
  // The thread shows the message, while this records the same text for the model, so that a later
  // turn knows how the game ended up.
  recordAssistantAnswer(host, sessionId, turnMessageId, text);
  // One issue is enough for a failed run, though the files stay in their folder for a follow-up.
  if (issues.length > 0) {
    const nextStep = "Ask for the missing parts in a follow-up prompt.";
    host.setRuntimeSummary("failed", {
      currentPhase: "Game Live Demo delivery incomplete",
      nextStep,
      blockingReason: issues.join(" "),
    });
  } else {
    // Verification stays pending because the source was only searched; the game has not been built
    // or run.
    host.setRuntimeSummary("completed", {
      currentPhase: "Game Live Demo delivered",
      nextStep: "Open the preview to build and play the game.",
      verificationStatus: "pending",
    });
  }
  return saveAndRespond(host, sessionId);
}
