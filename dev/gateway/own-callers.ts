// With a real model server behind it, a call to the practice gateway costs the user money. Only the application may call.
import { randomBytes } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { isServedAddress } from "../../desktop/checkout/pages/addresses.ts";
import { writeFileAtomicSync } from "../../host/core/storage/atomic-file.ts";

/** A web page names its origin, and one that points its own host name at loopback names that host. */
export function isFromWebPage({ headers, socket }: IncomingMessage): boolean {
  return headers.origin !== undefined || !hostsOf(socket).includes(headers.host ?? "");
}

/** For a service that shows pages of its own, or that the application's window asks; `replaced` is the real one's origin. */
export function isFromForeignPage({ headers, socket }: IncomingMessage, replaced?: string): boolean {
  const ownHosts = hostsOf(socket);
  const { origin } = headers;
  const page = origin === undefined || origin === replaced ? undefined : URL.parse(origin);
  const isOwn = page === undefined || (page !== null && (ownHosts.includes(page.host) || isServedAddress(page)));
  return !isOwn || !ownHosts.includes(headers.host ?? "");
}

const hostsOf = ({ localPort }: IncomingMessage["socket"]) =>
  ["127.0.0.1", "localhost"].map((name) => `${name}:${localPort}`);

/** A key that only this data folder has. It lasts, so that the user stays signed in from start to start. */
export function privateKeyOf(dataFolder: string): string {
  const file = join(dataFolder, "practice-gateway.key");
  const stored = existsSync(file) ? readFileSync(file, "utf8") : "";
  if (/^sk-corvanta-[0-9a-f]{32}$/.test(stored)) return stored;
  const key = `sk-corvanta-${randomBytes(16).toString("hex")}`;
  writeFileAtomicSync(file, key, { mode: 0o600 });
  return key;
}
