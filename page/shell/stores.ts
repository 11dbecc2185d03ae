// The page's stores of what the host reported, one of each.
import { PendingSubmissionStore } from "../runtime/pending-submissions.ts";
import { SessionRuntimeProjectionStore } from "../runtime/projection-store.ts";

export const sessionRuntimeProjectionStore = new SessionRuntimeProjectionStore();
export const pendingSubmissions = new PendingSubmissionStore();
