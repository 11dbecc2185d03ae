import { createMeetingWorkersAiSetupRequester } from "../../capabilities/preflights/feature-preflights.ts";
import type { PanelServices } from "../panel.ts";
import { Capture } from "./capture/capture.ts";
import { createSpectrum } from "./capture/spectrum.ts";
import type { FileTranscription } from "./files/transcribe-file.ts";
import type { Upload } from "./files/upload.ts";
import { Library } from "./library/library.ts";
import { Player } from "./library/player.ts";
import { Transcript } from "./transcript/transcript.ts";

export interface Note {
  text: string;
  tone?: "error" | "busy" | undefined;
}

/** All that the panel's parts share. It lives as long as the page, so a recording outlasts the panel being closed. */
export class Assistant {
  readonly page: PanelServices;
  readonly draw: () => void;
  readonly workersAiSetup: ReturnType<typeof createMeetingWorkersAiSetupRequester>;
  readonly capture: Capture = new Capture(this);
  readonly transcript: Transcript = new Transcript(this);
  readonly library: Library = new Library(this);
  readonly player: Player = new Player(this);
  readonly spectrum = createSpectrum(() => (this.isOpen ? this.capture.recording?.graph : undefined));
  readonly settings = { microphoneId: "", systemAudio: true, language: "" as "" | "zh" | "en", live: true };
  microphones: MediaDeviceInfo[] = [];
  isOpen = false;
  /** Ends with the summary that is being written. */
  summarizing: Promise<void> | null = null;
  fileTranscription: FileTranscription | null = null;
  upload: Upload | null = null;

  constructor(page: PanelServices, draw: () => void) {
    this.page = page;
    this.draw = draw;
    this.workersAiSetup = createMeetingWorkersAiSetupRequester(page.preflights, page.reportError);
  }

  /** True while a recording or a file uses the transcript area. Nothing is played meanwhile: it would be recorded. */
  get isWorking(): boolean {
    return this.capture.isActive || this.fileTranscription !== null;
  }
}
