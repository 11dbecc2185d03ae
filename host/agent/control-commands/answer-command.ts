/*
 * Looks up the handler of a control command, awaits it and puts the Markdown it returns into the
 * session's thread as a system message. The handler finishes first, so the message follows
 * whatever the handler changed. Handlers that return null leave no message, and the caller gets
 * the session's current response in either case.
 */
import type { ControlCommand } from "../../../shared/session/commands/control-commands.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread } from "../../permissions/approvals/thread-updates.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { reportCommands, reportHistory, reportStatus, reportThreads } from "./reports.ts";
import { markThread, pauseThread, resumeThread, rewindThread } from "./thread-controls.ts";
import { verifyThread } from "./verify.ts";

type Command = (host: CorvantaBackendHost, session: Session) => string | Promise<string | null>;

/**
 * The `Record` over `ControlCommand` makes the compiler reject a command without a handler.
 */
const commands: Record<ControlCommand, Command> = {
  status: reportStatus,
  threads: reportThreads,
  history: reportHistory,
  help: reportCommands,
  pause: pauseThread,
  resume: resumeThread,
  verify: verifyThread,
  rewind: rewindThread,
  complete: (host, session) => markThread(host, session, "completed"),
  fail: (host, session) => markThread(host, session, "failed"),
};

/** Carries out a slash command and leaves its answer as a note in the thread. No turn opens, and no model hears of it. */
export async function answerControlCommand(
  host: CorvantaBackendHost,
  sessionId: string,
  command: ControlCommand,
): Promise<SessionResponse> {
  const session = host.sessions.get(sessionId);
  // An unknown session id runs no handler and leaves `note` undefined, so nothing is changed or
  // saved here.
  const note = session && (await commands[command](host, session));
  if (note) {
    // The title is the command with its slash, which sets these notes apart from other messages.
    changeThread(host, sessionId, {}, createMessage("system", `/${command}`, note));
    await host.saved();
  }
  return currentResponse(host, sessionId);
}
