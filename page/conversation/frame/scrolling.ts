// The page's one scroll follower, and when the conversation may use it.
import { el } from "../../shell/elements.ts";
import { state } from "../../shell/state.ts";
import { currentInlineApprovalIsBeingReviewed } from "../tools/approval-in-view.ts";
import { createConversationScrollFollower, distanceToEnd, type ScrollFollower } from "./scroll-follower.ts";

const NEAR_LATEST_PX = 120;

const followers = new WeakMap<Element, ScrollFollower>();

function follower(): ScrollFollower {
  const body = el.conversationBody;
  const known = followers.get(body) ?? createConversationScrollFollower(body, () => state.session?.id);
  followers.set(body, known);
  return known;
}

export const conversationScrollFollower: ScrollFollower = {
  follow: (force) => follower().follow(force),
  jump: () => follower().jump(),
  hold: () => follower().hold(),
  isFollowing: () => follower().isFollowing(),
};

/** The follower's own pause holds even with `force`. */
export function scrollConversationToLatest(force = false): void {
  if (currentInlineApprovalIsBeingReviewed()) return;
  if (shouldFollowConversationScroll(el.conversationBody, force)) conversationScrollFollower.follow();
}

export const conversationIsNearLatest = (): boolean => distanceToEnd(el.conversationBody) <= NEAR_LATEST_PX;

/** Generous, since a table or a picture adds its height at once; whoever scrolls up pauses the follower itself. */
function shouldFollowConversationScroll(body: Element, explicit: boolean): boolean {
  return explicit || distanceToEnd(body) <= 3 * body.clientHeight;
}
