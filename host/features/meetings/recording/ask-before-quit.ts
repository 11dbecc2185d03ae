// The last seconds of a recording are still in the page, so the user's quit first lets the page save them.
import { meetingMembers } from "../../../../bridge/channels/meetings.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import { settlesWithin } from "../../../core/settles-within.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/** A page that doesn't answer must not keep the window open. What had arrived by then is kept anyway. */
const SAVE_LIMIT_MS = 15_000;

const texts = {
  title: { "zh-CN": "正在录音", "en-US": "A meeting is being recorded" },
  message: {
    "zh-CN": "现在退出会结束录音。已录下的内容会保存到语音库。",
    "en-US": "If you quit now, the recording ends. What was recorded so far is saved in the library.",
  },
  quit: { "zh-CN": "保存录音并退出", "en-US": "Save it and quit" },
  stay: { "zh-CN": "继续录音", "en-US": "Keep recording" },
};

export function askBeforeEndingRecording(host: CorvantaBackendHost): void {
  const { meetingRecordings: recordings, options } = host;
  const { desktop, sendToPage } = options;
  if (!desktop) return;
  const t = textReader(texts, () => host.preferences.language);

  async function mayQuit(): Promise<boolean> {
    const ended = new AbortController();
    const saved = Promise.withResolvers<void>();
    const forget = recordings.changed.on((isRecording) => {
      if (isRecording) return;
      ended.abort();
      saved.resolve();
    });
    const buttons = [t("quit"), t("stay")];
    const question = { title: t("title"), message: t("message"), buttons, defaultButton: 0, cancelButton: 1 };
    const answer = await desktop?.ask({ ...question, signal: ended.signal });
    // It may have ended while the question stood.
    const mayEnd = answer === 0 || ended.signal.aborted;
    if (mayEnd && !ended.signal.aborted) {
      sendToPage?.(meetingMembers.onMeetingSaveAndStop.channel, null);
      await settlesWithin(saved.promise, SAVE_LIMIT_MS);
    }
    forget();
    return mayEnd;
  }
  recordings.changed.on((isRecording) => desktop.guardQuit("recording", isRecording ? mayQuit : null));
}
