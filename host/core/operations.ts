/** What the host offers of a subject: each listed function without its first parameter, the host itself. */
export type Operations<Table> = {
  [Name in keyof Table]: Table[Name] extends (host: never, ...rest: infer Rest) => infer Result
    ? (...rest: Rest) => Result
    : never;
};

/** Gives the host every function of the tables as a method; a name that exists already is refused. */
export function installOperations(host: object, ...tables: object[]): void {
  for (const [name, operation] of tables.flatMap((table) => Object.entries(table))) {
    if (name in host) throw new Error(`The host already has an operation or field named ${name}`);
    Object.defineProperty(host, name, {
      value: (...rest: unknown[]) => operation(host, ...rest),
      writable: true,
      configurable: true,
    });
  }
}
