/** What follows from a record, worked out once: records are replaced, never changed. */
export function perRecord<Item extends object, Result>(workOut: (record: Item) => Result): (record: Item) => Result {
  const known = new WeakMap<Item, { result: Result }>();
  return (record) => {
    const found = known.get(record) ?? { result: workOut(record) };
    known.set(record, found);
    return found.result;
  };
}
