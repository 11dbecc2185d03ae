// Takes the page into the thread that is to render, and only there lets the host store the selection.
import type { Session } from "../../../../shared/session/session.ts";
import type { VideoReelmarkSource } from "../workbench/callbacks.ts";

export interface VideoReelmarkHandoffInput {
  source: VideoReelmarkSource;
  sourceSessionId: string | null;
  reusableDirectSessionId?: string | undefined;
  getActiveSessionId(): string | null;
  openSession(id: string): Promise<unknown>;
  createSession(): Promise<Pick<Session, "id">>;
  persist(id: string): Promise<Session | null>;
}

export type VideoReelmarkHandoffResult =
  | { kind: "success"; session: Session; destinationSessionId: string }
  | { kind: "failure"; reason: "navigation_failed" | "destination_mismatch" | "persistence_failed"; cause?: unknown };

/** Never rejects. */
export async function coordinateVideoReelmarkFinalHandoff(
  input: VideoReelmarkHandoffInput,
): Promise<VideoReelmarkHandoffResult> {
  if (input.source === "task" && !input.sourceSessionId) return { kind: "failure", reason: "navigation_failed" };
  let destination: string | undefined;
  try {
    destination = await navigate(input);
  } catch (cause) {
    return { kind: "failure", reason: "navigation_failed", cause };
  }
  if (!destination || input.getActiveSessionId() !== destination)
    return { kind: "failure", reason: "destination_mismatch" };
  try {
    const session = await input.persist(destination);
    if (session?.id !== destination) return { kind: "failure", reason: "persistence_failed" };
    return { kind: "success", session, destinationSessionId: destination };
  } catch (cause) {
    return { kind: "failure", reason: "persistence_failed", cause };
  }
}

/** A task goes back to its own thread; a direct selection gets a new one, never the one that was open. */
async function navigate(input: VideoReelmarkHandoffInput): Promise<string | undefined> {
  const known = input.source === "task" ? input.sourceSessionId : input.reusableDirectSessionId;
  if (known) {
    await input.openSession(known);
    return known;
  }
  const openBefore = input.getActiveSessionId();
  const { id } = await input.createSession();
  return id === openBefore ? undefined : id;
}
