import type { BootstrapData } from "../../../shared/session/bootstrap-data.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";

/** Made for each opening of a thread and compared by identity, so that a later opening of the same thread differs. */
export interface SessionNavigation {
  sessionId: string;
  /** Whether the host's record has come; false when the thread can't be opened or the user has gone elsewhere. */
  arrival: Promise<boolean>;
  /** Where the user was. */
  left: Session | null;
}

/** Which thread the window shows. */
export const sessionViewState = () => ({
  /** The viewed thread, or the welcome session that stands for a thread being started. */
  session: null as Session | null,
  /** The thread marked in the sidebar; null on the welcome surface. */
  activeSessionId: null as string | null,
  /** With the active session's lifecycle projection laid over it. */
  bootstrap: null as BootstrapData | null,
  welcomeThreadPending: false,
  /** The workspace chosen for the new thread; an empty text stands for the default one. */
  welcomeProjectSelectionPath: null as string | null,
  welcomeProjectPickerOpen: false,
  welcomeProjectPickerQuery: "",
  /** From the opening of the welcome surface until a thread is opened or a prompt of it has settled. */
  welcomeProjectPickerPendingResponse: false,
  pendingSessionNavigation: null as SessionNavigation | null,
  /** The prompt on its way, until the host's messages hold it. */
  pendingUserMessage: null as SessionMessage | null,
});
