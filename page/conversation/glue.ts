import { joinChrome } from "../shell/chrome/neighbours.ts";
import { el } from "../shell/elements.ts";
import { showToast } from "../shell/notices.ts";
import { joinRender } from "../shell/render.ts";
import { currentSessionRuntimeActive, viewedThreadArrival } from "../shell/selectors.ts";
import { state } from "../shell/state.ts";
import { defineTexts } from "../texts/texts.ts";
import { createArtifactInteractionsController } from "./artifacts/artifact-interactions.ts";
import { inViewedWorkspace } from "./artifacts/open-artifact.ts";
import { closeMoreActions } from "./chrome/message-action-bar.ts";
import { rememberDisclosure } from "./chrome/remembered-disclosure.ts";
import { startContextBudget } from "./context/glue.ts";
import { button, element, icon } from "./element.ts";
import { renderMessages } from "./frame/conversation-render.ts";
import { handleFeedInteraction } from "./frame/feed-clicks.ts";
import { createConversationScrollButton } from "./frame/scroll-button.ts";
import { conversationScrollFollower, scrollConversationToLatest } from "./frame/scrolling.ts";
import { drawEarlierTurnsNearTop } from "./frame/turn-window.ts";
import { imageLightboxCompletedItems, renderImageLightbox, updateImageLightboxZoom } from "./media/lightbox.ts";
import { refreshToolCallWindows } from "./tools/details-window.ts";

const t = defineTexts({ toLatest: { "zh-CN": "回到最新内容", "en-US": "Jump to latest" } });

/** Returns the function that takes the conversation out of the render pass again. */
export function startConversation(): () => void {
  const artifacts = createArtifactInteractionsController(el.messageStream, {
    getCapabilities: (path) => corvantaApi.getArtifactFileCapabilities(inViewedWorkspace(path)),
    performAction: (request) =>
      corvantaApi.performArtifactFileAction({ ...request, path: inViewedWorkspace(request.path) }),
    notify: (text) => showToast(text, "warning"),
  });
  const scrolling = startScrolling();
  listenInFeed(el.messageStream);
  joinChrome({ handleFeedInteraction, imageLightboxCompletedItems, updateImageLightboxZoom });
  const places = [
    joinRender("conversation", () => {
      // Until a thread's record is there, the one before stays in sight, and nothing in it can be used.
      el.messageStream.inert = viewedThreadArrival() !== undefined;
      if (el.messageStream.inert) return;
      artifacts.updateSession(state.session?.id ?? null);
      renderMessages();
      scrolling.update();
    }),
    startContextBudget(),
    joinRender("imageLightbox", renderImageLightbox),
  ];
  return () => {
    for (const leave of places) leave();
    artifacts.dispose();
    scrolling.dispose();
  };
}

function startScrolling(): { update(): void; dispose(): void } {
  const toLatest = button({ class: "icon-button scroll-to-latest" }, icon("ti ti-arrow-down"));
  el.conversationBody.after(element("div", "scroll-to-latest-place", toLatest));
  const { update } = createConversationScrollButton(
    toLatest,
    el.conversationBody,
    () => ({
      enabled: !el.messageStream.hidden,
      following: conversationScrollFollower.isFollowing(),
      running: currentSessionRuntimeActive(),
      label: t("toLatest"),
    }),
    () => conversationScrollFollower.follow(true),
  );
  // Text that is revealed, a picture that loads and a composer that grows all move the end without a render.
  const sizes = new ResizeObserver(() => {
    scrollConversationToLatest();
    update();
    // In the next frame: an observer may not resize what it observes.
    requestAnimationFrame(drawEarlierTurnsNearTop);
  });
  el.conversationBody.addEventListener("scroll", drawEarlierTurnsNearTop, { passive: true });
  sizes.observe(el.conversationBody);
  sizes.observe(el.messageStream);
  // For the width of the messages. A container's unit says the same, but costs each frame of a long thread two more ms.
  // In parts of a pixel, as a zoomed page has it.
  const widths = new ResizeObserver(([body]) => {
    const room = body!.borderBoxSize[0]!.inlineSize - body!.contentBoxSize[0]!.inlineSize;
    el.conversationBody.style.setProperty("--scrollbar-room", `${room}px`);
  });
  widths.observe(el.conversationBody);
  const dispose = () => {
    sizes.disconnect();
    widths.disconnect();
  };
  return { update, dispose };
}

function listenInFeed(feed: HTMLElement): void {
  const targetOf = ({ target }: Event) => target as Element;
  feed.addEventListener("toggle", rememberDisclosure, { capture: true });
  feed.addEventListener("click", (event) => targetOf(event).closest("summary") && conversationScrollFollower.hold());
  feed.addEventListener("scroll", (event) => refreshToolCallWindows(targetOf(event).parentElement!), {
    capture: true,
    passive: true,
  });
  feed.addEventListener("focusin", (event) => closeMoreActions(feed, targetOf(event)));
  feed.ownerDocument.addEventListener("pointerdown", (event) => closeMoreActions(feed, targetOf(event)));
  feed.addEventListener("keydown", (event) => {
    if (event.isComposing) return;
    if (event.key === "Escape") closeMoreActions(feed);
    if (event.key === "Enter" && targetOf(event).role === "link") handleFeedInteraction(targetOf(event));
  });
}
