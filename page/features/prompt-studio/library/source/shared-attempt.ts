/** Makes every caller share one run of the work. A failed run is forgotten, so that the next caller tries again. */
export function sharedAttempt<Result>(work: () => Promise<Result>): () => Promise<Result> {
  let attempt: Promise<Result> | undefined;
  return () => {
    attempt ??= work().catch((error) => {
      attempt = undefined;
      throw error;
    });
    return attempt;
  };
}
