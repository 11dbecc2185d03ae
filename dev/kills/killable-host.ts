import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { HostRequests } from "./host-process.ts";

/** What every open and later request to a killed host fails with. */
export class HostKilled extends Error {}

/** What a request fails with when the host throws; the message is the host's stack. */
export class RequestRefused extends Error {}

type Result<Name extends keyof HostRequests> = Awaited<ReturnType<HostRequests[Name]>>;
export type ThreadView = NonNullable<Result<"thread">>;

export interface KillableHost {
  /** Every request of the bridge, as a page makes it. */
  page: CorvantaApi;
  /** A look at the host's state. */
  ask<Name extends keyof HostRequests>(name: Name, ...args: Parameters<HostRequests[Name]>): Promise<Result<Name>>;
  /** Resolves when the process is gone. */
  kill(): Promise<void>;
  /** Ends the host as quitting the application does, in the middle of whatever it does. */
  quit(): void;
}

export async function startKillableHost(folder: string, gatewayOrigin: string): Promise<KillableHost> {
  const child = fork(join(import.meta.dirname, "host-process.ts"), [folder, gatewayOrigin], {
    execArgv: ["--disable-warning=ExperimentalWarning"],
    env: { ...process.env, NODE_COMPILE_CACHE: join(import.meta.dirname, "../../node_modules/.cache/node") },
  });
  let isQuitting = false;
  const ended = once(child, "exit").then(([code]) =>
    child.killed || (isQuitting && code === 0)
      ? new HostKilled()
      : new Error(`The host ended by itself with code ${code}.`),
  );
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  let lastId = 0;

  function replyTo(id: number): Promise<unknown> {
    const reply = Promise.withResolvers();
    waiting.set(id, reply);
    return Promise.race([reply.promise, ended.then((error) => Promise.reject(error))]);
  }

  child.on("message", ({ id, result, error }: { id: number; result?: unknown; error?: string }) => {
    if (error) waiting.get(id)?.reject(new RequestRefused(error));
    else waiting.get(id)?.resolve(result);
    waiting.delete(id);
  });
  await replyTo(0);

  const ask: KillableHost["ask"] = (name, ...args) => {
    // A message that can't be sent needs no handling: the end of the process fails its request.
    child.send({ id: ++lastId, name, args }, () => {});
    return replyTo(lastId) as Promise<never>;
  };
  const requestOf =
    (member: string) =>
    (...args: unknown[]) =>
      ask("page", member, args);

  return {
    ask,
    page: new Proxy({} as CorvantaApi, { get: (_, member: string) => requestOf(member) }),
    quit() {
      isQuitting = true;
      child.send({ id: ++lastId, name: "quit", args: [] }, () => {});
    },
    async kill() {
      child.kill("SIGKILL");
      await ended;
    },
  };
}
