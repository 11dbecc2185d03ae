/*
 * Runs the summary of one meeting as abortable work and answers with a result value. The
 * transcript and the recording's sidecar are checked first. Then `summarizeMeetingToSource` does
 * the work and calls back into `complete` for each question to the model, under the same abort
 * signal and with its own log entries. Once the source exists, the library is told its id, and the
 * answer adds what the summary lacks.
 */
import { basename } from "node:path";
import type { InMeeting, MeetingResult, NewMeetingSummary } from "../../../../shared/meetings/records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { askModel } from "../../knowledge/questions/ask-model.ts";
import { noteWork, readRecordingSidecar } from "../meeting-folder.ts";
import { resultOf } from "../results.ts";
import { hasTranscriptGaps } from "../transcription/kept-speech.ts";
import { type Stage, summarizeMeetingToSource } from "./summarize-meeting.ts";

/**
 * Counted in seconds and turned into milliseconds at the end. A prompt of 24,000 characters gets
 * 120 + 120 = 240 s. The cap of 600 s is reached at 96,000 characters, which a merge of many parts
 * can exceed.
 */
const resolveMeetingSummaryTimeoutMs = (promptChars: number) =>
  Math.min(600, 120 + Math.ceil(promptChars / 200)) * 1000;

export function summarizeMeetingSource(
  host: CorvantaBackendHost,
  request: InMeeting,
): Promise<MeetingResult<NewMeetingSummary>> {
  return host.meetingWork.run(request.meetingDir, "summarizing", (signal) => summarize(host, request, signal));
}

async function summarize(
  host: CorvantaBackendHost,
  { meetingDir }: InMeeting,
  signal: AbortSignal,
): Promise<MeetingResult<NewMeetingSummary>> {
  const { meetingLibrary: library, appendMeetingDiagnostic: log } = host;
  const transcript = await library.readTranscript({ meetingDir });
  if (!transcript.ok) return transcript;
  // A blank transcript would give no chunks at all, and the model would be asked to merge zero
  // parts.
  if (!transcript.content.trim()) return { ok: false, error: "该录音尚未转写" };
  const manifest = await readRecordingSidecar(meetingDir).catch(() => null);
  if (!manifest) return { ok: false, error: "未找到该会议记录" };

  async function complete(prompt: string, stage: Stage): Promise<string> {
    const facts = { meetingDir, ...stage, promptChars: prompt.length };
    const began = Date.now();
    // Stays "error" until an answer is there, so the `finally` logs the right outcome for a throw,
    // a timeout or an abort without a `catch`.
    let status = "error";
    log("summarize_stage", { ...facts, status: "start" });
    try {
      const timeoutMs = resolveMeetingSummaryTimeoutMs(prompt.length);
      const answer = await askModel(host, prompt, "模型没有返回内容", signal, timeoutMs);
      status = "done";
      return answer;
    } finally {
      log("summarize_stage", { ...facts, status, elapsedMs: Date.now() - began });
    }
  }

  async function summarizeTranscript(
    content: string,
    { startedAt, sourceId, kbArticleId }: NonNullable<typeof manifest>,
  ) {
    log("summarize_start", { meetingDir, transcriptLength: content.length });
    const summary = await summarizeMeetingToSource({
      vaultDir: host.knowledgeBaseVaultDir,
      meetingDir,
      meetingName: basename(meetingDir),
      startedAt,
      transcript: content,
      hasGaps: hasTranscriptGaps(meetingDir),
      previousSourceId: sourceId,
      legacyKbArticleId: kbArticleId,
      checkpointKey: describeModelRoute(host),
      signal,
      complete,
    });
    log("summarize_done", { meetingDir, sourceId: summary.sourceId });
    // The summary exists even if this fails, which the library logs.
    await library.markSummarized(meetingDir, summary.sourceId);
    return { ...summary, lack: await host.lackOfMeetingSummary({ ...summary, originalPath: meetingDir }) };
  }
  async function summarizeMarked(facts: NonNullable<typeof manifest>, content: string) {
    await noteWork(meetingDir, "summarizing", true);
    try {
      return await summarizeTranscript(content, facts);
    } finally {
      // Cleared after a failure too, so that a mark which stays behind points to a process that
      // ended midway.
      await noteWork(meetingDir, "summarizing", false);
    }
  }
  return resultOf(
    "总结失败：",
    () => summarizeMarked(manifest, transcript.content),
    (error) => log("summarize_error", { meetingDir, error }),
  );
}

/**
 * Serves as the checkpoint key: answers of one model must not be continued by another. The fields
 * are picked one by one, so that a change to some other setting of the provider leaves the key as
 * it is.
 */
function describeModelRoute({ providerSettings }: CorvantaBackendHost): string {
  const { activeProviderId, modelBindings, providers } = providerSettings;
  const binding = modelBindings.reasoning;
  // A binding without a provider of its own follows the active one. If none matches, `null` keeps
  // the field in the JSON, where `undefined` would drop it.
  const [provider = null] = providers
    .filter(({ id }) => id === (binding.providerId ?? activeProviderId))
    .map(({ id, kind, name, baseUrl, model, enabled, credentialRef = null }) => ({
      id,
      kind,
      name,
      baseUrl,
      model,
      enabled,
      credentialRef,
    }));
  return JSON.stringify({ routeKind: "reasoning", activeProviderId, binding, provider });
}
