/** Returns a function that runs writes one after the other. A failure rejects its own caller and the queue goes on. */
export function createWriteQueue(): <Result>(write: () => Promise<Result>) => Promise<Result> {
  let last: Promise<unknown> = Promise.resolve();
  return (write) => {
    const result = last.then(write);
    last = result.catch(() => undefined);
    return result;
  };
}
