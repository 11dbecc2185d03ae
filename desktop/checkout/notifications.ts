import type { Page } from "playwright-core";
import { createSignal } from "../../shared/signal.ts";
import type { Notifications } from "../desktop-runtime.ts";

/** Notifications of the browser, which shows no action buttons for a page. */
export function createNotifications(currentPage: () => Page | undefined): Notifications {
  return {
    show({ title, body }) {
      const clicked = createSignal();
      const shown = currentPage()?.evaluateHandle(
        ([heading, text]) => new Notification(heading as string, { body: text }),
        [title, body],
      );
      shown
        ?.then((notification) =>
          notification.evaluate(
            (entry) => new Promise<void>((resolve) => entry.addEventListener("click", () => resolve())),
          ),
        )
        .then(clicked.emit)
        // The page that showed it has gone, and the notification with it.
        .catch(() => undefined);
      return {
        clicked,
        actionPressed: createSignal<number>(),
        close: () =>
          void shown?.then((notification) => notification.evaluate((entry) => entry.close())).catch(() => undefined),
      };
    },
  };
}
