/** The milliseconds that this thread works on `run`; a pause of the whole machine doesn't count. */
export function processorMs(run: () => void): number {
  const before = process.threadCpuUsage();
  run();
  return process.threadCpuUsage(before).user / 1_000;
}
