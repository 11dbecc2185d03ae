/*
 * Opens the sound sources of a recording and describes what was really obtained. The microphone is
 * required: its failure is reported and then thrown. The system's sound is optional: its failure
 * travels as a string with the reason, is reported, and marks the capture as degraded. Permissions
 * are read again after an attempt, since a prompt may have changed them. The streams are handed
 * over running, so the receiver has to stop their tracks.
 */
import type {
  CaptureEvent,
  MeetingAudioCapture,
  MeetingPermissionSnapshot,
  TrackSource,
} from "../../../../shared/meetings/records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { errorMessageForMicFailure, isBlocked } from "./permissions.ts";
import { t } from "./texts.ts";

/**
 * `system` is null both when its sound was not wanted and when it could not be had.
 * `audioCapture.degraded` is true only in the second case.
 */
export interface AudioInputs {
  microphone: MediaStream;
  system: MediaStream | null;
  audioCapture: MeetingAudioCapture;
}

interface Services {
  readPermissions(): Promise<MeetingPermissionSnapshot>;
  report(event: CaptureEvent): void;
}

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** An empty id is the default device. */
export const openMicrophone = (deviceId: string): Promise<MediaStream> =>
  navigator.mediaDevices.getUserMedia({ audio: deviceId ? { deviceId: { exact: deviceId } } : true });

/**
 * A browser's error is told by its name, such as "NotFoundError", which the checks below compare.
 * Other errors give their message, and an empty result becomes "capture-failed".
 */
const reasonOf = (error: unknown) =>
  (error instanceof DOMException ? error.name : errorMessage(error)) || "capture-failed";

/** Without a microphone it throws a sentence for the user. Without the system's sound the meeting is recorded anyway. */
export async function openAudioInputs(
  wish: { microphoneId: string; systemAudio: boolean },
  services: Services,
): Promise<AudioInputs> {
  // The microphone comes first, so that a meeting that can't be recorded doesn't ask for the
  // screen.
  const microphone = await requireMicrophone(wish.microphoneId, services);
  // Three outcomes: null if not wanted, a string if it failed, otherwise the stream.
  const system = wish.systemAudio ? await acquireSystemAudioStream(services) : null;
  const permissions = await services.readPermissions();
  const degraded = typeof system === "string";
  const trackSources: TrackSource[] = system && !degraded ? ["microphone", "system-audio"] : ["microphone"];
  if (degraded) services.report({ kind: "system_audio_unavailable", reason: system, trackSources, permissions });
  const degradationReason = degraded ? "system_audio_unavailable" : null;
  return {
    microphone,
    system: degraded ? null : system,
    audioCapture: { trackSources, systemAudioRequested: wish.systemAudio, degraded, degradationReason, permissions },
  };
}

async function requireMicrophone(deviceId: string, { readPermissions, report }: Services): Promise<MediaStream> {
  const { microphone: status } = await readPermissions();
  try {
    // Thrown into the `catch` below, so a known block is reported like a refusal by the browser,
    // but without trying to open the device.
    if (isBlocked(status)) throw new Error(`permission-${status}`);
    return await openMicrophone(deviceId);
  } catch (error) {
    const permissions = await readPermissions();
    const reason = reasonOf(error);
    // Either sign is enough: the browser can refuse with "NotAllowedError" while the permission
    // that is read doesn't count as blocked.
    const isRefused = isBlocked(permissions.microphone) || reason === "NotAllowedError";
    report({
      kind: isRefused ? "microphone_permission_denied" : "microphone_unavailable",
      reason,
      trackSources: [],
      permissions,
    });
    if (isRefused) throw new Error(errorMessageForMicFailure(permissions));
    // "OverconstrainedError" arises when the chosen device is gone, since its id is asked for as
    // `exact`. "NotFoundError" means that there is no microphone at all.
    const isMissing = reason === "NotFoundError" || reason === "OverconstrainedError";
    throw new Error(t("failed", { reason: isMissing ? t("noMicrophone") : errorMessage(error) }));
  }
}

/** Returns the stream, or the reason why there is none. */
async function acquireSystemAudioStream({ readPermissions }: Services): Promise<MediaStream | string> {
  const refusal = async () => {
    const { screen } = await readPermissions();
    return isBlocked(screen) && `permission-${screen}`;
  };
  // Asked before the capture, so that a blocked screen permission opens no prompt.
  const refused = await refusal();
  if (refused) return refused;
  // The system's sound comes only with a picture of the screen, so the smallest is asked for and dropped.
  const stream = await navigator.mediaDevices
    .getDisplayMedia({ audio: true, video: { width: 4, height: 4, frameRate: 1 } })
    .catch(reasonOf);
  if (typeof stream === "string") return stream;
  for (const track of stream.getVideoTracks()) track.stop();
  // A granted capture can still be useless: the permission may read as blocked now, or the shared
  // source may carry no sound.
  const reason = (await refusal()) || (stream.getAudioTracks().length === 0 && "no-audio-track");
  // The caller gets only the reason, so the stream has to be ended here.
  if (reason) stopTracks(stream);
  return reason || stream;
}
