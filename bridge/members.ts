// A bridge table names every member that a page may call or hear, with its channel. One table serves both sides: the
// bridge script makes the members of `corvantaApi` from it, and the host has to answer exactly its requests.

/** A member that the host answers. The types of its arguments and its result stand only for the compiler. */
export interface RequestMember<Args extends unknown[], Result> {
  kind: "request";
  channel: string;
  types?: (...args: Args) => Result;
}

/**
 * A request that reports while it runs. The page passes a listener after the request; the host gets an id in its place,
 * and pushes each report with that id on `progressChannel`.
 */
export interface ProgressMember<Request, Progress, Result> extends RequestMember<[Request, callId?: string], Result> {
  progressChannel: string;
  pageTypes?: (request: Request, onProgress?: (progress: Progress) => void) => Promise<Result>;
}

export interface ProgressReport<Progress> {
  callId: string;
  progress: Progress;
}

/** A member that the page sends and does not wait for. */
export interface SignalMember<Args extends unknown[]> {
  kind: "signal";
  channel: string;
  types?: (...args: Args) => void;
}

/** What the host pushes; the member takes a listener and returns the function that removes it. */
export interface PushMember<Payload> {
  kind: "push";
  channel: string;
  types?: (payload: Payload) => void;
}

// biome-ignore lint/suspicious/noExplicitAny: the only type that every member fits.
export type Member = RequestMember<any, any> | SignalMember<any> | PushMember<any>;
export type MemberTable = Readonly<Record<string, Member>>;

export function request<Args extends unknown[], Result>(channel: string): RequestMember<Args, Result> {
  return { kind: "request", channel };
}

export function requestWithProgress<Request, Progress, Result>(
  channel: string,
): ProgressMember<Request, Progress, Result> {
  return { kind: "request", channel, progressChannel: `${channel}-progress` };
}

export function signal<Args extends unknown[]>(channel: string): SignalMember<Args> {
  return { kind: "signal", channel };
}

export function push<Payload>(channel: string): PushMember<Payload> {
  return { kind: "push", channel };
}

/** What a page sees of a table. */
export type BridgeApi<Table extends MemberTable> = {
  readonly [Name in keyof Table]: Table[Name] extends { progressChannel: string; pageTypes?: infer Call }
    ? NonNullable<Call>
    : Table[Name] extends RequestMember<infer Args, infer Result>
      ? (...args: Args) => Promise<Result>
      : Table[Name] extends SignalMember<infer Args>
        ? (...args: Args) => void
        : Table[Name] extends PushMember<infer Payload>
          ? (listener: (payload: Payload) => void) => () => void
          : never;
};

/** What the host has to answer or hear of a table. */
export type MemberHandlers<Table extends MemberTable> = {
  readonly [Name in keyof Table as Table[Name] extends { kind: "push" }
    ? never
    : Name]: Table[Name] extends RequestMember<infer Args, infer Result>
    ? (...args: Args) => Result | Promise<Result>
    : Table[Name] extends SignalMember<infer Args>
      ? (...args: Args) => void
      : never;
};
