// A render builds the conversation as a detached frame and commits it. Selection, focus, open disclosures and running
// animations live on the elements on screen, so the commit keeps every one that it can.
import { findByAttribute } from "../element.ts";
import { reconcileContent } from "../text/streaming/reconcile-content.ts";
import { reconcileKeyed } from "./keyed-reconcile.ts";

export interface MessageFrame {
  /** The detached container in which the frame is built. */
  target: HTMLElement;
  /** Returns a placeholder for a message's article; `create` runs only when the signature is new. */
  message(id: string, signature: string, create: () => HTMLElement): HTMLElement;
  /** Returns a turn's container; while `unchanged`, a placeholder for the one on screen, and `build` doesn't run. */
  turn(id: string, unchanged: boolean, build: () => HTMLElement): HTMLElement;
  commit(): void;
}

export interface StableMessageStream {
  begin(sessionId: string): MessageFrame;
  /** Keeps the elements of a turn that gets its real id, and perhaps its real thread. */
  migrate(previousSessionId: string, nextSessionId: string, previousTurnId: string, nextTurnId: string): void;
}

interface CachedArticle {
  signature: string;
  node: HTMLElement;
  migrated?: true;
}

const turnAttributes = [
  "data-conversation-turn",
  "data-turn-feed",
  "data-turn-result",
  "data-turn-actions",
  "data-turn-work-status",
];

export function createStableMessageStream(root: Element): StableMessageStream {
  let currentSessionId: string | undefined;
  let articles = new Map<string, CachedArticle>();
  /** The messages of each turn on screen. */
  let messageIdsByTurn = new Map<string, string[]>();

  function begin(sessionId: string): MessageFrame {
    const isOtherSession = sessionId !== currentSessionId;
    currentSessionId = sessionId;
    if (isOtherSession) {
      articles.clear();
      messageIdsByTurn.clear();
    }
    const shownTurns = new Map(
      [...root.children].map((child) => [child.getAttribute("data-conversation-turn"), child]),
    );
    const target = document.createElement("div");
    const requested = new Map<string, CachedArticle>();
    const requestedByTurn = new Map<string, string[]>();
    const retained = new Map<Node, Element>();
    let turnMessageIds: string[] = [];

    function placeholderOf(kept: Element): HTMLElement {
      const placeholder = kept.cloneNode(false) as HTMLElement;
      retained.set(placeholder, kept);
      return placeholder;
    }

    return {
      target,
      message(id, signature, create) {
        const article = updatedArticle(articles.get(id), signature, create);
        requested.set(id, article);
        turnMessageIds.push(id);
        const placeholder = placeholderOf(article.node);
        placeholder.dataset.messageId = id;
        return placeholder;
      },
      turn(id, unchanged, build) {
        const shown = shownTurns.get(id);
        const known = messageIdsByTurn.get(id);
        if (unchanged && shown && known) {
          for (const messageId of known) requested.set(messageId, articles.get(messageId)!);
          requestedByTurn.set(id, known);
          return placeholderOf(shown);
        }
        turnMessageIds = [];
        requestedByTurn.set(id, turnMessageIds);
        return build();
      },
      commit() {
        if (isOtherSession) root.replaceChildren();
        reconcileKeyed(root, target, retained);
        articles = requested;
        messageIdsByTurn = requestedByTurn;
      },
    };
  }

  return {
    begin,
    migrate(previousSessionId, nextSessionId, previousTurnId, nextTurnId) {
      if (currentSessionId !== previousSessionId) return;
      currentSessionId = nextSessionId;
      for (const name of turnAttributes) findByAttribute(root, name, previousTurnId)?.setAttribute(name, nextTurnId);
      messageIdsByTurn.delete(previousTurnId);
      const prompt = articles.get(previousTurnId);
      if (!prompt) return;
      articles.delete(previousTurnId);
      prompt.node.dataset.messageId = nextTurnId;
      articles.set(nextTurnId, { ...prompt, migrated: true });
    },
  };
}

function updatedArticle(
  cached: CachedArticle | undefined,
  signature: string,
  create: () => HTMLElement,
): CachedArticle {
  if (cached?.signature === signature) return { signature, node: cached.node };
  const fresh = create();
  if (cached?.migrated) reconcileContent(cached.node, fresh);
  return { signature, node: cached && (cached.migrated || cached.node.isEqualNode(fresh)) ? cached.node : fresh };
}
