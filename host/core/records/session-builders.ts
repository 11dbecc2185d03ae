/*
 * Builds new session records and recognises old ones that nobody used. The empty session is the
 * base form, and the draft is that same record with a starter message and another summary. The
 * starter session is written out in full, and its fixed id also serves the placeholder check,
 * which first looks for signs of use and only then at the id.
 */
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import { isReusableWorkspaceDraft } from "../../../shared/session/untouched-draft.ts";
import { createRuntimeSummary } from "./runtime-summary.ts";
import { createMessage } from "./session-message.ts";

/**
 * Stored sessions are recognised by this value, so a change would make isLegacyPlaceholderSession
 * miss those that already carry it.
 */
const STARTER_SESSION_ID = "session-v1-shell";

/** Never stored among the sessions: the first start takes its summary texts from it. */
export function createStarterSession(): Session {
  return {
    id: STARTER_SESSION_ID,
    title: "Windows v1 shell definition",
    summary: "Initial workbench session for the desktop app shell.",
    workspacePath: "",
    messages: [
      createMessage(
        "system",
        "Workbench",
        "Renderer booted into Chat Workbench mode. This shell is now ready to evolve into a persistent local coding assistant.",
      ),
      createMessage(
        "assistant",
        "Planning",
        "I can help define the task, build a plan, keep the execution timeline visible, and preserve the conversation between launches.",
      ),
    ],
    executionHistory: [],
    turnElapsedMs: {},
    turnEnds: {},
    lifecycleState: "active",
    runtimeSummary: createRuntimeSummary("planning", {
      nextStep: "Create or open a thread to turn the shell into an active task runtime.",
    }),
    checkpoints: [],
    rewindCount: 0,
    lastVerificationSummary: null,
    pendingIntent: null,
  };
}

/**
 * The project name goes only into the title; the runtime summary is put into the session as the
 * same object, not a copy.
 */
export interface EmptySessionInput {
  id: string;
  projectName: string;
  workspacePath: string;
  runtimeSummary: RuntimeSummary;
}

/** A thread that the user opened without a prompt. */
export function buildDraftSession(input: EmptySessionInput & { starterMessage: SessionMessage }): Session {
  // The spread has to come first, so that the summary and messages below replace the empty
  // session's.
  return {
    ...buildEmptyInitialSession(input),
    summary: "Draft created. The next prompt will shape plan, execution, and review output.",
    messages: [input.starterMessage],
  };
}

/** A thread that waits for its first prompt, or is created together with it. */
export function buildEmptyInitialSession(input: EmptySessionInput): Session {
  // The lists and maps are created on each call, so no two sessions share one.
  return {
    id: input.id,
    title: `New task for ${input.projectName}`,
    summary: "Ready for the first task.",
    workspacePath: input.workspacePath,
    messages: [],
    attachmentMemory: [],
    executionHistory: [],
    turnElapsedMs: {},
    turnEnds: {},
    lifecycleState: "draft",
    runtimeSummary: input.runtimeSummary,
    runtimeSteps: [],
    toolActionResults: [],
    checkpoints: [],
    rewindCount: 0,
    lastVerificationSummary: null,
    pendingIntent: null,
  };
}

/** True for a session that an earlier version made on its own and nobody used. */
export function isLegacyPlaceholderSession(session: Session): boolean {
  // Holds the first truthy value or the last falsy one, so only its truth may be read. A missing
  // list and an empty one both count as unused, and system or assistant messages don't count as
  // use.
  const wasUsed =
    session.messages.some(({ role }) => role === "user") ||
    session.executionHistory?.length ||
    session.toolActionResults?.length ||
    session.checkpoints?.length ||
    session.pendingIntent ||
    session.videoCorvantaContext ||
    session.promptCorvantaRevisionContext ||
    session.skillInvocations?.length;
  if (wasUsed) return false;
  // For these two ids the id alone decides, once no use was found; a failed runtime summary, for
  // example, changes nothing.
  if (session.id === STARTER_SESSION_ID || session.id === "session-feasibility") return true;
  // The prefix alone isn't enough: the session must also still be a reusable draft. An empty
  // session with the id "session-2" fails on the prefix and is kept.
  return /^(?:account-initial-|draft-)/.test(session.id) && isReusableWorkspaceDraft(session);
}
