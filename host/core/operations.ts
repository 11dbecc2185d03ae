/** What the host offers of a subject: each listed function without its first parameter, the host itself. */
export type Operations<Table> = {
  [Name in keyof Table]: Table[Name] extends (host: never, ...rest: infer Rest) => infer Result
    ? (...rest: Rest) => Result
    : never;
};

/** Gives the host every function of the table as a method. */
export function installOperations(host: object, table: object): void {
  for (const [name, operation] of Object.entries(table)) {
    const value = (...rest: unknown[]) => operation(host, ...rest);
    install(host, name, { value, writable: true, configurable: true });
  }
}

/** Gives the host every field of the state; accessors stay accessors. */
export function installState(host: object, state: object): void {
  for (const [name, field] of Object.entries(Object.getOwnPropertyDescriptors(state))) install(host, name, field);
}

function install(host: object, name: string, member: PropertyDescriptor): void {
  if (name in host) throw new Error(`The host already has an operation or field named ${name}`);
  Object.defineProperty(host, name, member);
}
