/** What waits, runs and has been accepted, by session. */
// biome-ignore lint/suspicious/noEmptyInterface: filled with the admission of prompts.
export interface AdmissionState {}

export function createAdmissionState(): AdmissionState {
  return {};
}
