// A release directory on loopback: the feed, the release and the components' archives.
import { createHash } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as wait } from "node:timers/promises";
import { stringify } from "yaml";

export interface Release {
  version: string;
  internalVersion: number;
  stagingPercentage?: number;
  releaseNotes?: string;
  bytes?: Buffer;
}

export interface StandInReleases {
  /** The environment under which the application looks here. */
  readonly env: { CORVANTA_UPDATE_CHANNEL: string; CORVANTA_UPDATE_CDN_BASE_URL: string };
  /** By name, in every channel's and target's directory. A number is a status to fail with. */
  readonly files: Map<string, Buffer | number>;
  /** The names asked for so far. */
  readonly asked: string[];
  publish(release: Release): void;
  close(): Promise<void>;
}

export const RELEASE_FILE = "Corvanta.zip";
const pieceBytes = 64 * 1024;

export const digestOf = (bytes: Buffer) => ({
  sha256: createHash("sha256").update(bytes).digest("hex"),
  size: bytes.length,
});

/** `pauseMs` passes before each piece of a file. */
export async function startStandInReleases({ pauseMs = 0 } = {}): Promise<StandInReleases> {
  const files = new Map<string, Buffer | number>();
  const asked: string[] = [];
  const server = createServer(async (request, response) => {
    const name = /^\/qa\/\w+\/\w+\/(.+)$/.exec(request.url ?? "")?.[1] ?? "";
    asked.push(name);
    const file = files.get(name) ?? 404;
    if (typeof file === "number") return void response.writeHead(file).end("<html>Something went wrong</html>");
    for (let start = 0; start < file.length && !response.destroyed; start += pieceBytes) {
      if (pauseMs > 0) await wait(pauseMs);
      response.write(file.subarray(start, start + pieceBytes));
    }
    response.end();
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  return {
    env: { CORVANTA_UPDATE_CHANNEL: "qa", CORVANTA_UPDATE_CDN_BASE_URL: `http://127.0.0.1:${port}` },
    files,
    asked,
    publish({ bytes = Buffer.from("a release"), ...release }) {
      const feed = stringify({ stagingPercentage: 100, ...release, file: { name: RELEASE_FILE, ...digestOf(bytes) } });
      for (const name of ["latest.yml", "latest-mac.yml"]) files.set(name, Buffer.from(feed));
      files.set(RELEASE_FILE, bytes);
    },
    async close() {
      server.closeAllConnections();
      await once(server.close(), "close");
    },
  };
}
