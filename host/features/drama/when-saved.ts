import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * Nobody is told that something is saved before it is on disk. What the operation has made, and the disk refused, must not
 * stand beside what the user makes in its place: `watch` is called before it, and returns what takes the result back.
 */
export const whenSaved =
  <Args extends unknown[], Result>(
    host: CorvantaBackendHost,
    operation: (...args: Args) => Result | Promise<Result>,
    watch?: () => (result: Result) => void,
  ): ((...args: Args) => Promise<Result>) =>
  async (...args) => {
    const takeBack = watch?.();
    const result = await operation(...args);
    try {
      await host.saved();
    } catch (error) {
      takeBack?.(result);
      throw error;
    }
    return result;
  };
