// Runs in the main window's page before the page's own scripts and leaves one object there, `corvantaApi`.

import type { PageTransport } from "../shared/page-transport.ts";
import { bridgeTables } from "./bridge-api.ts";
import type { Member } from "./members.ts";

const scope = globalThis as unknown as { corvantaTransport?: PageTransport };
const transport = scope.corvantaTransport;
// Frames of other pages have no transport and get no bridge.
if (transport) {
  delete scope.corvantaTransport;
  const members = Object.values(bridgeTables).flatMap((table) => Object.entries<Member>(table));
  const api = Object.fromEntries(members.map(([name, member]) => [name, makeMember(transport, member)]));
  Object.defineProperty(globalThis, "corvantaApi", { value: Object.freeze(api) });
}

function makeMember(transport: PageTransport, { kind, channel }: Member) {
  if (kind === "request") return (...args: unknown[]) => transport.request(channel, ...args);
  if (kind === "signal") return (...args: unknown[]) => transport.send(channel, ...args);
  return (listener: (payload: unknown) => void) => transport.listen(channel, listener);
}
