// What a hidden page is refused.
import type { HiddenPageOptions, PageRequest } from "../../../shared/system/hidden-pages.ts";
import type { ConnectionGate } from "./connection-gate.ts";
import type { Devtools } from "./devtools-pipe.ts";

export interface GuardedPage {
  browser: Devtools;
  page: Devtools;
  /** Also the id of its top frame. */
  targetId: string;
  browserContextId?: string;
  gate: ConnectionGate;
  allowsRequest: HiddenPageOptions["allowsRequest"];
  /** Hands out the document that the host has given for an address, once. */
  takeDocument(address: string): string | undefined;
}

const kinds: Record<string, PageRequest["kind"]> = {
  Document: "frame",
  Script: "script",
  Stylesheet: "style",
  Image: "image",
  Font: "font",
  Media: "media",
  XHR: "data",
  Fetch: "data",
  EventSource: "data",
};

/** What a guard answers may have gone meanwhile, with its frame or its page. */
const unlessGone = (answer: Promise<unknown>) => void answer.catch(() => {});

export async function guardPage(guarded: GuardedPage): Promise<void> {
  const { browser, page, targetId, browserContextId, gate } = guarded;
  const otherWindows = new Set<string>();
  browser.on("Target.targetCreated", ({ targetInfo: other }) => {
    if (other.type !== "page" || other.targetId === targetId) return;
    otherWindows.add(other.targetId);
    unlessGone(browser.send("Target.closeTarget", { targetId: other.targetId }));
  });

  async function answer(requestId: string, request: PageRequest, frameId: string): Promise<unknown> {
    const html = request.kind === "document" ? guarded.takeDocument(request.address) : undefined;
    if (html !== undefined) {
      const responseHeaders = [{ name: "content-type", value: "text/html; charset=utf-8" }];
      const body = Buffer.from(html).toString("base64");
      return browser.send("Fetch.fulfillRequest", { requestId, responseCode: 200, responseHeaders, body });
    }
    if (otherWindows.has(frameId) || !(await isAllowed(guarded, request))) {
      // With this reason a frame stays as it is, instead of showing an error page.
      return browser.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    }
    gate.admit(request.address);
    return browser.send("Fetch.continueRequest", { requestId });
  }
  // The browser's session sees the requests of all frames and workers, and every redirect.
  browser.on("Fetch.requestPaused", ({ requestId, request: { url, method }, resourceType, frameId }) => {
    const kind = resourceType === "Document" && frameId === targetId ? "document" : (kinds[resourceType] ?? "other");
    unlessGone(answer(requestId, { address: url, method, kind }, frameId));
  });
  browser.on("Fetch.authRequired", ({ requestId }) =>
    unlessGone(
      browser.send("Fetch.continueWithAuth", { requestId, authChallengeResponse: { response: "CancelAuth" } }),
    ),
  );
  page.on("Page.javascriptDialogOpening", ({ type }) =>
    unlessGone(page.send("Page.handleJavaScriptDialog", { accept: type === "beforeunload" })),
  );

  await Promise.all([
    browser.send("Target.setDiscoverTargets", { discover: true }),
    browser.send("Fetch.enable", { handleAuthRequests: true }),
    browser.send("Browser.setDownloadBehavior", { behavior: "deny", browserContextId }),
    browser.send("Browser.grantPermissions", { permissions: [], browserContextId }),
    page.send("Page.enable"),
    page.send("Page.setInterceptFileChooserDialog", { enabled: true, cancel: true }),
    page.send("Page.addScriptToEvaluateOnNewDocument", { source: `(${keepToItself})()` }),
  ]);
}

async function isAllowed({ allowsRequest }: GuardedPage, request: PageRequest): Promise<boolean> {
  try {
    return /^https?:/.test(request.address) && (await allowsRequest(request));
  } catch {
    // A filter that fails has not allowed anything.
    return false;
  }
}

/** Runs in the page, as text. The browser would open a window, or the user's mail program, without a request. */
function keepToItself(): void {
  window.open = () => null;
  window.print = () => {};
  (window as unknown as { navigation?: EventTarget }).navigation?.addEventListener("navigate", (event) => {
    const { destination } = event as Event & { destination: { url: string } };
    if (!/^https?:/.test(destination.url)) event.preventDefault();
  });
}
