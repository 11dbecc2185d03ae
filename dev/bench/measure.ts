export const median = (values: readonly number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!;

/** How long the work took, and the longest time in which nothing else could run, the memory collector included. */
export async function watchEventLoop(work: () => Promise<unknown>): Promise<{ took: number; stall: number }> {
  const start = performance.now();
  let last = start;
  let stall = 0;
  const look = () => {
    const now = performance.now();
    stall = Math.max(stall, now - last);
    last = now;
  };
  const timer = setInterval(look, 1);
  await work();
  clearInterval(timer);
  look();
  return { took: last - start, stall };
}

export const milliseconds = (time: number): string => `${time.toFixed(time < 100 ? 1 : 0)} ms`;

/** On a clock that other processes and the page share. */
export const now = (): number => performance.timeOrigin + performance.now();
