export const sideEffectCommandTimeoutMs = 600_000;
export const informationalToolCommandTimeoutMs = 60_000;

export const commandTimeoutStderr = (timeoutMs: number): string =>
  `The command was stopped at its time limit of ${Math.round(timeoutMs / 1_000)}s.`;

/** How long a command's output is awaited after its shell has ended, when something that it started still runs. */
export const backgroundOutputGraceMs = 2_000;

export const leftRunningNote =
  "A program that the command started is still running in the background. Its further output is not captured.";
