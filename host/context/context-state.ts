import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { ContextManager, type ContextPersistence } from "./history/context-manager.ts";
import { ContextImageStore } from "./images/context-image-store.ts";

/** What every session's model requests are built from. */
export interface ContextState {
  readonly contextManager: ContextManager;
  readonly contextImageStore: ContextImageStore;
}

type ContextStateHost = Pick<CorvantaBackendHost, "storageRoot" | "appendSessionEvent">;

export function createContextState(host: ContextStateHost): ContextState {
  return {
    contextManager: new ContextManager(sessionLogPersistence(host)),
    contextImageStore: new ContextImageStore(join(host.storageRoot, "context-images")),
  };
}

/** The session's log holds each change; replaying them in order rebuilds the history. */
function sessionLogPersistence(host: ContextStateHost): ContextPersistence {
  return {
    append(sessionId, items, beforeItemId) {
      const place = beforeItemId === undefined ? {} : { beforeItemId };
      host.appendSessionEvent(sessionId, "context.items", `context-items:${randomUUID()}`, { items, ...place });
    },
    replace(sessionId, items, reason) {
      host.appendSessionEvent(sessionId, "context.replace", `context-replace:${randomUUID()}`, { items, reason });
    },
  };
}
