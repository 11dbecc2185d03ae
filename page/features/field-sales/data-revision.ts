/** Keeps reads that began before a change off the screen. Unlike a latest-only guard, a later read leaves an earlier one valid. */
export interface DataRevisionGuard {
  beginRequest(): number;
  isCurrent(token: number): boolean;
  invalidate(): void;
}

export function createDataRevisionGuard(): DataRevisionGuard {
  let revision = 0;
  return {
    beginRequest: () => revision,
    isCurrent: (token) => token === revision,
    invalidate() {
      revision++;
    },
  };
}
