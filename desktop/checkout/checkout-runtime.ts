import { mkdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BrowserContext, Frame, Page } from "playwright-core";
import { createSignal } from "../../shared/signal.ts";
import type {
  Application,
  Bounds,
  DesktopRuntime,
  DesktopWindow,
  Menu,
  ScreenSource,
  SystemPrograms,
  WindowOptions,
} from "../desktop-runtime.ts";
import { type BrowserOptions, startAddress, startBrowser } from "./browser.ts";
import { BrowserWindow } from "./browser-window.ts";
import { createDialogs } from "./dialogs/dialogs.ts";
import { isServedAddress, ownAddress, schemeOrigin } from "./pages/addresses.ts";
import { keepDownload } from "./pages/downloads.ts";
import { createLargeAnswers, type KeptAnswer } from "./pages/large-answers.ts";
import { type PageMessage, pageScript } from "./pages/page-script.ts";
import { pack } from "./pages/parcel.ts";
import { type Answer, createRequestChannels } from "./pages/request-channels.ts";
import { answerWith, type Respond, rewriteCookies, serve } from "./pages/served-responses.ts";
import { guardNavigations } from "./pages/stay-in-place.ts";
import { createClipboard } from "./system/clipboard.ts";
import { createNotifications } from "./system/notifications.ts";
import { watchPower } from "./system/power.ts";
import { createSecureStorage } from "./system/secure-storage.ts";
import { claimSingleInstance, type SingleInstance } from "./system/single-instance.ts";
import { createSystemPrograms } from "./system/system-programs.ts";
import { readWindowLook, rememberWindowLook } from "./window-look.ts";

export interface CheckoutOptions {
  /** Holds the browser's profile, the key of the secure storage, the lock, and the documents and downloads folders. */
  profile: string;
  applicationFolder: string;
  version: string;
  /** The scheme of the application's own pages, which alone get the bridge. */
  applicationScheme: string;
  /** Runs without a visible window, as on a machine without a display. */
  hidden: boolean;
  devtoolsPort?: number;
  fakeMicrophone?: BrowserOptions["fakeMicrophone"];
  /** The picture that stands for the window until its page is there, as a data address. */
  icon?: string;
  /** Stands in for the user's browser and file manager. */
  system?: SystemPrograms;
}

/** The desktop runtime of a checkout: the host runs in Node and shows its windows in the installed Chromium. */
export function createCheckoutRuntime(options: CheckoutOptions): DesktopRuntime {
  const requests = createRequestChannels();
  const largeAnswers = createLargeAnswers();
  const schemes = new Map<string, Respond>();
  const origins = new Map<string, Respond>();
  const windows = new Map<Page, { window: BrowserWindow; options: WindowOptions }>();
  const shortcuts = new Map<string, () => void>();
  const darkChanged = createSignal<boolean>();
  const mainPage = () => windows.keys().next().value;
  const { dialogs, respond } = createDialogs(mainPage);
  schemes.set("dialogs", respond);

  const lookFile = join(options.profile, "window-look.json");
  /** Every user's machine has these folders, and dialogs begin in them. */
  function userFolder(name: string): string {
    const folder = join(options.profile, name);
    mkdirSync(folder, { recursive: true });
    return folder;
  }
  let dark = true;
  let browser: Promise<BrowserContext> | undefined;
  /** The empty window of the browser's start, until the application opens its first one in it. */
  let startPage: Page | undefined;
  let browserVersion = "unknown";
  let instance: SingleInstance | undefined;
  let quitting = false;
  let mayQuit: (() => Promise<boolean>) | null = null;
  let isAsking = false;

  let workAreas: readonly Bounds[] = [];
  let chooseScreen: () => Promise<ScreenSource | undefined> = async () => undefined;
  const cookieRules: { pattern: string; rewrite(cookie: string): string }[] = [];

  const readyBrowser = () => {
    browser ??= prepareBrowser();
    return browser;
  };

  const secondStart = createSignal<readonly string[]>();
  const beforeQuit = createSignal();
  const allWindowsClosed = createSignal();

  const application: Application = {
    version: options.version,
    packaged: false,
    locale: process.env.LANG?.startsWith("en") ? "en-US" : "zh-CN",
    versions: {
      runtime: options.version,
      script: process.version,
      get browser() {
        return browserVersion;
      },
    },
    folders: {
      application: options.applicationFolder,
      resources: join(options.applicationFolder, "resources"),
      documents: userFolder("Documents"),
      downloads: userFolder("Downloads"),
      temporary: tmpdir(),
    },
    secondStart,
    activated: createSignal(),
    beforeQuit,
    allWindowsClosed,
    async claimSingleInstance() {
      instance ??= await claimSingleInstance(options.profile, process.argv.slice(2), secondStart.emit);
      return instance !== undefined;
    },
    whenReady: async () => void (await readyBrowser()),
    guardQuit(guard) {
      mayQuit = guard;
      for (const { window } of windows.values()) guardWindow(window);
    },
    quit() {
      if (quitting) return;
      quitting = true;
      beforeQuit.emit();
      void endProcess();
    },
  };

  function guardWindow(window: BrowserWindow): void {
    window.closeGuard.set(mayQuit && (() => void ifUserAgrees(() => window.close())));
  }

  async function ifUserAgrees(leave: () => void): Promise<void> {
    if (isAsking) return;
    isAsking = true;
    // A question that can't be shown must not keep the application from ending.
    const agrees = !mayQuit || (await mayQuit().catch(() => true));
    isAsking = false;
    if (agrees) leave();
  }

  async function endProcess(): Promise<void> {
    const context = await browser?.catch(() => undefined);
    await context?.close().catch(({ message }: Error) => {
      // After its last window the browser ends by itself, and may be the quicker one.
      if (!message.includes("has been closed")) console.error("The browser did not close:", message);
    });
    instance?.release();
    process.exit();
  }

  async function prepareBrowser(): Promise<BrowserContext> {
    const look = readWindowLook(lookFile);
    const context = await startBrowser({
      ...options,
      profile: join(options.profile, "browser"),
      applicationOrigin: schemeOrigin(options.applicationScheme),
      look,
    });
    const address = startAddress({ ...options, look });
    const pages = context.pages();
    startPage = pages.find((page) => page.url() === address) ?? pages[0] ?? (await context.newPage());
    browserVersion = context.browser()?.version() ?? browserVersion;
    await Promise.all([
      context.exposeBinding("corvantaDesktop", ({ page, frame }, message: PageMessage) =>
        receive(page, frame, message),
      ),
      context.route(isServedAddress, (route) => largeAnswers.serve(route) ?? serve(route, schemes)),
      context.route(
        ({ origin }) => origins.has(origin),
        (route, request) => answerWith(route, request.url(), origins.get(new URL(request.url()).origin)!, schemes),
      ),
      readScreens(context, startPage),
    ]);
    await guardNavigations(context, (page = mainPage()) => page && windows.get(page)?.options);
    // Not before: what is set for all pages fails when one of them closes meanwhile.
    context.on("page", closeUnasked);
    const unasked = context.pages().filter((page) => page !== startPage);
    await Promise.all(unasked.map(closeUnasked));
    return context;
  }

  async function readScreens(context: BrowserContext, page: Page): Promise<void> {
    const devtools = await context.newCDPSession(page);
    const { screenInfos } = await devtools.send("Emulation.getScreenInfos");
    await devtools.detach();
    workAreas = screenInfos.map((screen) => ({
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    }));
    dark = await page.evaluate(() => matchMedia("(prefers-color-scheme: dark)").matches);
  }

  async function receive(page: Page, frame: Frame, message: PageMessage): Promise<Answer | KeptAnswer> {
    const opened = windows.get(page);
    if (!opened) return { failure: "Error: Unknown window" };
    const isTopFrame = frame === page.mainFrame();
    const sender = { windowId: opened.window.id, isTopFrame, address: ownAddress(frame.url()) };
    if (message.kind === "request") {
      const args = isTopFrame && message.hasBlobs ? await opened.window.completeArguments(message.args) : message.args;
      return largeAnswers.pack(await requests.answer(sender, message.channel, args));
    }
    if (message.kind === "message") requests.deliver(sender, message.channel, message.args);
    if (!isTopFrame || !opened.options.mayNavigate(sender.address)) return {};
    if (message.kind === "path") return { value: pack(await opened.window.pathOfFile(message.blob)) };
    if (message.kind === "capture") return (await chooseScreen()) ? {} : { failure: "Error: No screen was chosen" };
    if (message.kind === "outside") opened.options.onOutsideAddress(message.address);
    if (message.kind === "shortcut") shortcuts.get(message.keys)?.();
    if (message.kind === "placement") {
      if (message.dark !== dark) {
        dark = message.dark;
        darkChanged.emit(dark);
      }
      // A hidden window stands nowhere that the user would want it back.
      if (options.hidden) {
        opened.window.takeFocus(message.focused);
        return {};
      }
      await opened.window.readPlacement(message.focused);
      const look = { background: message.background, isDarkerThanDesktop: message.isPageDark && !message.dark };
      if (page === mainPage()) rememberWindowLook(lookFile, { ...opened.window.normalBounds, ...look });
    }
    return {};
  }

  let openingWindows = 0;
  /** A popup, or a window that the browser opens for a key of its own. */
  async function closeUnasked(page: Page): Promise<void> {
    // It has closed by itself when this fails.
    if (openingWindows === 0) await page.close().catch(() => {});
  }

  async function openPage(context: BrowserContext): Promise<Page> {
    openingWindows += 1;
    try {
      return await context.newPage();
    } finally {
      openingWindows -= 1;
    }
  }

  async function openWindow(windowOptions: WindowOptions): Promise<DesktopWindow> {
    const context = await readyBrowser();
    for (const { pattern, rewrite } of cookieRules.splice(0)) {
      await context.route(pattern, (route) => rewriteCookies(route, rewrite));
    }
    const unused = startPage;
    startPage = undefined;
    const page = unused && !unused.isClosed() ? unused : await openPage(context);
    const window = await BrowserWindow.open(page, windowOptions, largeAnswers.pack);
    if (!options.hidden) window.followRealFocus();
    windows.set(page, { window, options: windowOptions });
    if (mayQuit) guardWindow(window);
    await page.addInitScript(pageScript, {
      applicationOrigin: schemeOrigin(options.applicationScheme),
      schemeOrigins: Object.fromEntries([...schemes.keys()].map((scheme) => [scheme, schemeOrigin(scheme)])),
      shortcuts: [...shortcuts.keys()],
    });
    await page.addInitScript({ content: windowOptions.bridgeScript });
    page.on("download", (download) => void keepDownload(download, application.folders.downloads));
    // An address that needs no request, such as about:blank, gets past the guard.
    page.on("framenavigated", (frame) => {
      if (frame === page.mainFrame() && !windowOptions.mayNavigate(ownAddress(frame.url()))) window.loadAgain();
    });
    window.closed.on(() => {
      windows.delete(page);
      if (windows.size === 0) allWindowsClosed.emit();
    });
    return window;
  }

  // Most of what the main process is told to end with; a killed one leaves its state on disk all the same.
  for (const signal of ["SIGTERM", "SIGHUP"] as const) process.on(signal, () => application.quit());
  process.on("SIGINT", () => {
    if (options.hidden) return application.quit();
    if (mayQuit && !isAsking) console.log("Work is still running: answer the question in the window.");
    void ifUserAgrees(application.quit);
  });

  return {
    application,
    windows: {
      // A hidden window stands on none, so nobody remembers its place.
      workAreas: () => (options.hidden ? [] : workAreas),
      controlsOverPage: false,
      // While the application ends, the browser goes away under a window that is just opening.
      open: (windowOptions) =>
        openWindow(windowOptions).catch((error) => (quitting ? new Promise(() => {}) : Promise.reject(error))),
    },
    hiddenPages: {
      async open(pageOptions) {
        const { openHiddenPage } = await import("./hidden-pages/hidden-page.ts");
        return openHiddenPage(pageOptions, { hasDisplay: !options.hidden });
      },
    },
    requests: requests.channels,
    schemes: {
      register: (scheme, answer) => void schemes.set(scheme, answer),
      serveOrigin: (origin, answer) => void origins.set(origin, answer),
    },
    dialogs,
    clipboard: createClipboard(mainPage),
    secureStorage: createSecureStorage(join(options.profile, "secure-storage.key")),
    notifications: createNotifications(mainPage),
    system: options.system ?? createSystemPrograms(),
    appearance: {
      get dark() {
        return dark;
      },
      // Only the taskbar badge asks, which a checkout doesn't have.
      highContrast: false,
      changed: darkChanged,
    },
    power: watchPower(),
    menus: { setApplicationMenu: (menus) => takeShortcuts(menus, shortcuts) },
    screenCapture: {
      // The browser takes the first screen by itself, see the arguments of its start.
      listScreens: async () => workAreas.slice(0, 1).map(() => ({ id: "screen:0", name: "Entire screen" })),
      answerRequests(choose) {
        chooseScreen = choose;
      },
    },
    // Linux asks nobody. Elsewhere the permission is the browser's, and Node can't read it.
    mediaAccess: () => (process.platform === "linux" ? "granted" : "unknown"),
    responseHeaders: {
      rewriteCookies: (patterns, rewrite) =>
        void cookieRules.push(...patterns.map((pattern) => ({ pattern, rewrite }))),
    },
  };
}

function takeShortcuts(menus: readonly Menu[], shortcuts: Map<string, () => void>): void {
  shortcuts.clear();
  for (const item of menus.flatMap((menu) => menu.items)) {
    if (item.kind === "action" && item.shortcut && !item.disabled) shortcuts.set(item.shortcut, item.run);
  }
}
