// The bridge of the desktop overlay's window. The host knows the overlay by its page, so no member needs an argument.
import { request } from "./members.ts";

type TrashTargetAnswer =
  | { ok: true; target: unknown }
  | { ok: false; reason: "already-used" | "wrong-sender" | "not-authorized" | "trash-failed" };

export const monsterOverlayMembers = {
  getSession: request<[], unknown>("monster-overlay:get-session"),
  ready: request<[], boolean>("monster-overlay:ready"),
  trashTarget: request<[], TrashTargetAnswer>("monster-overlay:trash-target"),
  close: request<[], void>("monster-overlay:close"),
};

type Invoke = (channel: string) => Promise<unknown>;

export function createMonsterOverlayPreloadApi(invoke: Invoke) {
  return Object.freeze({
    getSession: () => invoke(monsterOverlayMembers.getSession.channel),
    ready: () => invoke(monsterOverlayMembers.ready.channel),
    trashTarget: () => invoke(monsterOverlayMembers.trashTarget.channel),
    closeOverlay: () => invoke(monsterOverlayMembers.close.channel),
  });
}
