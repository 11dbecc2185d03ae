// A scene can hold a frame back until something of its own is ready.

const holds = new Map<number, PromiseWithResolvers<void>>();
let lastHandle = 0;

export function delayRender(): number {
  holds.set(++lastHandle, Promise.withResolvers());
  return lastHandle;
}

export function continueRender(handle: number): void {
  holds.get(handle)?.resolve();
  holds.delete(handle);
}

export function cancelRender(reason: unknown): never {
  for (const hold of holds.values()) hold.reject(reason);
  throw reason;
}

export async function holdsReleased(): Promise<void> {
  while (holds.size > 0) await Promise.all([...holds.values()].map(({ promise }) => promise));
}
