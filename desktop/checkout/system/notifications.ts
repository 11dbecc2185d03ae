import type { Page } from "playwright-core";
import { createSignal } from "../../../shared/signal.ts";
import type { NotificationOptions, Notifications, ShownNotification } from "../../../shared/system/notifications.ts";

/** Notifications of the browser, which shows neither action buttons nor a layout of our own for a page. */
export function createNotifications(currentPage: () => Page | undefined): Notifications {
  return {
    get supported() {
      return currentPage() !== undefined;
    },
    senderId: "checkout",
    show(options) {
      const page = currentPage();
      if (!page) throw new Error("There is no page to show a notification.");
      return showFrom(page, options);
    },
  };
}

function showFrom(page: Page, options: NotificationOptions): ShownNotification {
  const signals = {
    shown: createSignal(),
    failed: createSignal<string>(),
    clicked: createSignal(),
    closed: createSignal(),
  };
  const handle = page.evaluateHandle(openNotification, options);

  async function follow(): Promise<void> {
    const opened = await handle;
    for (;;) {
      const { value: type } = await opened.evaluate(({ events }) => events.read());
      if (type === "show") signals.shown.emit();
      if (type === "click") signals.clicked.emit();
      if (type === "error") signals.failed.emit("The browser did not show it.");
      if (type === "error" || type === "close") return opened.dispose();
    }
  }

  // Both reject when the page that showed it has gone, and the notification with it.
  follow().then(signals.closed.emit, () => signals.closed.emit());
  const close = () =>
    void handle.then((opened) => opened.evaluate(({ notification }) => notification.close())).catch(() => {});
  return { ...signals, actionPressed: createSignal<number>(), close };
}

/** Runs in the page. */
function openNotification({ title, body, staysUntilDismissed }: NotificationOptions) {
  const notification = new Notification(title, { body, requireInteraction: staysUntilDismissed });
  const events = new ReadableStream<string>({
    start(stream) {
      for (const type of ["show", "click", "error", "close"])
        notification.addEventListener(type, () => stream.enqueue(type));
    },
  });
  // The browser would leave it on screen.
  notification.addEventListener("click", () => notification.close());
  return { notification, events: events.getReader() };
}
