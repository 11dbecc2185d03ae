import { renderPlace } from "../render.ts";
import { state } from "../state.ts";
import { refreshBootstrap } from "./bootstrap-refresh.ts";

/** Those that were looked up; the host lists some threads only later, or never. */
const known = new Set<string>();

/** Features start threads in the background. The first event of one brings it into the thread list. */
export async function listStartedThread(sessionId: string): Promise<void> {
  const isListed = state.bootstrap?.recentSessions.some(({ id }) => id === sessionId) ?? true;
  if (isListed || known.has(sessionId)) return;
  known.add(sessionId);
  try {
    if (await refreshBootstrap(true, false)) renderPlace("sidebar");
    // The user went elsewhere meanwhile, and that reads no list: the next event asks again.
    else known.delete(sessionId);
  } catch (error) {
    console.warn("The thread list could not be refreshed.", error);
  }
}
