import { isAbsolute } from "node:path";
import type { Session } from "../../../../shared/session/session.ts";
import { confirmedSelectionOf } from "../../../../shared/video/confirmed-request.ts";
import type { VideoCorvantaPersistRequest } from "../../../../shared/video/context/frozen-context.ts";
import type { VideoCorvantaRenderAuthority } from "../../../../shared/video/render.ts";
import { canonicalPath } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { hasVideoCorvantaRenderAuthority } from "../authority/render-authority.ts";
import { persistVideoCorvantaFrozenContext } from "../context/persist-frozen-context.ts";
import { isRenderSpent } from "./settle-render.ts";

/** A render goes into the thread's own folder, by its real path: the executor refuses a link, and a relative fallback. */
export function trustedRoots(workspacePath: string, fallback: string) {
  const root = isAbsolute(workspacePath) ? canonicalPath(workspacePath) : fallback;
  return { workspaceRoot: root, outputRoot: root };
}

/** The page's hand-off: pins the files of the selection, then stores it. */
export async function confirmVideoSelection(
  host: CorvantaBackendHost,
  { context, attachments }: VideoCorvantaPersistRequest,
): Promise<Session | null> {
  const { envelopeHash: frozenEnvelopeHash, generation } = context.frozen;
  const { sessionId } = context;
  await host.videoPrivateStore.bindAttachments({
    sessionId,
    frozenEnvelopeHash,
    bindings: generation.materials,
    attachments,
  });
  const session = host.persistVideoCorvantaContext(context);
  return session && host.attachRuntime(session);
}

/** Stores what the user confirmed, and permits the thread one render of it. Null if the context is refused. */
export function persistVideoCorvantaContext(host: CorvantaBackendHost, request: unknown): Session | null {
  const stored = persistVideoCorvantaFrozenContext(host, request);
  if (!stored) return null;
  const { session, frozen } = stored;
  host.videoCorvantaRenderAuthorityBySession.set(session.id, {
    ...confirmedSelectionOf(session.id, frozen),
    ...trustedRoots(session.workspacePath, frozen.hostPrivate.workspaceRootRef ?? "host-workspace"),
    verifiedRetryIdentity: null,
  });
  host.persist();
  return session;
}

/** True while the video that the prompt is to render hasn't been. */
export function awaitsVideoRender(host: CorvantaBackendHost, sessionId: string, prompt: string): boolean {
  const { taskId, frozenEnvelopeHash } = videoRenderAuthorityOfTurn(host, sessionId, prompt) ?? {};
  return Boolean(taskId && frozenEnvelopeHash && !isRenderSpent(host, taskId, frozenEnvelopeHash));
}

/** The thread's authority, if a turn with this prompt may use it. Only such a turn is offered the render tool. */
export function videoRenderAuthorityOfTurn(
  host: CorvantaBackendHost,
  sessionId: string,
  currentPrompt: string,
): VideoCorvantaRenderAuthority | undefined {
  const authority = host.videoCorvantaRenderAuthorityBySession.get(sessionId);
  return hasVideoCorvantaRenderAuthority({ currentPrompt, videoCorvantaRenderAuthority: authority })
    ? authority
    : undefined;
}
