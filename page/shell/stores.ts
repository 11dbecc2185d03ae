// The page's stores of what the host reported, one of each.
import { SessionProcessVisualizationStore } from "../runtime/live/source/tool-argument-store.ts";
import { ArrivingAnswers } from "../runtime/projection/arriving-answers.ts";
import { SessionRuntimeProjectionStore } from "../runtime/projection/projection-store.ts";
import { PendingSubmissionStore } from "../runtime/submissions/pending-submissions.ts";

/**
 * Takes bootstrap data before the page's state does, in takeWorkbench.
 */
export const sessionRuntimeProjectionStore = new SessionRuntimeProjectionStore();
/**
 * Entries whose message ids are already in the viewed thread's record are deleted when that record
 * is taken over.
 */
export const pendingSubmissions = new PendingSubmissionStore();
export const sessionProcessVizStore = new SessionProcessVisualizationStore();
export const arrivingAnswers = new ArrivingAnswers();
