import type { DramaWorkspace } from "../studio/workspace.ts";

/** Quotes, confirms and orders the videos of shots. Shows its own failures. */
export async function generate(
  _workspace: DramaWorkspace,
  _shotIds: readonly string[],
  _regenerate = false,
): Promise<void> {
  throw new Error("Generating shots isn't built yet");
}
