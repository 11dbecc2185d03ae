/** The thread that shows how a job went. */
export const imageToUiThreadId = (jobId: string): string => `ui-corvanta-${jobId}`;
