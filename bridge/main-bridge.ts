// Runs in the main window's page before the page's own scripts and leaves one object there, `corvantaApi`.
import type { PageTransport } from "../shared/window/page-transport.ts";
import { createBridge } from "./create-bridge.ts";

const scope = globalThis as unknown as { corvantaTransport?: PageTransport };
const transport = scope.corvantaTransport;
// Frames of other pages have no transport and get no bridge.
if (transport) {
  delete scope.corvantaTransport;
  Object.defineProperty(globalThis, "corvantaApi", { value: createBridge(transport, globalThis) });
}
