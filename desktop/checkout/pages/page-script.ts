// The part of the runtime that lives in every frame. It runs first, as text, so it may use nothing outside itself.

import type { PageTransport } from "../../../shared/window/page-transport.ts";
import type { KeptAnswer } from "./large-answers.ts";
import type { BlobReference } from "./large-bytes.ts";
import type { Parcel } from "./parcel.ts";
import type { Answer } from "./request-channels.ts";

export interface PageScriptOptions {
  applicationOrigin: string;
  /** The https origin that stands in for each registered scheme. */
  schemeOrigins: Record<string, string>;
  /** The application menu's shortcuts beside Control or Command, such as "N" or "Shift+Z". */
  shortcuts: readonly string[];
}

type Binding = (message: PageMessage) => Promise<Answer & Partial<KeptAnswer>>;

export type PageMessage =
  | { kind: "request" | "message"; channel: string; args: unknown[]; hasBlobs?: boolean }
  | { kind: "outside"; address: string }
  | {
      kind: "placement";
      x: number;
      y: number;
      width: number;
      height: number;
      focused: boolean;
      dark: boolean;
      background: string;
      isPageDark: boolean;
    }
  | { kind: "shortcut"; keys: string }
  | { kind: "path"; blob: number }
  | { kind: "capture" };

export function pageScript(options: PageScriptOptions): void {
  const scope = globalThis as unknown as { corvantaDesktop: Binding; corvantaTransport?: PageTransport };
  const desktop = scope.corvantaDesktop;

  const isApplication = window === window.top && location.origin === options.applicationOrigin;

  aliasSchemes();
  takeShortcuts();
  if (!isApplication) {
    refusePeerConnections();
    return;
  }
  installTransport();
  keepInPlace();
  keepMenuToTextFields();
  reportPlacement();
  askBeforeCapture();

  /** They would reach any address, whatever the policy of a foreign page allows. */
  function refusePeerConnections(): void {
    for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection"]) Reflect.deleteProperty(window, name);
  }

  function installTransport(): void {
    const listeners = new Map<string, Set<(payload: unknown) => void>>();
    const deliver = (channel: string, { value }: Answer) => {
      const payload = value && unpack(value);
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload);
    };
    /** The last message that is still being fetched, which no later one may overtake. */
    let fetching: Promise<void> | undefined;
    Object.defineProperty(globalThis, "corvantaReceive", {
      value(channel: string, message: Answer & Partial<KeptAnswer>) {
        if (!fetching && !message.kept) return deliver(channel, message);
        const earlier = fetching;
        const answer = fetchKept(message);
        const delivered = (async () => {
          await earlier?.catch(() => {});
          deliver(channel, await answer);
        })().finally(() => {
          if (fetching === delivered) fetching = undefined;
        });
        fetching = delivered;
        return delivered;
      },
    });
    const { sendRequest, pathForFile } = createBlobSender();
    scope.corvantaTransport = {
      async request(channel, ...args) {
        const { value, failure } = await sendRequest(channel, args);
        if (failure !== undefined) throw new Error(`Error invoking remote method '${channel}': ${failure}`);
        return value && unpack(value);
      },
      send(channel, ...args) {
        void desktop({ kind: "message", channel, args });
      },
      listen(channel, listener) {
        const entry = (payload: unknown) => listener(payload);
        const known = listeners.get(channel) ?? new Set();
        listeners.set(channel, known.add(entry));
        return () => known.delete(entry);
      },
      pathForFile,
    };
  }

  /** Files, large byte arrays and long texts stay here as blobs, for the host to read, until their request is answered. */
  function createBlobSender() {
    const blobs = new Map<number, Blob>();
    let lastId = 0;
    Object.defineProperty(globalThis, "corvantaBlobs", { value: blobs });

    function keepLargeParts(value: unknown, kept: number[]): unknown {
      const isText = typeof value === "string";
      if ((isText || value instanceof Uint8Array) && value.length > 256 * 1024) {
        const blob = new Blob([value as string | Uint8Array<ArrayBuffer>]);
        blobs.set(++lastId, blob);
        kept.push(lastId);
        return { corvantaBlob: lastId, length: blob.size, isText } satisfies BlobReference;
      }
      if (Array.isArray(value)) return value.map((part) => keepLargeParts(part, kept));
      if (!value || Object.getPrototypeOf(value) !== Object.prototype) return value;
      return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, keepLargeParts(part, kept)]));
    }

    async function sendRequest(channel: string, given: unknown[]): Promise<Answer> {
      const kept: number[] = [];
      try {
        const args = given.map((value) => keepLargeParts(value, kept));
        const answer = await desktop({ kind: "request", channel, args, hasBlobs: kept.length > 0 });
        return await fetchKept(answer);
      } finally {
        for (const id of kept) blobs.delete(id);
      }
    }

    /** The browser tells the path of a picked or dropped file only to its debugger. */
    async function pathForFile(file: File): Promise<string> {
      const blob = ++lastId;
      blobs.set(blob, file);
      const { value } = await desktop({ kind: "path", blob }).finally(() => blobs.delete(blob));
      return value ? (unpack(value) as string) : "";
    }

    return { sendRequest, pathForFile };
  }

  async function fetchKept(answer: Answer & Partial<KeptAnswer>): Promise<Answer> {
    if (!answer.kept) return answer;
    const { address, parts, undefinedAt } = answer.kept;
    let json = "";
    for (let part = 0; part < parts; part++) json += await (await fetch(address + part)).text();
    return { value: { json, undefinedAt } };
  }

  function unpack(parcel: Parcel): unknown {
    if (!("json" in parcel)) return parcel.value;
    const value = JSON.parse(parcel.json);
    for (const path of parcel.undefinedAt) {
      const holder = path.slice(0, -1).reduce((part, key) => part[key], value);
      holder[path.at(-1)!] = undefined;
    }
    return value;
  }

  /** Lets pages use the registered schemes, which the browser can neither fetch nor seek in. */
  function aliasSchemes(): void {
    const alias = (address: string): string => {
      const scheme = /^([a-z][a-z0-9+.-]*):\/\//i.exec(address)?.[1]?.toLowerCase() ?? "";
      const origin = Object.hasOwn(options.schemeOrigins, scheme) ? options.schemeOrigins[scheme] : undefined;
      return origin ? `${origin}/${address.slice(scheme.length + 3)}` : address;
    };
    const original = (address: string): string => {
      for (const [scheme, origin] of Object.entries(options.schemeOrigins)) {
        if (address.startsWith(`${origin}/`)) return `${scheme}://${address.slice(origin.length + 1)}`;
      }
      return address;
    };
    const fetchPage = window.fetch.bind(window);
    window.fetch = (input, init) => fetchPage(input instanceof Request ? input : alias(String(input)), init);
    const addresses = [
      [HTMLMediaElement, "src"],
      [HTMLSourceElement, "src"],
      [HTMLImageElement, "src"],
      [HTMLVideoElement, "poster"],
    ] as const;
    for (const [kind, name] of addresses) {
      const property = Object.getOwnPropertyDescriptor(kind.prototype, name);
      if (!property?.get || !property.set) continue;
      const { get, set } = property;
      Object.defineProperty(kind.prototype, name, {
        ...property,
        get(this: HTMLElement) {
          return original(get.call(this));
        },
        set(this: HTMLElement, address: string) {
          set.call(this, alias(String(address)));
        },
      });
    }
    const { setAttribute, getAttribute } = Element.prototype;
    const loads = (element: Element, name: string) =>
      (name === "src" && element.matches("audio, video, source, img")) ||
      (name === "poster" && element.matches("video"));
    Element.prototype.setAttribute = function (name, value) {
      setAttribute.call(this, name, loads(this, name) ? alias(String(value)) : value);
    };
    Element.prototype.getAttribute = function (name) {
      const value = getAttribute.call(this, name);
      return value !== null && loads(this, name) ? original(value) : value;
    };
  }

  /** The page neither leaves its address nor opens windows: such an address goes to the host instead. */
  function keepInPlace(): void {
    const outside = (address: string) => void desktop({ kind: "outside", address });
    window.open = (address) => {
      if (address) outside(new URL(String(address), location.href).href);
      return null;
    };
    const followLink = (event: MouseEvent) => {
      const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
      if (event.defaultPrevented || event.button > 1 || !link?.href) return;
      const ownWindow = link.target !== "" && link.target !== "_self";
      if (!ownWindow && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return;
      event.preventDefault();
      outside(link.href);
    };
    window.addEventListener("click", followLink);
    window.addEventListener("auxclick", followLink);
    (window as unknown as { navigation: EventTarget }).navigation.addEventListener("navigate", (event) => {
      const { destination } = event as Event & { destination: { url: string } };
      if (new URL(destination.url).origin === location.origin || !event.cancelable) return;
      event.preventDefault();
      outside(destination.url);
    });
    // A file or a link dropped where nobody takes it would replace the page. Text fields take text, but not a row of the
    // workbench, which can only be moved to places of its own.
    const refuseDrop = (event: DragEvent) => {
      const { types, effectAllowed } = event.dataTransfer!;
      const isOnText = event.target instanceof Element && event.target.matches(":read-write");
      const isText = !types.includes("Files") && effectAllowed !== "move";
      if (!isText || (types.includes("text/uri-list") && !isOnText)) event.preventDefault();
    };
    for (const kind of ["dragover", "drop"] as const) window.addEventListener(kind, refuseDrop);
  }

  /** The browser's own menu would offer to go back, to save or to print the workbench. */
  function keepMenuToTextFields(): void {
    window.addEventListener("contextmenu", (event) => {
      if (!(event.target as Element).matches(":read-write")) event.preventDefault();
    });
  }

  /** The browser tells nobody when a window is moved, so the page looks. */
  function reportPlacement(): void {
    const dark = matchMedia("(prefers-color-scheme: dark)");
    let reported = "";
    const report = () => {
      const placement = {
        x: screenX,
        y: screenY,
        width: outerWidth,
        height: outerHeight,
        focused: document.hasFocus(),
        dark: dark.matches,
        isPageDark: getComputedStyle(document.documentElement).colorScheme === "dark",
        background: getComputedStyle(document.body ?? document.documentElement).backgroundColor,
      };
      const now = JSON.stringify(placement);
      if (now === reported) return;
      reported = now;
      void desktop({ kind: "placement", ...placement });
    };
    for (const kind of ["resize", "focus", "blur", "pagehide"]) window.addEventListener(kind, report);
    dark.addEventListener("change", report);
    setInterval(report, 500);
  }

  /** Shortcuts of the application menu act where the page has not taken the key for itself; the browser's own never do. */
  function takeShortcuts(): void {
    const isMac = navigator.platform.startsWith("Mac");
    // They print, save, or open a tab, a window, the history, bookmarks or the page's source.
    const browserKeys = /^(?:Shift\+)?[BDEHJKLNOPSTU]$|^Shift\+(?:[AM]|DELETE)$/;
    const act = (event: KeyboardEvent) => {
      const keys = `${event.shiftKey ? "Shift+" : ""}${event.key.toUpperCase()}`;
      if (event.defaultPrevented) return;
      if (["F1", "F7"].includes(event.key) || (event.altKey && event.key === "Home")) event.preventDefault();
      if (event.altKey || !(event.ctrlKey || event.metaKey)) return;
      const isOwn = !event.isComposing && isApplication && event.metaKey === isMac && options.shortcuts.includes(keys);
      // On a Mac, Control with a letter moves the caret or edits text.
      if (isOwn || (browserKeys.test(keys) && event.metaKey === isMac)) event.preventDefault();
      if (isOwn) void desktop({ kind: "shortcut", keys });
    };
    // Joining anew at each key makes this listener the last one, behind all of the page's.
    const joinLast = () => {
      window.removeEventListener("keydown", act);
      window.addEventListener("keydown", act);
    };
    window.addEventListener("keydown", joinLast, true);
  }

  function askBeforeCapture(): void {
    const { mediaDevices } = navigator;
    const capture = mediaDevices.getDisplayMedia.bind(mediaDevices);
    mediaDevices.getDisplayMedia = async (wish) => {
      const { failure } = await desktop({ kind: "capture" });
      if (failure) throw new DOMException("Permission denied", "NotAllowedError");
      return capture(wish);
    };
  }
}
