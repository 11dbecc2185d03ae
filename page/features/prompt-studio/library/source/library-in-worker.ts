/*
 * Gives the page's thread a library source whose work is done in a web worker. Each call starts
 * the worker if need be, takes a number and waits in a map until a message with that number
 * settles it. A case that was sent before comes back as a bare slug and is looked up among those
 * received. When the worker wants the shipped library, this side fetches it and hands over the
 * bytes.
 */
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { currentLanguage } from "../../../../texts/texts.ts";
import { BASELINE_URL } from "./desktop-library.ts";
import type { LibrarySource } from "./library-source.ts";
import { randomPageVariant } from "./page-variant.ts";
import type { FromWorker, LibraryCalls, SentCase, ToWorker } from "./worker-messages.ts";

/** The library source of the window. Nothing is started before it is asked for something. */
export function createLibraryInWorker(readPublicOrigin: () => Promise<string>): LibrarySource {
  const callers = new Map<number, { resolve(result: unknown): void; reject(reason: Error): void }>();
  // The counterpart of the worker's sent map. It outlives a broken worker without harm, as a new
  // one starts with an empty map and sends full cases again.
  const received = new Map<string, PromptLibraryCase>();
  let starting: Promise<Worker> | undefined;
  let lastId = 0;

  function running(): Promise<Worker> {
    // Assigned before anything is awaited, so parallel calls share one worker. A failed start is
    // forgotten, and the next call tries again.
    starting ??= start().catch((error) => {
      starting = undefined;
      throw error;
    });
    return starting;
  }

  async function start(): Promise<Worker> {
    const publicOrigin = await readPublicOrigin();
    const worker = new Worker(new URL("./library-worker.ts", import.meta.url), { type: "module" });
    worker.onmessage = ({ data }: MessageEvent<FromWorker>) => receive(worker, data);
    // Without the rejections, callers of the broken worker would wait forever. Clearing the
    // promise lets the next call start another one.
    worker.onerror = ({ message }) => {
      worker.terminate();
      starting = undefined;
      for (const { reject } of callers.values()) reject(new Error(message || "The library's worker couldn't start."));
      callers.clear();
    };
    // Must be the first message, since the worker has no source to ask before it arrives.
    post(worker, { kind: "begin", publicOrigin, sessionSeed: randomPageVariant() });
    return worker;
  }

  async function call<Name extends keyof LibraryCalls>(
    name: Name,
    ...parameters: Parameters<LibraryCalls[Name]>
  ): Promise<Awaited<ReturnType<LibraryCalls[Name]>>> {
    const worker = await running();
    const id = ++lastId;
    const answer = new Promise((resolve, reject) => callers.set(id, { resolve, reject }));
    post(worker, { kind: "call", id, name, parameters });
    return (await answer) as Awaited<ReturnType<LibraryCalls[Name]>>;
  }

  function receive(worker: Worker, message: FromWorker): void {
    if (message.kind === "wantsBaseline") return void handBaseline(worker);
    const caller = callers.get(message.id);
    callers.delete(message.id);
    if (message.kind === "failed") caller?.reject(new Error(message.message));
    else caller?.resolve(message.result);
  }

  function unpack(cases: SentCase[]): PromptLibraryCase[] {
    // Full cases are stored before slugs are looked up, because one list may hold a case and,
    // further on, its slug.
    for (const item of cases) if (typeof item !== "string") received.set(item.slug, item);
    return cases.map((item) => inUserLanguage(typeof item === "string" ? received.get(item)! : item));
  }

  return {
    async initialize() {
      const start = await call("initialize");
      return { ...start, cases: unpack(start.cases) };
    },
    async query(state) {
      const view = await call("query", state);
      // Unpacks in the order in which the worker packs: a featured video may be a slug whose full
      // case is among the visible items.
      return { ...view, visibleItems: unpack(view.visibleItems), featuredVideos: unpack(view.featuredVideos) };
    },
    resolve: async (slugs) => unpack(await call("resolve", slugs)),
    prefetchIndex() {
      // A failed start is swallowed here; a later call makes its own attempt and reports its own
      // error.
      running().then(
        (worker) => post(worker, { kind: "prefetchIndex" }),
        () => {},
      );
    },
  };
}

function post(worker: Worker, message: ToWorker, transfer: Transferable[] = []): void {
  worker.postMessage(message, transfer);
}

async function handBaseline(worker: Worker): Promise<void> {
  // A failed request becomes an empty 503 response, so the worker gets a status to act on.
  const response = await fetch(BASELINE_URL).catch(() => new Response("", { status: 503 }));
  const body = await response.arrayBuffer();
  // The buffer is moved instead of copied and can't be used here afterwards.
  post(worker, { kind: "baseline", status: response.status, body }, [body]);
}

/**
 * Held weakly, so a translation doesn't keep its case in memory.
 */
const englishCases = new WeakMap<PromptLibraryCase, PromptLibraryCase>();

/** The same record each time, so that the screen can tell what changed. */
function inUserLanguage(item: PromptLibraryCase): PromptLibraryCase {
  if (currentLanguage() !== "en-US" || !item.english) return item;
  const known = englishCases.get(item);
  if (known) return known;
  const english = { ...item, ...item.english };
  englishCases.set(item, english);
  return english;
}
