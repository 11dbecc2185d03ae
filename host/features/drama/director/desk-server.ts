import { once } from "node:events";
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { extname } from "node:path";
import { pipeline } from "node:stream/promises";
import { webTypes } from "../../../core/http/web-types.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { bridgePage } from "./bridge-page.ts";
import { findPreparedRoot, runtimeFile } from "./prepared-folder.ts";

const BRIDGE = "/corvanta-bridge.html";
const CLOSED = "导演台已关闭";

export interface DramaDirectorRuntimeOptions {
  /** The folders where a desk may be, the first choice first. They are asked for at each search. */
  candidateRoots(): Promise<string[]>;
}

export interface DramaDirectorRuntime {
  inspectAvailable(): Promise<boolean>;
  /** Starts the server at the first call. */
  ensure(): Promise<{ url: string }>;
  dispose(): Promise<void>;
}

/** The 3D director desk is a web application of its own. This serves its files to one frame, over loopback. */
export function createPromptCorvantaDramaDirectorRuntime({
  candidateRoots,
}: DramaDirectorRuntimeOptions): DramaDirectorRuntime {
  // Calls of ensure that come during a start share it, so the folders are searched once and one
  // server listens.
  const starts = new SingleFlight<{ url: string }>();
  let running: { server: Server; url: string } | null = null;
  let isDisposed = false;
  const findRoot = async () => findPreparedRoot(await candidateRoots());

  async function start(): Promise<{ url: string }> {
    const root = await findRoot();
    // Dispose may have come during the search. Nothing listens yet, so throwing is enough.
    if (isDisposed) throw new Error(CLOSED);
    const server = createServer((request, response) => void answer(root, request, response));
    try {
      // Port 0 lets the system pick a free port, and unref keeps the server from holding the
      // process open.
      server.listen(0, "127.0.0.1").unref();
      await once(server, "listening");
      // Checked again after the second wait, so that the caller gets the error and not an address
      // that is about to close.
      if (isDisposed) throw new Error(CLOSED);
      const { port } = (server.address() ?? {}) as Partial<AddressInfo>;
      if (!port) throw new Error("导演台启动失败，请重试");
      running = { server, url: `http://127.0.0.1:${port}${BRIDGE}` };
      return { url: running.url };
    } catch (error) {
      server.close().closeAllConnections();
      throw error;
    }
  }

  return {
    // Only searches and starts no server. A failed search counts as not available.
    inspectAvailable: () =>
      findRoot().then(
        () => !isDisposed,
        () => false,
      ),

    async ensure() {
      if (isDisposed) throw new Error(CLOSED);
      return running ? { url: running.url } : starts.run(undefined, start);
    },

    async dispose() {
      isDisposed = true;
      // A start under way could still set running, so it must settle first. Its error already goes
      // to the caller of ensure and is dropped here.
      await starts.running(undefined)?.catch(() => {});
      const server = running?.server;
      running = null;
      if (!server) return;
      // Listens before closing, so the event cannot be missed. Open connections are cut because
      // they would hold the close back.
      const closed = once(server, "close");
      server.close().closeAllConnections();
      await closed;
    },
  };
}

async function answer(root: string, { method, url = "/" }: IncomingMessage, response: ServerResponse): Promise<void> {
  if (method !== "GET" && method !== "HEAD") return void response.writeHead(405).end();
  try {
    // The query is cut off before decoding, so an encoded "?" stays part of the file name. A
    // malformed escape such as "/%" throws here and ends as a 404.
    const path = decodeURIComponent(url.split(/[?#]/)[0]!);
    response.setHeader("X-Content-Type-Options", "nosniff");
    response.setHeader("Cache-Control", "no-cache");
    if (path === BRIDGE) {
      response.writeHead(200, { "Content-Type": typeOf(path) });
      return void response.end(method === "GET" ? bridgePage : undefined);
    }
    // "//etc/passwd" becomes the absolute "/etc/passwd" here, which runtimeFile refuses as lying
    // outside the root.
    const file = await runtimeFile(root, path === "/" ? "index.html" : path.slice(1));
    const { size } = await stat(file);
    response.writeHead(200, { "Content-Type": typeOf(file), "Content-Length": size });
    if (method === "HEAD") return void response.end();
    await pipeline(createReadStream(file), response);
  } catch {
    // Once the headers are out the status cannot change, so the connection is broken off to show
    // that the body is incomplete.
    if (response.headersSent) response.destroy();
    else response.writeHead(404).end("Director resource unavailable");
  }
}

/** What a 3D scene consists of besides. */
const sceneTypes: Readonly<Record<string, string>> = {
  ...webTypes,
  ".json": "application/json",
  ".wasm": "application/wasm",
  ".glb": "model/gltf-binary",
};

function typeOf(path: string): string {
  const type = sceneTypes[extname(path).toLowerCase()] ?? "application/octet-stream";
  return type.startsWith("text/") ? `${type}; charset=utf-8` : type;
}
