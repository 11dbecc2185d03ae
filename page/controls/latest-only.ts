/** Lets work that waits find out whether a later run has overtaken it. */
export interface LatestOnlyGuard {
  /** Starts a run. The returned function is true until the next `begin` or `invalidate`. */
  begin(): () => boolean;
  invalidate(): void;
}

export function createLatestOnlyGuard(): LatestOnlyGuard {
  let latest = 0;
  return {
    begin() {
      const own = ++latest;
      return () => own === latest;
    },
    invalidate() {
      latest++;
    },
  };
}
