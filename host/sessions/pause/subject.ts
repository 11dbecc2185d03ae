/*
 * Offers the pause operations to the host and answers the page's calls about turns. The page's
 * calls go through the host's methods rather than straight to the functions imported here, and
 * requests that arrive as objects are parsed before use.
 */
import { turnMembers } from "../../../bridge/channels/turn.ts";
import { controlCommandOf } from "../../../shared/session/commands/control-commands.ts";
import { ResumePausedSubmissionRequest, SubmitPromptRequest } from "../../../shared/session/session-requests.ts";
import type { Subject } from "../../subject.ts";
import { pauseSession } from "./pause-session.ts";
import { resumePausedSubmission } from "./resume-paused-submission.ts";
import { resumeSession } from "./resume-session.ts";
import { pauseAccountAnswers } from "./sign-out.ts";

const operations = { pauseSession, resumeSession, resumePausedSubmission, pauseAccountAnswers };

export const pause: Subject<object, typeof operations> = {
  operations,
  answer(door, host) {
    door.answer(turnMembers, {
      submitPrompt(request) {
        const submission = SubmitPromptRequest.parse(request);
        const command = controlCommandOf(submission.prompt);
        // A control command is answered on its own and never reaches `submitPrompt`. Without a
        // session id in the submission, the active session is meant.
        return command
          ? host.answerControlCommand(submission.sessionId || (host.activeSessionId ?? ""), command)
          : host.submitPrompt(submission);
      },
      pauseSession: (sessionId) => host.pauseSession(sessionId),
      resumeSession: (sessionId) => host.resumeSession(sessionId),
      resumePausedSubmission: (resume) => host.resumePausedSubmission(ResumePausedSubmissionRequest.parse(resume)),
    });
  },
};
