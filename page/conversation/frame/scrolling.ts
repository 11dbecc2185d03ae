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

export function scrollConversationToLatest(): void {
  if (shouldFollowConversationScroll()) conversationScrollFollower.follow();
}

/** However much arrives at once, the view goes along: whoever scrolls up pauses the follower itself. */
const shouldFollowConversationScroll = () => !currentInlineApprovalIsBeingReviewed();

export const conversationIsNearLatest = (): boolean => distanceToEnd(el.conversationBody) <= NEAR_LATEST_PX;
