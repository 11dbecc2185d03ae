import type { VideoStudio } from "../studio.ts";

/** Until the batch has ended, the studio takes no other references. Call the returned function after each of its steps. */
export function beginReferenceUpload(studio: VideoStudio, total: number): () => void {
  const batch = { completed: 0, total };
  studio.referenceUpload = batch;
  studio.render();
  return () => {
    // An account reset has ended the batch.
    if (studio.referenceUpload !== batch) return;
    batch.completed++;
    if (batch.completed === total) studio.referenceUpload = null;
    studio.render();
  };
}
