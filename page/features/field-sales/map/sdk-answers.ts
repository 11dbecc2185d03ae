import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { SdkAnswer } from "./frame-messages.ts";

/** Resolves to undefined if the map's script doesn't call back in time. One that fails has answered too. */
export function answerInTime(answer: Promise<SdkAnswer>, limit: number): Promise<SdkAnswer | undefined> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, limit, undefined);
    const settle = (given: SdkAnswer) => {
      clearTimeout(timer);
      resolve(given);
    };
    answer.then(settle, (error) => settle({ status: "failed", result: errorMessage(error) }));
  });
}
