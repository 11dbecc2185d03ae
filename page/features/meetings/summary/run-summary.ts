import type { MeetingLibraryEntry, MeetingSummary } from "../../../../shared/meetings/records.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { whenDialogMayOpen } from "../../../controls/floating/dialog-moment.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import type { Assistant } from "../assistant.ts";
import { answerOf } from "../host-answers.ts";
import { reviewMeetingSummary, showSummaryProgress } from "./review-dialog.ts";
import { t } from "./texts.ts";

/** For a transcript that was just written: it waits for its turn, where a click is refused. */
export async function summarizeInTurn(assistant: Assistant, meetingDir: string): Promise<void> {
  while (assistant.summarizing) {
    assistant.library.sayAbout(meetingDir, { text: t("waiting"), tone: "busy" });
    await assistant.summarizing;
  }
  await runSummarize(assistant, meetingDir);
}

/** `previous` is the summary that the user has just left, which is offered again if this one fails. */
export async function runSummarize(assistant: Assistant, meetingDir: string, previous?: MeetingSummary): Promise<void> {
  const { page, library } = assistant;
  if (assistant.summarizing) return library.sayAbout(meetingDir, { text: t("busy") });
  const name = displayNameForPath(meetingDir);
  const [label, title, wait] = previous
    ? (["resummarizing", "resummarizingTitle", "waitAgain"] as const)
    : (["summarizing", "summarizingTitle", "wait"] as const);
  const written = Promise.withResolvers<void>();
  assistant.summarizing = written.promise;
  const end = () => {
    assistant.summarizing = null;
    written.resolve();
  };
  if (!(await mayReplaceSummary(assistant, previous?.sourceId ?? library.find(meetingDir)?.sourceId, name))) {
    end();
    // It may have waited for its turn.
    library.sayAbout(meetingDir, null);
    return previous && review(assistant, meetingDir, previous);
  }
  library.sayAbout(meetingDir, { text: t(label), tone: "busy" });
  const mayInterrupt = assistant.isOpen && !library.renaming && !document.querySelector("dialog[open]");
  const progress = mayInterrupt ? showSummaryProgress(t(title, { name }), t(wait)) : null;

  const result = await answerOf(page.api.meetingSummarize({ meetingDir }));
  await library.refreshLibraryList();
  end();
  library.sayAbout(meetingDir, result.ok ? { text: t(result.lack ?? "done") } : { text: result.error, tone: "error" });
  // A user who has turned to something else isn't interrupted by a dialog.
  const isAwaited = progress?.open && assistant.isOpen;
  progress?.close();
  if (!isAwaited)
    return showToast(result.ok ? t("doneElsewhere", { name }) : result.error, result.ok ? "positive" : "danger");
  if (result.ok) await review(assistant, meetingDir, result);
  else if (previous)
    await review(assistant, meetingDir, previous, t("kept", { reason: result.error.replace(/[。.]$/, "") }));
}

/** A summary that the user has corrected goes only with their consent. */
async function mayReplaceSummary({ page }: Assistant, sourceId: string | undefined, name: string): Promise<boolean> {
  const saved = sourceId ? await answerOf(page.api.meetingSummaryRead({ sourceId })) : null;
  if (!saved?.ok || !saved.isEdited) return true;
  // The meeting may only now have been transcribed.
  const isUnasked = await whenDialogMayOpen();
  const answer = await askInDialog({
    title: t("replaceTitle", { name }),
    text: t("replaceText"),
    actions: [
      { answer: "keep", label: t("keep") },
      { answer: "replace", label: t("replace"), danger: true },
    ],
    signal: page.whileShown(),
    isUnasked,
  });
  return answer === "replace";
}

export async function openSavedMeetingSummary(
  assistant: Assistant,
  { meetingDir, sourceId = "" }: MeetingLibraryEntry,
): Promise<void> {
  const read = await answerOf(assistant.page.api.meetingSummaryRead({ sourceId }));
  if (!read.ok)
    assistant.library.sayAbout(meetingDir, { text: t("readFailed", { reason: read.error }), tone: "error" });
  // A double click reads twice.
  else if (assistant.isOpen && !document.querySelector(".meeting-review[open]"))
    await review(assistant, meetingDir, read);
}

async function review(
  assistant: Assistant,
  meetingDir: string,
  summary: MeetingSummary,
  failure?: string,
): Promise<void> {
  const { sourceId } = summary;
  const { action, content } = await reviewMeetingSummary(
    assistant.page.api,
    summary,
    displayNameForPath(meetingDir),
    failure,
  );
  assistant.library.sayAbout(meetingDir, null);
  if (action === "resummarize") await runSummarize(assistant, meetingDir, { sourceId, content });
  if (action === "promote") await promote(assistant, meetingDir, sourceId);
}

/** The approval gets a thread of its own: in another one it would stand below work that it has nothing to do with. */
async function promote(assistant: Assistant, meetingDir: string, sourceId: string): Promise<void> {
  const { page, library } = assistant;
  library.sayAbout(meetingDir, { text: t("staging"), tone: "busy" });
  let sessionId: string | undefined;
  try {
    ({ id: sessionId } = await page.api.createSessionDraft(page.workspacePath() || undefined));
    await page.renameThread(sessionId, displayNameForPath(meetingDir));
    const response = await page.api.promoteLlmWikiSources({ sourceIds: [sourceId], sessionId });
    const isStaged = !response.obstacle && response.pendingApproval !== null;
    library.sayAbout(meetingDir, isStaged ? null : { text: t("notStaged"), tone: "error" });
    // Whoever has gone elsewhere meanwhile finds it in the list of threads.
    if (isStaged) return assistant.isOpen ? page.applyResponseInItsThread(response) : page.applyResponse(response);
  } catch (error) {
    library.sayAbout(meetingDir, { text: t("stageFailed", { reason: errorReason(error) }), tone: "error" });
  }
  // Nothing was asked in it; one that can't be deleted only stays in the list.
  if (sessionId) await page.api.deleteSession({ sessionId }).catch(() => {});
}
