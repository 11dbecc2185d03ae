import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { createTypingPause } from "../../../controls/floating/typing-pause.ts";
import type { PageServices } from "../../panel.ts";
import type { ImageToUiConfirmationRequest } from "./confirmation.ts";

/** The host has counted a question as refused by then. */
const HOST_WAITS_MS = 5 * 60_000;

/** Longer than between two words, and short enough for a job that waits. */
const TYPING_PAUSE_MS = 2000;

type Api = Pick<
  PageServices["api"]["imageToUi"],
  "onConfirmationRequest" | "onRuntimeConfirmationRequest" | "resolveConfirmation"
>;

/** Shows the host's questions one after the other, wherever the user is: a job goes on when its panel is closed. */
export function answerQuestions(api: Api): void {
  const oneAtATime = createSerialQueue();
  const whenTypingPauses = createTypingPause(TYPING_PAUSE_MS);
  const isAwaited = followAsking();

  function receive(request: ImageToUiConfirmationRequest): void {
    const latest = AbortSignal.timeout(HOST_WAITS_MS);
    void oneAtATime(async () => {
      if (latest.aborted) return;
      let confirmed = false;
      try {
        const { confirmInDialog } = await import("./confirmation.ts");
        const isUnasked = !isAwaited();
        if (isUnasked) await new Promise<void>(whenTypingPauses);
        confirmed = await confirmInDialog(request, { signal: latest, isUnasked });
      } finally {
        api.resolveConfirmation({ requestId: request.requestId, confirmed });
      }
    });
  }

  api.onConfirmationRequest(receive);
  api.onRuntimeConfirmationRequest(receive);
}

/** Whether the user's last press was on a button of the panel, so that a question is the answer to it. */
function followAsking(): () => boolean {
  let isAsking = false;
  const follow = ({ type, target }: Event) => {
    isAsking = type === "click" && (target as Element).closest("#image-to-ui-plugin-panel button") !== null;
  };
  for (const type of ["pointerdown", "keydown", "click"]) addEventListener(type, follow, true);
  return () => isAsking;
}
