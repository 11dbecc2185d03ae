import { recoverPromptCorvantaVideoRevisionDraft } from "../../revision/recover-drafts.ts";
import {
  promptCorvantaVideoAiContextKey,
  setPromptCorvantaVideoRevisionCollaboration,
} from "../../revision/video-context.ts";
import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { keepUntouched } from "../saved-drafts/untouched-result.ts";
import type { VideoStudio } from "../studio.ts";
import type { VideoRevision } from "./open-revision.ts";

/**
 * Looks in the saved draft for those references of a revision that its film doesn't tell of. Does nothing if the user has
 * changed the draft in the meantime, or if one of them is missing there too.
 */
export async function restorePromptCorvantaVideoRevisionReferences(
  studio: VideoStudio,
  { context, proposal }: VideoRevision,
  openedContextKey: string,
): Promise<void> {
  const { loadSession } = studio.options;
  const { references, revisionSourceKey } = studio.state;
  if (!loadSession || references.length >= context.references.length) return;
  const sequence = studio.promptCorvantaVideoExactOpenSequence;
  // A revision without these files is still worth showing.
  const session = await loadSession(context.sessionId).catch(() => null);
  const draft = recoverPromptCorvantaVideoRevisionDraft(session ? [session] : []);
  if (sequence !== studio.promptCorvantaVideoExactOpenSequence || draft?.jobId !== context.jobId) return;

  const found = context.references.flatMap(({ id }) => draft.references.find((reference) => reference.id === id) ?? []);
  const isUnchanged =
    studio.state.revisionSourceKey === revisionSourceKey &&
    studio.state.prompt === context.prompt &&
    promptCorvantaVideoAiContextKey(studio) === openedContextKey;
  if (found.length < context.references.length || !isUnchanged) return;
  keepUntouched(studio, () => {
    const restored = { ...studio.state, references: found.map((reference) => ({ ...reference })) };
    studio.state = normalizeVideoState(studio, {}, restored);
  });
  setPromptCorvantaVideoRevisionCollaboration(studio, context, proposal);
  studio.render();
}
