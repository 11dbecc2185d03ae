/*
 * Helpers for tests: one unwraps a result or throws its error, the other imports a small meeting
 * through the host with a fixed modification time.
 */
import type { MeetingResult } from "../../../shared/meetings/records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export function succeeded<Data>(result: MeetingResult<Data>): Data {
  if (!result.ok) throw new Error(result.error);
  return result;
}

export async function importMeeting(host: CorvantaBackendHost, fileName = "weekly.mp3", bytes = Buffer.from("sound")) {
  return succeeded(await host.meetingLibrary.importAudio({ fileName, bytes, lastModified: Date.UTC(2025, 2, 14) }));
}
