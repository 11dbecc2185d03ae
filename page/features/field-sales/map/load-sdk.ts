/// <reference types="vite/client" />
// The map's script is foreign code. It runs in a frame without an origin, and the page reaches it by messages alone.
import type { MapView } from "../../../../shared/field-sales/map-markers.ts";
import { createSignal, type Signal } from "../../../../shared/signal.ts";
import { countClicks } from "../../../controls/floating/click-count.ts";
import { createSandboxedFrame } from "../../../preview-frame/sandboxed-frame.ts";
import { t } from "../texts.ts";
import frameStyles from "./frame.css?raw";
import type { FrameMessage, MapCalls, MapName } from "./frame-messages.ts";
import { runMapFrame } from "./frame-program.ts";
import { checkAmapConfig, type MapConfig } from "./map-keys.ts";
import { currentTheme } from "./map-style.ts";
import { readCenter } from "./regions.ts";

/** The host name of the map service's script. */
export const AMAP_HOST = "webapi.amap.com";
const AMAP_PLUGINS = ["AMap.Geocoder", "AMap.DistrictSearch", "AMap.Driving", "AMap.Transfer"];
/** A connection that hangs would otherwise keep the map loading for minutes. */
const SCRIPT_TIMEOUT_MS = 20_000;

export const buildAmapScriptSrc = (jsApiKey: string): string =>
  `https://${AMAP_HOST}/maps?v=2.0&key=${encodeURIComponent(jsApiKey.trim())}`;

type Call = <Name extends keyof MapCalls>(
  name: Name,
  ...args: Parameters<MapCalls[Name]>
) => Promise<ReturnType<MapCalls[Name]>>;

/** The loaded script, as far as the page can use it. */
export interface AmapSdk {
  call: Call;
}

export interface MapLoader {
  /** Holds both maps. It stays where it is, since a frame that moves in the page starts anew. */
  readonly dom: HTMLElement;
  /** Loads the script once: every caller shares the first load, whatever keys it brings. A failed load is forgotten. */
  loadAMap(config: Pick<MapConfig, "amapJsApiKey" | "amapSecurityCode">): Promise<AmapSdk>;
  loadedAmapKey(): string | undefined;
  /** Ends the script with its maps, so that the next load can use other keys. */
  unload(): void;
  /** The frame went elsewhere by itself, and the maps with it. */
  readonly lost: Signal;
  /** The user pressed the button on a customer's card. The site id comes from the frame: check it. */
  readonly added: Signal<string>;
  /** A map has come to rest in another place. */
  readonly moved: Signal<{ map: MapName; view: MapView }>;
  /** Shows one of the maps, or none, in the place that the shown tab leaves for it. */
  show(map: MapName | null): Promise<void>;
}

export function createMapLoader(): MapLoader {
  const frame = createSandboxedFrame(t("map"));
  const added = createSignal<string>();
  const lost = createSignal();
  const moved = createSignal<{ map: MapName; view: MapView }>();
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  let lastCall = 0;
  let load: Promise<AmapSdk> | undefined;
  let loadedKey: string | undefined;
  let shown: MapName | null = null;
  let settleLoad: ((failure?: string) => void) | undefined;
  frame.dom.classList.add("field-map-frame");

  const sdk: AmapSdk = {
    call(name, ...args) {
      const id = ++lastCall;
      const answer = Promise.withResolvers<unknown>();
      waiting.set(id, answer);
      // Most callers only draw, and don't wait for the answer.
      answer.promise.catch((error) => console.warn("[field-sales] The map refused a call", name, error));
      if (!frame.post({ id, name, args })) settleCall({ id, error: t("mapClosed") });
      return answer.promise as never;
    },
  };

  function settleCall({ id, value, error }: { id: number; value?: unknown; error?: string | undefined }): void {
    const answer = waiting.get(id);
    waiting.delete(id);
    if (error === undefined) answer?.resolve(value);
    else answer?.reject(new Error(error));
  }

  function unload(): void {
    settleLoad?.(t("mapClosed"));
    load = loadedKey = undefined;
    frame.clear();
    for (const id of [...waiting.keys()]) settleCall({ id, error: t("mapClosed") });
  }

  frame.onMessage((data) => {
    // Whatever the frame sends may be the map script's own message.
    const message = data as FrameMessage | null;
    if (message?.kind === "loaded") settleLoad?.();
    if (message?.kind === "failed") settleLoad?.(t(message.cause === "object" ? "scriptWithoutMap" : "scriptFailed"));
    if (message?.kind === "answer") settleCall(message);
    if (message?.kind === "add" && typeof message.siteId === "string") added.emit(message.siteId);
    if (message?.kind === "moved" && isView(message.view)) moved.emit(message);
  });
  frame.onLeave(() => {
    unload();
    lost.emit();
  });

  async function start(key: string, securityJsCode: string): Promise<AmapSdk> {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const timer = setTimeout(() => settleLoad?.(t("scriptFailed")), SCRIPT_TIMEOUT_MS);
    settleLoad = (failure) => {
      clearTimeout(timer);
      settleLoad = undefined;
      if (failure === undefined) resolve();
      else reject(new Error(failure));
    };
    frame.show(frameDocument({ script: buildAmapScriptSrc(key), securityJsCode, plugins: AMAP_PLUGINS }));
    await promise;
    loadedKey = key;
    return sdk;
  }

  return {
    dom: frame.dom,
    async loadAMap(config) {
      if (load) return load;
      checkAmapConfig(config);
      const own = start(config.amapJsApiKey, config.amapSecurityCode);
      load = own;
      try {
        return await own;
      } catch (error) {
        if (load === own) load = undefined;
        throw error;
      }
    },
    loadedAmapKey: () => loadedKey,
    unload,
    lost,
    added,
    moved,
    async show(map) {
      if (map === shown) return;
      shown = map;
      frame.dom.removeAttribute("data-shown");
      if (!map) return;
      // The frame still shows the other map until it has answered.
      await sdk.call("showMap", map).catch(() => undefined);
      if (map === shown) frame.dom.setAttribute("data-shown", map);
    },
  };
}

const isView = (view: MapView | undefined) =>
  [view?.zoom, view?.center?.lng, view?.center?.lat].every((part) => Number.isFinite(part));

function frameDocument(settings: Parameters<typeof runMapFrame>[0]): string {
  // Text in a script must not be able to end it.
  const given = JSON.stringify(settings).replaceAll("<", "\\u003c");
  return `<!doctype html><html lang="zh-CN" style="color-scheme: ${currentTheme()}"><meta charset="utf-8">
<style>:root { ${themeTokens()} } ${frameStyles}</style>
<body><script>(${runMapFrame})(${given}, ${readCenter}, ${countClicks});</script></body></html>`;
}

const usedTokens = frameStyles.match(/--[\w-]+/g) ?? [];

/** The frame's own document knows none of the page's custom properties. */
function themeTokens(): string {
  const styles = getComputedStyle(document.documentElement);
  const series = [1, 2, 3, 4, 5, 6].map((place) => `--series-${place}`);
  return [...new Set([...usedTokens, ...series])].map((name) => `${name}: ${styles.getPropertyValue(name)};`).join(" ");
}
