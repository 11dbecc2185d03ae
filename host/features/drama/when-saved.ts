import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Nobody is told that something is saved before it is on disk. */
export const whenSaved =
  <Args extends unknown[], Result>(
    host: CorvantaBackendHost,
    operation: (...args: Args) => Result | Promise<Result>,
  ): ((...args: Args) => Promise<Result>) =>
  async (...args) => {
    const result = await operation(...args);
    await host.saved();
    return result;
  };
