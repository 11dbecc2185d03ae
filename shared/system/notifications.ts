import type { Signal } from "../signal.ts";

export interface Notifications {
  readonly supported: boolean;
  /** The id under which the system knows the application as a sender. */
  readonly senderId: string;
  show(notification: NotificationOptions): ShownNotification;
}

export interface NotificationOptions {
  title: string;
  body: string;
  actions?: readonly string[];
  staysUntilDismissed?: boolean;
  /** On Windows, takes the place of the default layout. */
  toastXml?: string;
}

export interface ShownNotification {
  readonly shown: Signal;
  readonly failed: Signal<string>;
  readonly closed: Signal;
  readonly clicked: Signal;
  readonly actionPressed: Signal<number>;
  close(): void;
}
