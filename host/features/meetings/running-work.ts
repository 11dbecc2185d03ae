import { resolve } from "node:path";
import type { MeetingResult, MeetingWork } from "../../../shared/meetings/records.ts";
import { Refusal } from "./results.ts";

interface Run {
  work: MeetingWork;
  controller: AbortController;
  result: Promise<MeetingResult>;
}

const busy: Record<MeetingWork, string> = {
  transcribing: "这场会议正在转写，请等待完成。",
  summarizing: "这场会议正在总结，请等待完成。",
};

/** What is being made of which meeting. It is paid for, and outlives the window that asked for it. */
export class RunningWork {
  readonly #runs = new Map<string, Run>();

  of(meetingDir: string): MeetingWork | undefined {
    return this.#runs.get(resolve(meetingDir))?.work;
  }

  get isTranscribing(): boolean {
    return [...this.#runs.values()].some(({ work }) => work === "transcribing");
  }

  /** Why a meeting can't be changed now. */
  refusal(meetingDir: string): string | undefined {
    const work = this.of(meetingDir);
    return work && busy[work];
  }

  /** A second run would pay for the same again, so it is refused. */
  async run<Data>(
    meetingDir: string,
    work: MeetingWork,
    start: (signal: AbortSignal) => Promise<MeetingResult<Data>>,
  ): Promise<MeetingResult<Data>> {
    const error = this.refusal(meetingDir);
    if (error) return { ok: false, error };
    const key = resolve(meetingDir);
    const controller = new AbortController();
    const result = start(controller.signal).finally(() => this.#runs.delete(key));
    this.#runs.set(key, { work, controller, result });
    return result;
  }

  /** For a window that was opened meanwhile. */
  async outcome(meetingDir: string): Promise<MeetingResult> {
    const result = await this.#runs.get(resolve(meetingDir))?.result;
    return !result || result.ok ? { ok: true } : result;
  }

  async stop(meetingDir: string): Promise<void> {
    const run = this.#runs.get(resolve(meetingDir));
    run?.controller.abort(new Refusal("该会议已删除"));
    await run?.result;
  }
}
