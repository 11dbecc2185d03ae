// Every permission store counts its changes, and a change names the revision that its author saw.

export function assertRevisionIsCurrent(store: string, expected: unknown, current: number): void {
  if (expected !== current) throw new Error(`${store} revision is stale.`);
}

export function nextRevision(store: string, current: number): number {
  if (current >= Number.MAX_SAFE_INTEGER) throw new Error(`${store} revision is exhausted.`);
  return current + 1;
}
