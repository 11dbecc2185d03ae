// A picture that is on its way can't be asked for again, so the process should outlive it.
import { createSignal } from "../../../shared/signal.ts";
import { textReader } from "../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Counts the paid results that would be lost with the process. */
export class PaidWork {
  /** Emits true when the first piece of work begins, and false when the last one ends. */
  readonly changed = createSignal<boolean>();
  #count = 0;

  get isRunning(): boolean {
    return this.#count > 0;
  }

  track<Result>(work: Promise<Result>): Promise<Result> {
    if (++this.#count === 1) this.changed.emit(true);
    return work.finally(() => {
      if (--this.#count === 0) this.changed.emit(false);
    });
  }
}

const texts = {
  title: { "zh-CN": "生成还没有完成", "en-US": "A generation is still under way" },
  message: {
    "zh-CN": "有图片或页面还没有保存，或视频还在提交。现在退出，它们可能已经扣费，却无法再取回。",
    "en-US":
      "An image or a page has not been saved yet, or a video is still being submitted. If you quit now, you may be charged for it and never receive it.",
  },
  quit: { "zh-CN": "仍然退出", "en-US": "Quit anyway" },
  wait: { "zh-CN": "继续等待", "en-US": "Keep waiting" },
};

export function askBeforeLosingPaidWork(host: CorvantaBackendHost): void {
  const { desktop } = host.options;
  if (!desktop) return;
  const t = textReader(texts, () => host.preferences.language);
  const mayQuit = async () => {
    const buttons = [t("quit"), t("wait")];
    const question = { title: t("title"), message: t("message"), buttons, defaultButton: 1, cancelButton: 1 };
    const saved = new AbortController();
    const forget = host.paidWork.changed.on((isRunning) => isRunning || saved.abort());
    const answer = await desktop.ask({ ...question, signal: saved.signal });
    forget();
    // Once all is saved, nothing keeps the user from what they wanted.
    return answer === 0 || saved.signal.aborted;
  };
  host.paidWork.changed.on((isRunning) => desktop.guardQuit("paid-work", isRunning ? mayQuit : null));
}
