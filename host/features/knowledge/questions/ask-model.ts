import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { ModelCallError } from "../../../providers/provider-errors.ts";

/** One completion outside any thread, without tools. Fails unless a model has answered in full; `silence` is the message when none says why. */
export async function askModel(
  host: CorvantaBackendHost,
  prompt: string,
  silence: string,
  abortSignal?: AbortSignal,
  timeoutMs = 45_000,
): Promise<string> {
  const { providerService, activeProject, developerSettings } = host;
  const { mode, content, failure, errorDetail, earlyEnd } = await providerService.completePrompt(
    prompt,
    activeProject.path,
    developerSettings,
    null,
    { toolDefinitions: [], timeoutMs, abortSignal },
  );
  const answer = content.trim();
  if (mode === "fallback" || !answer) {
    const message = errorDetail || answer || silence;
    throw failure ? new ModelCallError(failure, message) : new Error(message);
  }
  if (earlyEnd) throw new Error(`The model's answer was cut off (${earlyEnd}).`);
  return answer;
}
