import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/** One completion outside any thread, without tools. Fails unless a model has answered; `silence` is the message when none says why. */
export async function askModel(
  host: CorvantaBackendHost,
  prompt: string,
  silence: string,
  abortSignal?: AbortSignal,
): Promise<string> {
  const { providerService, activeProject, developerSettings } = host;
  const { mode, content, errorDetail } = await providerService.completePrompt(
    prompt,
    activeProject.path,
    developerSettings,
    null,
    { toolDefinitions: [], timeoutMs: 45_000, abortSignal },
  );
  const answer = content.trim();
  if (mode === "fallback" || !answer) throw new Error(errorDetail || answer || silence);
  return answer;
}
