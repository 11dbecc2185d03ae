// The WeCom connection as a view follows it. Reads, pushes and the user's actions arrive in any order, so each kind has
// a guard of its own.

import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { type WecomConnectionSnapshot, wecomSnapshot } from "../../../../shared/wecom/connection.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";

export type WecomApi = Pick<
  CorvantaApi,
  "getWecomConnection" | "connectWecom" | "disconnectWecom" | "openWecomAuthorization" | "onWecomConnectionSnapshot"
>;

export interface WecomConnection {
  snapshot: WecomConnectionSnapshot;
  /** False until the host has told a state. */
  isKnown: boolean;
  isDisconnecting: boolean;
  isOpening: boolean;
  /** The action that failed last, while the connection stayed as it was. */
  notice: "notDisconnected" | "notOpened" | null;
  /** Starts to follow the host, or stops and drops every result that is still under way. */
  setActive(active: boolean): void;
  refresh(): Promise<void>;
  dropRead(): void;
  clearNotice(): void;
  connect(): Promise<void>;
  /** Also cancels a pending connection. Returns true if it succeeded and still counts. */
  disconnect(): Promise<boolean>;
  openAuthorization(): Promise<void>;
}

export const isWecomPending = ({ state }: WecomConnectionSnapshot): boolean =>
  state === "connecting" || state === "waiting";

export function createWecomConnection(api: Partial<WecomApi>, changed: () => void): WecomConnection {
  const reads = createLatestOnlyGuard();
  const actions = createLatestOnlyGuard();
  const subscriptions = createLatestOnlyGuard();
  let isLatestAction = actions.begin();
  let unsubscribe: (() => void) | undefined;

  function change(changes: Partial<WecomConnection>): void {
    Object.assign(connection, changes);
    changed();
  }

  function listen(): void {
    const isCurrent = subscriptions.begin();
    unsubscribe = api.onWecomConnectionSnapshot?.((snapshot) => {
      if (!isCurrent()) return;
      reads.invalidate();
      change({ snapshot, isKnown: true, notice: null });
    });
  }

  function stopListening(): void {
    subscriptions.invalidate();
    unsubscribe?.();
    unsubscribe = undefined;
  }

  function beginAction(): () => boolean {
    reads.invalidate();
    isLatestAction = actions.begin();
    Object.assign(connection, { notice: null, isOpening: false });
    return isLatestAction;
  }

  const connection: WecomConnection = {
    snapshot: wecomSnapshot("disconnected"),
    isKnown: false,
    isDisconnecting: false,
    isOpening: false,
    notice: null,
    dropRead: reads.invalidate,
    clearNotice() {
      connection.notice = null;
    },

    setActive(active) {
      beginAction();
      stopListening();
      connection.isDisconnecting = false;
      if (!active) return;
      listen();
      void connection.refresh();
    },

    async refresh() {
      if (!api.getWecomConnection || connection.isDisconnecting) return;
      const isCurrent = reads.begin();
      const read = await api.getWecomConnection().then(
        (snapshot) => ({ snapshot }),
        () => ({ snapshot: wecomSnapshot("failed") }),
      );
      if (isCurrent()) change({ ...read, isKnown: true });
    },

    async connect() {
      const { snapshot, isDisconnecting } = connection;
      if (!api.connectWecom || isDisconnecting || isWecomPending(snapshot) || snapshot.state === "connected") return;
      const isCurrent = beginAction();
      change({ snapshot: wecomSnapshot("connecting") });
      // The host pushes a failure with its code before it rejects, and the code tells the user more.
      const failure = () => (connection.snapshot.errorCode ? connection.snapshot : wecomSnapshot("failed"));
      const result = await api.connectWecom().catch(failure);
      if (isCurrent()) change({ snapshot: result });
    },

    async disconnect() {
      if (!api.disconnectWecom || connection.isDisconnecting) return false;
      const isCurrent = beginAction();
      stopListening();
      change({ isDisconnecting: true });
      const snapshot = await api.disconnectWecom().catch(() => null);
      if (!isCurrent()) return false;
      listen();
      change({ isDisconnecting: false, ...(snapshot ? { snapshot } : { notice: "notDisconnected" }) });
      return snapshot !== null;
    },

    async openAuthorization() {
      if (!api.openWecomAuthorization || connection.isOpening || connection.isDisconnecting) return;
      // It belongs to the running attempt, whose result must still count.
      const isCurrent = isLatestAction;
      change({ isOpening: true });
      const isOpened = await api.openWecomAuthorization().catch(() => false);
      if (isCurrent()) change({ isOpening: false, notice: isOpened ? null : "notOpened" });
    },
  };
  return connection;
}
