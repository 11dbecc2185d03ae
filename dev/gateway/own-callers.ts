// With a real model server behind it, a call to the practice gateway costs the user money. Only the application may call.
import { randomBytes } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { writeFileAtomicSync } from "../../host/core/storage/atomic-file.ts";

/** A web page names its origin, and one that points its own host name at loopback names that host. */
export function isFromWebPage({ headers, socket }: IncomingMessage): boolean {
  const ownHosts = ["127.0.0.1", "localhost"].map((name) => `${name}:${socket.localPort}`);
  return headers.origin !== undefined || !ownHosts.includes(headers.host ?? "");
}

/** A key that only this data folder has. It lasts, so that the user stays signed in from start to start. */
export function privateKeyOf(dataFolder: string): string {
  const file = join(dataFolder, "practice-gateway.key");
  const stored = existsSync(file) ? readFileSync(file, "utf8") : "";
  if (/^sk-corvanta-[0-9a-f]{32}$/.test(stored)) return stored;
  const key = `sk-corvanta-${randomBytes(16).toString("hex")}`;
  writeFileAtomicSync(file, key, { mode: 0o600 });
  return key;
}
