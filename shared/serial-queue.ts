export type SerialQueue = <Result>(work: () => Promise<Result>) => Promise<Result>;

/** Runs pieces of work one after another. A failure reaches only the caller whose work it was. */
export function createSerialQueue(): SerialQueue {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}
