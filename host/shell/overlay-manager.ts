import type { SpectacleStart } from "../../bridge/channels/artifacts.ts";
import type { MemberHandlers } from "../../bridge/members.ts";
import type { monsterOverlayMembers } from "../../bridge/overlay-bridge.ts";

export interface MonsterOverlayManager extends MemberHandlers<typeof monsterOverlayMembers> {
  launchSpectacle(): SpectacleStart;
}

/** The mascot's appearances over the desktop. This version has no page for them, so there is never a session. */
export function createMonsterOverlayManager(): MonsterOverlayManager {
  return {
    getSession: () => null,
    ready: () => false,
    trashTarget: () => ({ ok: false, reason: "not-authorized" }),
    close() {},
    // Not a failure: the folder was shown, and that is what the user asked for.
    launchSpectacle: () => ({ started: false, reason: "cancelled" }),
  };
}
