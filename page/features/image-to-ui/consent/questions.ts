import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { whenDialogMayOpen } from "../../../controls/floating/dialog-moment.ts";
import type { PageServices } from "../../panel.ts";
import type { ImageToUiConfirmationRequest } from "./confirmation.ts";

/** The host has counted a question as refused by then. */
const HOST_WAITS_MS = 5 * 60_000;

type Api = Pick<
  PageServices["api"]["imageToUi"],
  "onConfirmationRequest" | "onRuntimeConfirmationRequest" | "resolveConfirmation"
>;

/** Shows the host's questions one after the other, wherever the user is: a job goes on when its panel is closed. */
export function answerQuestions(api: Api): void {
  const oneAtATime = createSerialQueue();

  function receive(request: ImageToUiConfirmationRequest): void {
    const latest = AbortSignal.timeout(HOST_WAITS_MS);
    void oneAtATime(async () => {
      if (latest.aborted) return;
      let confirmed = false;
      try {
        const { confirmInDialog } = await import("./confirmation.ts");
        const isUnasked = await whenDialogMayOpen();
        confirmed = await confirmInDialog(request, { signal: latest, isUnasked });
      } finally {
        api.resolveConfirmation({ requestId: request.requestId, confirmed });
      }
    });
  }

  api.onConfirmationRequest(receive);
  api.onRuntimeConfirmationRequest(receive);
}
