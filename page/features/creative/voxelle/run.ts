/*
 * Takes a task of the splat service from a picture, or from a stored id, to a model in the viewer.
 * runGenerate and resumeTask supply the task in different ways; run does the rest, from the
 * settings through the polling to the download. Each run takes a new number from voxelle.runToken
 * and asks after its waits whether that is still the latest, so a run that was overtaken leaves
 * the shared fields to its successor.
 */
import { errorReason } from "../../../../shared/text/error-message.ts";
import { forgetTask, type KeptTask, keepTask, keptTask } from "./kept-task.ts";
import { validateFile } from "./picture-rules.ts";
import { startProcessingProgress } from "./progress.ts";
import { openTaskService } from "./service/service-in-worker.ts";
import type { TaskService } from "./service/task-service.ts";
import { t } from "./texts.ts";
import { modelNameFor, type Voxelle } from "./voxelle.ts";

const POLL_INTERVAL_MS = 2_000;
/**
 * 300 questions with 2 seconds after each make at least 10 minutes before timedOut.
 */
const MAX_POLL_ATTEMPTS = 300;
const CHECK_MS = 120;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Turns the chosen picture into a model. A later run or a reset takes its place; it then ends without a word. */
export async function runGenerate(voxelle: Voxelle): Promise<void> {
  const picture = voxelle.selectedFile;
  if (!picture) return voxelle.setStatus("chooseFirst", undefined, false);
  const { isAccepted, message } = validateFile(picture);
  if (!isAccepted) return voxelle.setStatus(message ?? "wrongType", undefined, false);

  await run(voxelle, async (service) => {
    voxelle.setProgress("upload");
    const id = await service.uploadImage(picture);
    voxelle.setProgress("execute");
    await service.executeTask(id);
    return { id, fileName: modelNameFor(picture) };
  });
}

/** Goes on with the task that an earlier window has left. */
export async function resumeTask(voxelle: Voxelle): Promise<void> {
  const task = keptTask();
  if (task) await run(voxelle, async () => task);
}

async function run(voxelle: Voxelle, begin: (service: TaskService) => Promise<KeptTask>): Promise<void> {
  // The number rises before the abort below, so the older run, whose open calls are rejected by
  // it, already finds itself outdated and stays silent.
  const token = ++voxelle.runToken;
  const isCurrent = () => token === voxelle.runToken;
  voxelle.abortController?.abort();
  voxelle.stopProgressTimer();
  const abortController = new AbortController();
  voxelle.abortController = abortController;
  voxelle.isRunning = true;
  voxelle.clearModel();
  voxelle.preview = "blank";
  voxelle.setProgress("validate");
  voxelle.setStatus("checking");
  try {
    await wait(CHECK_MS);
    if (!isCurrent()) return;
    const settings = await voxelle.api.getSplatService();
    if (!isCurrent()) return;
    if (!settings) throw new Error(t("noService"));
    const service = openTaskService(settings, abortController.signal);
    const task = await begin(service);
    if (!isCurrent()) return;
    // Stored before the polling, so that resumeTask finds the id if the window closes during the
    // long wait.
    keepTask(task);
    voxelle.stopProgressTimer = startProcessingProgress((progress) => voxelle.setProgress(progress));
    await pollTask(service, task.id, isCurrent);
    if (!isCurrent()) return;
    voxelle.stopProgressTimer();
    voxelle.setProgress("preview");
    const model = await service.downloadPly(task.id);
    if (!isCurrent()) return;
    voxelle.showModel(model, task.fileName);
    voxelle.setProgress("complete");
  } catch (error) {
    // The timer may by now belong to a newer run, so an outdated one must not stop it.
    if (!isCurrent()) return;
    voxelle.stopProgressTimer();
    voxelle.preview = "chosen";
    voxelle.setProgress("failed");
    voxelle.setStatus("runFailed", { reason: errorReason(error) }, false);
  } finally {
    if (isCurrent()) {
      // Ends the worker of the service.
      abortController.abort();
      voxelle.isRunning = false;
      voxelle.render();
    }
  }
}

export async function pollTask(service: TaskService, taskId: string, isCurrent: () => boolean): Promise<void> {
  for (let attempt = 0; attempt < MAX_POLL_ATTEMPTS; attempt++) {
    // Returns just as it does for completed, which is why run checks isCurrent again before it
    // downloads.
    if (!isCurrent()) return;
    const { status, error } = await service.getTaskStatus(taskId);
    if (status === "completed") return;
    if (status === "failed") {
      // A failed task is dropped so that the next mount doesn't take it up again; a timeout leaves
      // it stored.
      forgetTask();
      throw new Error(error || "Task failed.");
    }
    await wait(POLL_INTERVAL_MS);
  }
  throw new Error(t("timedOut"));
}
