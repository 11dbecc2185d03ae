/*
 * Brings a reply of the chat into the studio as its draft, or as the film already made from it. It
 * first looks for what is stored about the reply, then saves whatever the studio holds, and only
 * then replaces the studio's state. A reply that has nothing stored gets a new draft, which is
 * saved before it is shown. Since each of these steps can wait, mayGoOn is asked again afterwards,
 * and a navigation that is out of date ends with false and without a message.
 */
import type { VideoHandoff } from "../../../../../shared/media/feed-media.ts";
import { revisionsOf } from "../../../../../shared/media/targets/change-targets.ts";
import { storedTarget } from "../../../../../shared/media/targets/read-targets.ts";
import type { Session } from "../../../../../shared/session/session.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import { recoverPromptCorvantaVideoRevisionDrafts } from "../../revision/recover-drafts.ts";
import { collectPromptCorvantaVideoHistoryForSession } from "../results/collect-history.ts";
import { refreshCredits } from "../results/credits.ts";
import { restoreHistoryResult } from "../results/restore-result.ts";
import { isPending } from "../results/result-state.ts";
import { applySavedVideoDraft } from "../saved-drafts/apply-draft.ts";
import { draftOfHandoff } from "../saved-drafts/chat-draft.ts";
import {
  chatVideoDraftSourceKey,
  promptCorvantaVideoDraftIdentity,
  type VideoDraftIdentity,
} from "../saved-drafts/draft-identity.ts";
import { beginNavigation, videoDraftNavigationBlocked } from "../saved-drafts/draft-navigation.ts";
import { failedMessage, flushVideoDraft, saveVideoDraftSnapshot } from "../saved-drafts/save-draft.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoHistoryEntry, VideoDraft } from "../video-records.ts";
import { openPromptCorvantaVideoContinuation } from "./continue-video.ts";
import { listRecoveredDrafts } from "./recover-draft.ts";

const t = defineTexts({
  unreadable: {
    "zh-CN": "这份方案的视频草稿暂时无法读取，请稍后重试。",
    "en-US": "The video draft of this plan can't be read at the moment. Try again later.",
  },
});

/**
 * Opens the one draft that belongs to a reply of a chat, or the film that was made of it. Resolves to true if it is in the
 * studio then. `isWanted` is asked after each wait: false once the user has gone elsewhere.
 */
export function openPromptCorvantaVideoDraftPrompt(
  studio: VideoStudio,
  handoff: VideoHandoff,
  isWanted: () => boolean = () => true,
): Promise<boolean> {
  const sourceKey = chatVideoDraftSourceKey(handoff.source);
  const pending = studio.pendingChatVideoDraft;
  // A second call for the same reply joins the opening under way. Its isWanted replaces the
  // earlier one, and mayGoOn reads it from the object at each check.
  if (pending?.sourceKey === sourceKey && pending.isLatest()) {
    pending.isWanted = isWanted;
    return pending.opening;
  }
  const isLatest = beginNavigation(studio);
  // The object has to exist before openDraft starts, because mayGoOn reads it; the real promise is
  // put in below.
  const open = { sourceKey, isLatest, isWanted, opening: Promise.resolve(false) };
  studio.pendingChatVideoDraft = open;
  const mayGoOn = () => isLatest() && open.isWanted() && !videoDraftNavigationBlocked(studio);
  // The copy keeps later changes by the caller out of an opening that is still waiting.
  open.opening = openDraft(studio, structuredClone(handoff), mayGoOn).finally(() => {
    // A newer opening may have taken the place by now and mustn't be cleared.
    if (studio.pendingChatVideoDraft === open) studio.pendingChatVideoDraft = null;
  });
  return open.opening;
}

async function openDraft(studio: VideoStudio, handoff: VideoHandoff, mayGoOn: () => boolean): Promise<boolean> {
  if (!mayGoOn()) return false;
  const identity = promptCorvantaVideoDraftIdentity(handoff.source);
  // A failed load counts like an unreadable plan and leads to the same message.
  const stored = await findStored(studio, identity, handoff).catch(() => null);
  if (!mayGoOn()) return false;
  if (!stored) return refuse(studio, t("unreadable"));
  // If the current draft can't be saved, it stays in the studio and nothing is opened.
  if (!(await flushVideoDraft(studio)) || !mayGoOn()) return false;

  const { film } = stored;
  if (film) {
    studio.savedVideoDrafts.delete(identity.jobId);
    // A finished film fills the editor for another one like it; one still pending is shown as the
    // running result.
    if (!isPending(film.item)) return openPromptCorvantaVideoContinuation(studio, film.item);
    restoreHistoryResult(studio, film);
    return true;
  }

  listOtherDrafts(studio);
  // The draft in memory goes before the one recovered from the thread. A new one is made only if
  // there is neither.
  const draft =
    studio.savedVideoDrafts.get(identity.jobId) ??
    stored.draft ??
    (await createDraft(studio, handoff, identity, mayGoOn));
  // Saves once more, because the user may have typed while the new draft was being created.
  if (!draft || !(await flushVideoDraft(studio)) || !mayGoOn()) return false;
  studio.savedVideoDrafts.set(draft.jobId, draft);
  applySavedVideoDraft(studio, draft);
  void refreshCredits(studio);
  return true;
}

/**
 * With both fields missing, nothing is stored yet and a draft may be created. That differs from
 * null, which stops the opening.
 */
interface StoredPlan {
  draft?: VideoDraft;
  film?: PromptCorvantaVideoHistoryEntry;
}

/** What has become of the reply so far; null if its thread belongs to another source. */
async function findStored(
  studio: VideoStudio,
  { jobId, sessionId }: VideoDraftIdentity,
  { source }: VideoHandoff,
): Promise<StoredPlan | null> {
  const session = await studio.options.loadSession?.(sessionId);
  const film = await findFilm(studio, jobId, session);
  // Without a thread and without a film this returns an object whose film is undefined, which lets
  // openDraft create the draft.
  if (film || !session) return { film };
  const isSameSource = (other: VideoDraft["source"]) =>
    other !== undefined && chatVideoDraftSourceKey(other) === chatVideoDraftSourceKey(source);
  // A target without a source is refused as well.
  if (!isSameSource(storedTarget(revisionsOf(session), "video", jobId)?.source)) return null;
  const draft = recoverPromptCorvantaVideoRevisionDrafts([session]).find((one) => one.jobId === jobId);
  // The thread exists but its draft can't be recovered: null prevents a second draft for the same
  // reply.
  return draft ? { draft } : null;
}

/** The newest film of the draft. The host keeps it in a thread of its own, which the receipt names. */
async function findFilm(
  { options }: VideoStudio,
  jobId: string,
  draftSession: Session | null | undefined,
): Promise<PromptCorvantaVideoHistoryEntry | undefined> {
  const own = draftSession && collectPromptCorvantaVideoHistoryForSession(draftSession)[0];
  if (own) return own;
  const receipts = (await options.loadAccountTasks?.()) ?? [];
  const receipt = receipts.find(({ kind, logicalTaskId }) => kind === "video" && logicalTaskId === jobId);
  const session = receipt && (await options.loadSession?.(receipt.sessionId));
  // A job that waits for its turn has no receipt yet.
  const films = session ? collectPromptCorvantaVideoHistoryForSession(session) : await options.loadHistory?.();
  // The films may include those of other jobs, so the job id decides.
  return films?.find(({ item }) => item.promptCorvanta?.jobId === jobId);
}

async function createDraft(
  studio: VideoStudio,
  handoff: VideoHandoff,
  identity: VideoDraftIdentity,
  mayGoOn: () => boolean,
): Promise<VideoDraft | false> {
  if (!studio.state.model && !studio.state.requiresModelSelection) await refreshCredits(studio);
  if (!mayGoOn()) return false;
  const draft = draftOfHandoff(studio, handoff, identity);
  // A string is the reason why no draft could be made.
  if (typeof draft === "string") return refuse(studio, draft);
  const saved = await saveVideoDraftSnapshot(studio, draft).catch(() => null);
  if (!mayGoOn()) return false;
  // Whether saving threw or gave nothing, the user reads the same message, but only if the opening
  // is still wanted.
  return saved ?? refuse(studio, failedMessage());
}

/** The user is still in the chat, where the studio's status line can't be seen. */
function refuse(studio: VideoStudio, reason: string): false {
  studio.state = { ...studio.state, statusText: reason };
  studio.render();
  studio.options.notify(reason);
  return false;
}

function listOtherDrafts(studio: VideoStudio): void {
  const { videoDraftBindingEpoch: epoch } = studio;
  // Not awaited: the opening goes on while the list loads.
  studio.options.loadRevisionDraftSessions?.().then(
    (sessions) => {
      // If the epoch has moved on in the meantime, these sessions belong to an earlier binding and
      // are dropped.
      if (epoch === studio.videoDraftBindingEpoch) listRecoveredDrafts(studio, sessions);
    },
    // The selector lists them the next time.
    () => {},
  );
}
