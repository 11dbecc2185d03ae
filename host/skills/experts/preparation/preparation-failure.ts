import type { FailureCode, TurnFailure } from "../../../../shared/session/turn-failure.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { createFailureMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeSession } from "../../../sessions/state/live-session.ts";
import type { SkillInspection } from "../../management/inspection.ts";

/** A skill that an expert needs is neither ready nor something that the host could install. */
export class RequiredSkillError extends Error {
  readonly failure: TurnFailure;

  constructor(code: FailureCode, name: string, message: string) {
    super(message);
    this.failure = { code, name };
  }

  static of({ status, skillId, identity, reason }: SkillInspection): RequiredSkillError {
    const name = skillId?.split(":").at(-1) ?? identity.packageId;
    return new RequiredSkillError(
      status === "unsupported" ? "skill_without_runtime" : "skill_changed",
      name,
      reason ?? "EXPERT_SKILL_NOT_READY",
    );
  }
}

/** No model answers such a turn, so the thread would otherwise show nothing but that it failed. */
export function tellPreparationFailure(host: CorvantaBackendHost, sessionId: string, error: unknown): void {
  if (!host.sessions.has(sessionId)) return;
  const cause: TurnFailure = error instanceof RequiredSkillError ? error.failure : { code: "skills_not_ready" };
  const message = createFailureMessage({ ...cause, reason: errorMessage(error) }, host.preferences.language);
  changeSession(host, sessionId, ({ messages }) => ({ messages: [...messages, message] }));
  host.schedulePersist();
}
