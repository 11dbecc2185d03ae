/** The host, as far as this needs it. */
interface Saver {
  saved(): Promise<void>;
}

type Operation<Args extends unknown[], Result> = (...args: Args) => Result | Promise<Result>;
type Answer<Args extends unknown[], Result> = (...args: Args) => Promise<Result>;

/**
 * Nobody is told that something is saved before it is on disk. What the operation has made, and the disk refused, must not
 * stand beside what the user makes in its place: `watch` is called before it, and returns what takes the result back.
 */
export const whenSaved =
  <Args extends unknown[], Result>(
    host: Saver,
    operation: Operation<Args, Result>,
    watch?: (...args: Args) => (result: Result) => void,
  ): Answer<Args, Result> =>
  async (...args) => {
    const takeBack = watch?.(...args);
    const result = await operation(...args);
    try {
      await host.saved();
    } catch (error) {
      takeBack?.(result);
      throw error;
    }
    return result;
  };

/**
 * For what can't be taken back, such as work that is stopped or a model that is paid. On a disk that doesn't take the
 * workbench as it is, it is refused before it begins.
 */
export const ifSavable = <Args extends unknown[], Result>(
  host: Saver,
  operation: Operation<Args, Result>,
  watch?: (...args: Args) => (result: Result) => void,
): Answer<Args, Result> => {
  const answer = whenSaved(host, operation, watch);
  return async (...args) => {
    await host.saved();
    return answer(...args);
  };
};
