export const median = (values: readonly number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!;

/**
 * How long the work took, and the longest time in which nothing else could run, the memory collector included. On a busy
 * machine that is mostly waiting for a core, so `ownStall` counts only this thread's processor time.
 */
export async function watchEventLoop(
  work: () => Promise<unknown>,
): Promise<{ took: number; stall: number; ownStall: number }> {
  const start = performance.now();
  let last = start;
  let stall = 0;
  let ownStall = 0;
  let lastUsage = process.threadCpuUsage();
  const look = () => {
    const now = performance.now();
    stall = Math.max(stall, now - last);
    last = now;
    const { user, system } = process.threadCpuUsage(lastUsage);
    ownStall = Math.max(ownStall, (user + system) / 1_000);
    lastUsage = process.threadCpuUsage();
  };
  const timer = setInterval(look, 1);
  await work();
  clearInterval(timer);
  look();
  return { took: last - start, stall, ownStall };
}

export const milliseconds = (time: number): string => `${time.toFixed(time < 100 ? 1 : 0)} ms`;

/** On a clock that other processes and the page share. */
export const now = (): number => performance.timeOrigin + performance.now();

/** The median of several runs, as a sentence. */
export async function watched(what: string, runs: number, work: () => Promise<unknown>): Promise<string> {
  const times = [];
  for (let run = 0; run < runs; run++) times.push(await watchEventLoop(work));
  const [took, stall] = [times.map((time) => time.took), times.map((time) => time.stall)].map(median).map(milliseconds);
  return `${what} takes ${took} and holds the host for at most ${stall}`;
}
