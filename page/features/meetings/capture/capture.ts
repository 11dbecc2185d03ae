/*
 * Runs a meeting recording from opening the audio inputs to the finalized file, and keeps the
 * phase and note that the panel draws. startRecording opens the inputs, #record ties them to one
 * graph with an archive recorder and, if wanted, a live transcription, and stopRecording takes it
 * all down. A lost microphone or a failed write reaches the same stopRecording through #abort,
 * which first stores the reason on the recording. The phase keeps the order: a start needs idle
 * and a stop needs recording, while an earlier stop is remembered and carried out once recording
 * has begun.
 */
import type { MeetingAudioCapture, MeetingPermissionSnapshot } from "../../../../shared/meetings/records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import type { Assistant, Note } from "../assistant.ts";
import { answerOf } from "../host-answers.ts";
import type { BatchRun } from "../transcript/batch-run.ts";
import { startArchiveRecorder } from "./archive-recorder.ts";
import { AudioGraph, type RunningRecorder } from "./audio-graph.ts";
import { type AudioInputs, openAudioInputs, openMicrophone, stopTracks } from "./audio-inputs.ts";
import { finishLiveTranscript } from "./finish-live-transcript.ts";
import { startLiveTranscription } from "./live-recorder.ts";
import { t } from "./texts.ts";

interface Recording {
  recordingId: string;
  meetingDir: string;
  graph: AudioGraph;
  audioCapture: MeetingAudioCapture;
  archive: RunningRecorder;
  live: { recorder: RunningRecorder; run: BatchRun } | null;
  clock: ReturnType<typeof setInterval>;
  /** Why it ends against the user's will. */
  failure?: string;
}

/** One recording at a time. However it ends, it is finalized: a meeting can't be held again. */
export class Capture {
  /**
   * Acquiring and stopping count as active too, so no second recording starts while the inputs are
   * being opened or the file is being finalized.
   */
  phase: "idle" | "acquiring" | "recording" | "stopping" = "idle";
  /** How the last recording ended, or why none began. */
  note: Note | null = null;
  permissions: MeetingPermissionSnapshot = { platform: "other", microphone: "unknown", screen: "unknown" };
  /**
   * Set just before the phase becomes recording, and kept while stopping until the host has
   * answered the finalizing call.
   */
  recording: Recording | null = null;
  readonly #assistant: Assistant;
  #startedAt = 0;
  /** The recording is to end as soon as it has begun. */
  #isUnwanted = false;

  constructor(assistant: Assistant) {
    this.#assistant = assistant;
  }

  get isActive(): boolean {
    return this.phase !== "idle";
  }

  get elapsedMs(): number {
    // Zero until #record has returned, as there is no recording before that. The monotonic clock
    // keeps the length right when the system time is changed.
    return this.recording ? Math.round(performance.now() - this.#startedAt) : 0;
  }

  async readPermissions(): Promise<MeetingPermissionSnapshot> {
    // They only explain a failure, so the last known ones will do.
    this.permissions = await this.#assistant.page.api.getMeetingMediaPermissions().catch(() => this.permissions);
    this.#assistant.draw();
    return this.permissions;
  }

  async startRecording(): Promise<void> {
    const { page, player, settings, fileTranscription } = this.#assistant;
    // Nothing is awaited between this check and the change to acquiring, so two quick calls can't
    // both pass.
    if (this.isActive) return;
    if (fileTranscription) return this.#enter("idle", { text: t("fileIsRunning"), tone: "error" });
    player.resetPlayback();
    // Stopping the previous recording left this true, which would end the new one at once.
    this.#isUnwanted = false;
    this.#enter("acquiring");
    try {
      const inputs = await openAudioInputs(settings, {
        readPermissions: () => this.readPermissions(),
        report: (event) => void answerOf(page.api.meetingRecorderReportCaptureEvent(event)),
      });
      this.recording = await this.#record(inputs);
      this.#enter("recording");
      // Comes after the recording and phase are set, because a replacement microphone is dropped
      // unless both still fit.
      this.#watchMicrophone(inputs.microphone, this.recording.graph);
      if (this.#isUnwanted) await this.stopRecording();
    } catch (error) {
      this.#enter("idle", { text: errorMessage(error), tone: "error" });
    }
  }

  async stopRecording(): Promise<void> {
    // Set even if there is nothing to stop yet: startRecording looks at it after acquiring.
    this.#isUnwanted = true;
    // The length is read before the recorders are awaited, so the time spent on saving isn't
    // counted.
    const { recording, elapsedMs: durationMs } = this;
    if (!recording || this.phase !== "recording") return;
    const { page, library, transcript } = this.#assistant;
    const { recordingId, meetingDir, archive, live, graph } = recording;
    clearInterval(recording.clock);
    // Words that arrive from here on no longer trigger keepWords. The transcript is saved by the
    // explicit calls instead.
    if (live) live.run.heard = null;
    this.#enter("stopping");
    // Both recorders hand over their last audio before the graph that feeds them is closed.
    await Promise.all([archive.stop(), live?.recorder.stop()]);
    graph.close();
    // The window may close once the recording is finalized, also while the last words are still awaited.
    if (live?.run.hasWords) {
      live.run.meetingDir = meetingDir;
      await transcript.saveTranscriptModule(live.run);
    }
    const saved = await answerOf(page.api.meetingRecorderFinalize({ recordingId, durationMs }));
    this.recording = null;
    // A run without words skipped the save above and has no folder from there yet.
    if (live) live.run.meetingDir = meetingDir;
    await library.refreshLibraryList();

    // A failure noted during the recording wins over one from finalizing.
    const failure = recording.failure ?? (saved.ok ? undefined : t("saveFailed", { reason: saved.error }));
    if (failure) {
      live?.run.cancel();
      // The library was refreshed just before, so a size above zero shows that some audio was
      // really kept.
      return this.#handleFatalError(library.find(meetingDir)?.sizeBytes ? `${failure} ${t("kept")}` : failure);
    }
    const done = { text: t("saved") };
    if (!live?.run.batches.length) return this.#enter("idle", done);
    const finishing: Note = { text: t("finishing"), tone: "busy" };
    this.#enter("idle", finishing);
    await finishLiveTranscript(this.#assistant, meetingDir, live.run, () => {
      // Compared by identity: if a new recording or an error has put up another note meanwhile,
      // that one stays.
      if (this.note === finishing) this.note = done;
    });
  }

  /** The recording goes on. What was said so far is still transcribed. */
  stopLiveTranscriptionFlush(): void {
    const live = this.recording?.live;
    if (!live) return;
    live.run.endsEarly = true;
    void live.recorder.stop();
  }

  /**
   * One try covers all steps, so a failure at any of them stops the tracks, closes the graph and
   * discards what the host had already opened.
   */
  async #record({ microphone, system, audioCapture }: AudioInputs): Promise<Recording> {
    const { page, settings, transcript, draw } = this.#assistant;
    const streams = system ? [microphone, system] : [microphone];
    let graph: AudioGraph | undefined;
    let openedId: string | undefined;
    try {
      graph = new AudioGraph();
      for (const stream of streams) graph.createRecordingSource(stream);
      if (!graph.mimeType) throw new Error(t("noFormat"));
      const opened = await answerOf(page.api.meetingRecorderOpen({ mimeType: graph.mimeType, audioCapture }));
      if (!opened.ok) throw new Error(opened.error);
      const { recordingId, meetingDir } = opened;
      openedId = recordingId;
      const archive = startArchiveRecorder({
        api: page.api,
        graph,
        recordingId,
        elapsedMs: () => this.elapsedMs,
        onFailure: (reason) => this.#abort(t("writeFailed", { reason })),
      });
      this.#startedAt = performance.now();
      transcript.clear();
      const run = settings.live && transcript.begin(t("thisRecording"));
      if (run) run.heard = () => transcript.keepWords(run, meetingDir);
      const live = run
        ? {
            run,
            recorder: startLiveTranscription(graph, (audio, offsetMs) => run.handleLiveBatchBlob(audio, offsetMs)),
          }
        : null;
      // The timer only redraws, which moves the elapsed time twice a second.
      return { recordingId, meetingDir, graph, audioCapture, archive, live, clock: setInterval(draw, 500) };
    } catch (error) {
      streams.forEach(stopTracks);
      graph?.close();
      if (openedId) await answerOf(page.api.meetingRecorderDiscard({ recordingId: openedId }));
      throw new Error(t("failed", { reason: errorMessage(error) }));
    }
  }

  /** When a headset is unplugged, the computer's own microphone takes over. */
  #watchMicrophone(microphone: MediaStream, graph: AudioGraph): void {
    const replace = async () => {
      const replacement = await openMicrophone("").catch(() => null);
      // While the microphone was being opened, the recording may have ended or another begun with
      // its own graph. Nobody would then own the new stream, so its tracks are stopped here.
      if (this.recording?.graph !== graph || this.phase !== "recording") return replacement && stopTracks(replacement);
      if (!replacement) return this.#abort(t("unplugged"));
      graph.createRecordingSource(replacement);
      // The replacement can be unplugged as well.
      this.#watchMicrophone(replacement, graph);
      showToast(t("switched"), "warning");
    };
    const [track] = microphone.getAudioTracks();
    // It may have gone while the system asked the user about its own sound.
    if (track?.readyState === "ended") void replace();
    else track?.addEventListener("ended", replace);
  }

  #abort(failure: string): void {
    // The first reason stays, since later failures are often just its consequences.
    if (this.recording) this.recording.failure ??= failure;
    void this.stopRecording();
  }

  #handleFatalError(text: string): void {
    this.#enter("idle", { text, tone: "error" });
    if (!this.#assistant.isOpen) showToast(text, "danger");
  }

  #enter(phase: Capture["phase"], note: Note | null = null): void {
    this.phase = phase;
    this.note = note;
    this.#assistant.draw();
  }
}
