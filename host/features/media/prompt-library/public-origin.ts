import { isConfigured, originOf } from "../../../../shared/media/origins.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/** Without a real service, a checkout's stand-in; empty if there is neither. The page may read it from then on. */
export async function getPromptLibraryOrigin(host: CorvantaBackendHost): Promise<string> {
  const { standIns } = host.options;
  if (isConfigured("promptLibrary")) return originOf("promptLibrary");
  if (!standIns?.has("promptLibrary")) return "";
  try {
    const { origin = "" } = await standIns.settingsOf("promptLibrary");
    host.practiceLibraryOrigins.add(origin);
    return origin;
  } catch (error) {
    console.warn(`[prompt-library] The practice library didn't start: ${errorMessage(error)}`);
    return "";
  }
}
