// A window has no address bar, so nothing but the application's own page may ever fill it, and the browser opens no
// window of its own.
import type { BrowserContext, Page, Request } from "playwright-core";
import type { WindowOptions } from "../../desktop-runtime.ts";
import { ownAddress } from "./addresses.ts";

type Rules = Pick<WindowOptions, "mayNavigate" | "onOutsideAddress">;

/** Stops every top-level request that leads elsewhere before it is sent. A popup's address goes to the host instead. */
export async function guardNavigations(context: BrowserContext, rulesOf: (page?: Page) => Rules | undefined) {
  await context.route("**", (route, request) => {
    if (!request.isNavigationRequest()) return route.fallback();
    const frame = frameOf(request);
    if (frame?.parentFrame()) return route.fallback();
    const rules = frame && rulesOf(frame.page());
    if (rules?.mayNavigate(ownAddress(request.url()))) return route.fallback();
    if (!rules) {
      rulesOf()?.onOutsideAddress(request.url());
      // A popup can be closed only once it shows something. Without the policy it would ask the site for its icon.
      const headers = { "content-security-policy": "default-src 'none'" };
      return route.fulfill({ contentType: "text/html", headers, body: "" });
    }
    // With this reason the browser leaves the page as it is, instead of showing an error page.
    return route.abort("aborted");
  });
}

/** The first request of a popup comes before its frame exists. */
function frameOf(request: Request) {
  try {
    return request.frame();
  } catch {
    return undefined;
  }
}
