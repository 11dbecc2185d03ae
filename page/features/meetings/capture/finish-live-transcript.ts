import type { Assistant } from "../assistant.ts";
import { summarizeInTurn } from "../summary/run-summary.ts";
import type { BatchRun } from "../transcript/batch-run.ts";
import { t } from "../transcript/texts.ts";

const SETTLE_LIMIT_MS = 120_000;

/** After a recording: waits for the last batches and those that failed, saves the transcript and starts the summary. */
export async function finishLiveTranscript(
  assistant: Assistant,
  meetingDir: string,
  run: BatchRun,
  onSettled: () => void,
): Promise<void> {
  const { library, transcript } = assistant;
  library.sayAbout(meetingDir, { text: t("pending"), tone: "busy" });
  await Promise.race([run.settleWithRetries(), new Promise((resolve) => setTimeout(resolve, SETTLE_LIMIT_MS))]);
  onSettled();
  const outcome = await transcript.saveTranscriptModule(run, "savedAutomatically");
  library.sayAbout(meetingDir, outcome.tone === "error" ? outcome : null);
  if (outcome.tone !== "error") await summarizeInTurn(assistant, meetingDir);
}
