/*
 * Two ways into a revision. One takes a context from its caller, adds the thread's attachments,
 * the language and a log, and starts the revision. The other takes only a request from the page,
 * finds the stored draft it names, and refuses with a message for the user at the first obstacle.
 * When nothing stands in the way, it passes the stored context on to the host's operation that
 * takes a context.
 */
import { normalizePromptCorvantaRevisionContext } from "../../../../shared/media/revision/context.ts";
import { claimedIdentity, identityOf } from "../../../../shared/media/revision/identity.ts";
import type { PromptCorvantaRevisionResponse } from "../../../../shared/media/revision/records.ts";
import { validatePromptCorvantaRevisionRequest } from "../../../../shared/media/revision/request.ts";
import { revisionError } from "../../../../shared/media/revision/response.ts";
import {
  getPromptCorvantaRevisionTarget,
  normalizePromptCorvantaRevisionSessionContext,
} from "../../../../shared/media/targets/read-targets.ts";
import { statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import {
  proposePromptCorvantaRevision as propose,
  type RevisionDiagnostic,
  type RevisionOptions,
} from "./propose-revision.ts";

/** With the attachments of the context's thread and the user's language, unless `execution` brings its own. */
export function proposePromptCorvantaRevision(
  host: CorvantaBackendHost,
  context: unknown,
  request: unknown,
  execution: RevisionOptions = {},
): Promise<PromptCorvantaRevisionResponse> {
  // A context that fails here is not refused yet: it only means no session and no log. The raw
  // values still go to `propose`, which has to answer for them.
  const checked = normalizePromptCorvantaRevisionContext(context);
  const session = checked.ok ? host.sessions.get(checked.context.sessionId) : undefined;
  const log = (event: RevisionDiagnostic) => {
    // Asked again for every event, because the session may have been removed while the model was
    // working.
    if (!checked.ok || !host.sessions.has(checked.context.sessionId)) return;
    // The session is already an argument of its own, so it is left out of the details.
    const { sessionId, ...target } = identityOf(checked.context);
    host.logDebugEvent("prompt_corvanta_revision", sessionId, { ...event, ...target });
  };
  const defaults = { attachments: session?.attachmentMemory, language: host.preferences.language };
  // What `execution` brings wins over the defaults, even a member that is set to undefined.
  return propose(context, request, host.providerService, log, { ...defaults, ...execution });
}

/**
 * The code and the text for each refusal. A code from the search for the target is used directly
 * as a key, so the keys must include all that the search can return.
 */
const OBSTACLES = {
  draft_unavailable: ["invalid_request", "Prompt 草稿已不可用，请重新打开创作页。"],
  target_unavailable: ["invalid_request", "所选 Prompt 草稿已不可用，请重新打开创作页。"],
  reference_unavailable: ["invalid_request", "参考素材已删除或不可用，请重新选择。"],
  proposal_stale: ["stale_context", "Prompt 已发生变化，请基于当前版本重新调整。"],
  request_invalid: ["invalid_request", "调整请求无效，请检查 Prompt 后重试。"],
} as const;

/** Revises a stored draft. Nothing is stored: the page saves the draft again when the user applies the proposal. */
export async function proposePersistedPromptCorvantaRevision(
  host: CorvantaBackendHost,
  request: unknown,
): Promise<PromptCorvantaRevisionResponse> {
  // Read from the request before it is checked, so that even a refusal can say which draft it
  // answers.
  const identity = claimedIdentity(request);
  const refuse = (obstacle: keyof typeof OBSTACLES) =>
    revisionError(identity, OBSTACLES[obstacle][0], OBSTACLES[obstacle][1]);

  const session = host.sessions.get(identity.sessionId);
  const stored = normalizePromptCorvantaRevisionSessionContext(session?.promptCorvantaRevisionContext);
  if (!session || !stored.ok) return refuse("draft_unavailable");
  // The jobId counts only when there is no taskId.
  const found = getPromptCorvantaRevisionTarget(stored.context, identity.mediaType, identity.taskId ?? identity.jobId);
  if (!found.ok) return refuse(found.code);

  const { context } = found.target;
  // A reference needs both an entry among the session's attachments and a regular file at its
  // path, since the file can vanish while the entry stays.
  const hasFile = (id: string) => statsOf(session.attachmentMemory?.find((one) => one.id === id)?.path ?? "")?.isFile();
  const gone = context.references.find(({ id }) => !hasFile(id));
  if (gone) return revisionError(identity, "invalid_request", `参考素材“${gone.name}”已删除或不可用，请重新选择。`);

  // Checked against the stored context and not against anything the page says about it, so a
  // request made for another version of the draft is noticed here.
  const asked = validatePromptCorvantaRevisionRequest({ context, request });
  // A stale version outranks other errors, because the user then has to start from the current
  // prompt anyway.
  if (!asked.ok) return refuse(asked.errors.includes("context_version_stale") ? "proposal_stale" : "request_invalid");
  return host.proposePromptCorvantaRevision(context, asked.request);
}
