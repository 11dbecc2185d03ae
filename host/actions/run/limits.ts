export const sideEffectCommandTimeoutMs = 600_000;
export const informationalToolCommandTimeoutMs = 60_000;

export const commandTimeoutStderr = (timeoutMs: number): string =>
  `The command was stopped at its time limit of ${Math.round(timeoutMs / 1_000)}s.`;
