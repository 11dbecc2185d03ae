// Hands a reply to the video studio. The user may type or go elsewhere between its steps; then it ends without a word.
import type { Session } from "../../../shared/session/session.ts";
import { generations } from "../../shell/guards.ts";
import { showToast } from "../../shell/notices.ts";
import { renderPlace } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { readTurn } from "../turn/viewed-turns.ts";
import { showStudio } from "./studio-actions.ts";
import { studios } from "./studios.ts";
import { t } from "./texts.ts";
import {
  busyMessages,
  isPromptCorvantaMessageComplete,
  isStudioEnabled,
  messageFingerprint,
  messageKey,
  planFileChoices,
  type VideoSource,
  videoSources,
} from "./video-action.ts";

/**
 * Goes into every moment, so starting a hand-off ends an earlier one that is still between two
 * steps, even if that one was for another reply.
 */
let latestHandoff = 0;

/**
 * Checks the reply as the page shows it, then marks it as busy and runs the steps. `isCurrent` is
 * asked after each wait, and once it is false the hand-off stops without a toast.
 */
export async function openPromptCorvantaMessageVideoDraft(button: Element): Promise<void> {
  const source = videoSources.get(button);
  if (!source || source.sessionId !== state.session?.id) return showToast(t("replyGone"));
  const key = messageKey(source.sessionId, source.messageId);
  // Busy is kept per reply: a second click on the same one does nothing, while a click on another
  // reply starts its own hand-off.
  if (busyMessages.has(key)) return;
  const refusal = refusalInView(source);
  if (refusal) return showToast(refusal);

  // Must come before `startedAt` is read. Raised afterwards, the counter would make this hand-off
  // look outdated to itself.
  latestHandoff++;
  const startedAt = moment();
  const isCurrent = () =>
    moment() === startedAt &&
    !state.pendingSessionNavigation &&
    state.session?.id === source.sessionId &&
    !refusalInView(source);
  busyMessages.add(key);
  renderPlace("conversation");
  try {
    await handOff(source, key, isCurrent);
  } catch {
    // A failure after the user has moved on stays silent, like the other ways of ending.
    if (isCurrent()) showToast(t("draftNotOpened"), "danger");
  } finally {
    // Runs after early returns and errors too. A key left behind would make the check above ignore
    // every later click on this reply.
    busyMessages.delete(key);
    renderPlace("conversation");
  }
}

async function handOff(source: VideoSource, key: string, isCurrent: () => boolean): Promise<void> {
  const { sessionId, messageId, artifactPath } = source;
  // The page's copy has passed its check, but the stored copy may differ, so it is compared as
  // well. `completed` is simply true here because `isCurrent` has just judged that from the turn
  // in view.
  const [stored] = await corvantaApi.readSessions([sessionId]);
  if (!isCurrent()) return;
  const refusal = refusalOf(source, stored, true);
  if (refusal) return showToast(refusal);

  const prepared = await corvantaApi.preparePromptCorvantaVideoHandoff({
    sessionId,
    messageId,
    ...(artifactPath && { artifactPath }),
  });
  if (!isCurrent()) return;
  if (!prepared.ok) {
    const choices = prepared.code === "artifact_selection_required" ? (prepared.artifactChoices ?? []) : [];
    // The choices are kept under the reply's key before this returns, so the redraw in the
    // caller's `finally` already finds them.
    if (choices.length > 0) planFileChoices.set(key, { prompt: source.prompt, choices });
    else showToast(prepared.message);
    return;
  }
  // The answer must be about the reply that was asked for, or another reply's prompt would open in
  // the studio.
  if (prepared.source.sessionId !== sessionId || prepared.source.messageId !== messageId)
    return showToast(t("replyChanged"));
  planFileChoices.delete(key);

  const { prompt, references } = prepared;
  const draft = { source: prepared.source, prompt, ...(references?.length ? { references } : {}) };
  // `isCurrent` is handed on for use while the draft is opened, and asked once more afterwards, so
  // the studio isn't shown to a user who has gone elsewhere meanwhile.
  if ((await studios.openPromptCorvantaVideoDraftPrompt(draft, isCurrent)) && isCurrent()) await showStudio();
}

/** Changes with another hand-off, with the composer's draft and with every navigation. */
const moment = (): string =>
  [latestHandoff, generations.composerDraftRevision, generations.mediaContinuationNavigationRevision].join();

function refusalInView(source: VideoSource): string | undefined {
  const messages = state.session?.messages ?? [];
  // Ends with the reply itself, so the last user message in it is the prompt that was answered.
  // With u1, a1, u2, a2 and the reply a1, the index is 1, the slice is u1, a1 and the prompt is
  // u1. A reply that isn't found gives -1 + 1 = 0, an empty slice and so no prompt.
  const before = messages.slice(0, messages.findIndex(({ id }) => id === source.messageId) + 1);
  const turn = readTurn(before.findLast(({ role }) => role === "user")?.id ?? "");
  const refusal = refusalOf(source, state.session, turn !== undefined && isPromptCorvantaMessageComplete(turn));
  return refusal ?? (isStudioEnabled() ? undefined : t("studioDisabled"));
}

/** Why a session's copy of the reply can't be handed off. */
function refusalOf(source: VideoSource, session: Session | null | undefined, completed: boolean): string | undefined {
  const draft = studios.resolvePromptCorvantaMessageVideoDraft({ session, messageId: source.messageId, completed });
  if (draft.kind === "error") return draft.message;
  const message = session?.messages.find(({ id }) => id === source.messageId);
  // Both the prompt and the fingerprint must match those noted in the source, so a reply that was
  // edited or replaced under the same id is refused.
  const isSame = message && draft.prompt === source.prompt && messageFingerprint(message) === source.messageFingerprint;
  return isSame ? undefined : t("replyChanged");
}
