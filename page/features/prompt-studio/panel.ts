/*
 * Builds the studio's panel: a frame with four tabs whose code is loaded on demand, and a bell and
 * an account history in its head. The studios reach each other through shared services made before
 * the frame, whose functions use the frame only when called. Each tab's controller is noted once
 * it is mounted, so that account changes and questions about the visible result can be answered at
 * once. The finished panel is also put on `studioWindow` for other code.
 */
import type { MediaTarget } from "../../../shared/attention/records.ts";
import { isConfigured, originOf } from "../../../shared/media/origins.ts";
import { mountTabFrame } from "../frame/tab-frame.ts";
import type { Panel, PanelServices } from "../panel.ts";
import { mountPromptCorvantaAccountHistory } from "./account/account-history.ts";
import { studioWindow } from "./glue.ts";
import { unreadDot } from "./look/unread-dot.ts";
import { mountPromptCorvantaMediaTaskBell, nameMediaTaskBell } from "./media-tasks/task-bell.ts";
import { closeMediaTaskCenters } from "./media-tasks/task-centre.ts";
import type { StudioPage, StudioServices, StudioTabs } from "./studio-page.ts";
import { createStudioServices } from "./studio-services.ts";
import { taskCentrePort } from "./task-centre-port.ts";
import { t } from "./texts.ts";
import "./panel.css";

/**
 * The panel as the rest of the window sees it, with the studios' own `open` and `load` added.
 */
export interface StudioPanel extends Panel, Pick<StudioServices, "open" | "load"> {
  /** Empties all tabs for another account. The returned function puts their work back. */
  resetAccount(): () => void;
  /** Whether exactly this result is on screen. */
  showsResult(target: MediaTarget): boolean;
}

/** Beside the studios that charge, the question mark leads to the prices. */
const helpPages = { library: "studios", image: "vidora", video: "vidora", drama: "drama" } as const;

/**
 * What a tab's module must offer: a `mount` that returns the controller by which others reach the
 * tab.
 */
interface StudioTabModule<Tab> {
  mount(root: HTMLElement, page: StudioPage, tools: HTMLElement): Tab;
}

export function mount(root: HTMLElement, page: PanelServices): StudioPanel {
  /** The controllers of the tabs that have loaded, for questions that can't wait. */
  const mounted: Partial<StudioTabs> = {};
  // Counts how often the panel was shown. The services get a function and not the number, so they
  // read the present count.
  let visits = 0;
  // A tab that is already in front is only loaded, not opened again. `frame` is declared further
  // down, so this must not be called before the frame is mounted.
  const open = ((tab) => (frame.current() === tab ? frame.load(tab) : frame.open(tab))) as StudioServices["open"];
  const load = ((tab) => frame.load(tab)) as StudioServices["load"];
  const studios = createStudioServices(page, { open, load, shownTab: () => frame.current(), visits: () => visits });

  // One element for all tabs. It is also the host under which the open task lists are kept, so
  // closing them needs this same element.
  const accountActions = Object.assign(document.createElement("div"), { className: "tab-frame-tools" });
  const bell = mountPromptCorvantaMediaTaskBell(accountActions, taskCentrePort(page, studios));
  const accountHistory = mountPromptCorvantaAccountHistory(
    accountActions,
    studios.accountSync,
    isConfigured("mediaSite") ? openMediaSite : undefined,
  );

  // Wraps a tab's module for the frame. The parameter `load` hides the outer one: in here it
  // imports the module and doesn't switch tabs.
  const tab = <Name extends keyof StudioTabs>(
    name: Name,
    load: () => Promise<StudioTabModule<StudioTabs[Name]>>,
    badge?: () => unknown,
  ) => ({
    // A function, so that the name is read again when the language changes.
    label: () => t(name),
    ...(badge && { badge }),
    async load() {
      const module = await load();
      return {
        mount(view: HTMLElement, own: PanelServices, tools: HTMLElement): StudioTabs[Name] {
          // The tab gets its own page services from the frame, with the shared studio services
          // added.
          const controller = module.mount(view, { ...own, studios }, tools);
          Object.assign(mounted, { [name]: controller });
          return controller;
        },
      };
    },
  });

  const frame = mountTabFrame(root, page, {
    name: "prompt-corvanta",
    tabs: {
      library: tab("library", async () => {
        // The library works on the image studio, so opening it loads that tab as well, and it
        // fails if either can't load.
        const [{ mountLibrary }, { studio }] = await Promise.all([import("./library/screen/tab.ts"), load("image")]);
        return { mount: (view) => mountLibrary(view, studio) };
      }),
      image: tab(
        "image",
        () => import("./studio/tab.ts"),
        () => unreadDot("image"),
      ),
      video: tab(
        "video",
        () => import("./video/tab.ts"),
        () => unreadDot("video"),
      ),
      drama: tab("drama", () => import("../drama/tab.ts")),
    },
    head: (tab) => ({
      title: t("title"),
      icon: "palette",
      tools: accountActions,
      helpPage: helpPages[tab],
      closeLabel: t("back"),
      close: page.back,
    }),
  });

  async function openMediaSite(): Promise<void> {
    // The call reports a refusal as a false value; it becomes an error here so that the caller
    // notices.
    if (!(await page.api.openExternalUrl(originOf("mediaSite")))) throw new Error("unavailable");
  }

  // Starts from the frame and replaces `show`, `render`, `open` and `load`, so these must come
  // after the spread.
  const panel: StudioPanel = {
    ...frame,
    show() {
      // Counted before the frame shows its tab, so that whatever runs then already sees the new
      // visit.
      visits++;
      frame.show?.();
    },
    render() {
      // The bell and the history lie outside the frame's own drawing and must be named anew
      // separately.
      nameMediaTaskBell(bell);
      accountHistory.translate();
      frame.render();
    },
    open,
    load,
    resetAccount() {
      // Open lists still show the old account's tasks, so they go first.
      closeMediaTaskCenters(accountActions);
      accountHistory.reset();
      studios.billing.reset();
      // A studio that was never loaded has nothing to reset. It leaves undefined in the list,
      // which the returned function skips.
      const restores = [mounted.image, mounted.video].map((studio) => studio?.resetAccount());
      return () => {
        for (const restore of restores) restore?.();
      };
    },
    showsResult(target) {
      // A result counts as shown only if its tab is in front; one left open in another tab
      // doesn't. A tab that hasn't loaded gives undefined, which `=== true` turns into false.
      const shown = frame.current();
      if (target.kind === "prompt-image-result")
        return shown === "image" && mounted.image?.isResultOpen(target) === true;
      if (target.kind === "prompt-video-result")
        return shown === "video" && mounted.video?.isResultOpen(target) === true;
      return target.kind === "prompt-drama-result" && shown === "drama" && mounted.drama?.isResultOpen(target) === true;
    },
  };
  studioWindow.panel = panel;
  return panel;
}
