// What runs in the frame beside the map's script. The frame gets these functions as text, so they may use nothing from
// outside themselves but what they are handed.
import type { LngLat } from "../../../../shared/field-sales/map-service.ts";
import type { FrameMessage, MapCall, MapCalls, MapMarker, MapName, SdkAnswer } from "./frame-messages.ts";

/**
 * Handed to the frame along with the program's text, so it may hold only what can be written as
 * JSON.
 */
export interface FrameSettings {
  /** The address of the map's script. */
  script: string;
  securityJsCode: string;
  plugins: string[];
}

/**
 * The script takes longitude first.
 */
type Pair = [lng: number, lat: number];
type SearchCallback = (status: string, result: unknown) => void;

interface SdkMap {
  add(overlays: object[]): void;
  remove(overlays: object[]): void;
  on(event: string, listener: () => void): void;
  getZoom(): number;
  getCenter(): unknown;
  setZoomAndCenter(zoom: number, center: Pair): void;
  setMapStyle(style: string): void;
  destroy(): void;
}

interface SdkMarker {
  on(event: string, listener: () => void): void;
}

interface SdkInfoWindow {
  setContent(markup: string): void;
  open(map: SdkMap, position: Pair): void;
  close(): void;
}

interface SdkDriving {
  search(from: Pair, to: Pair, options: { waypoints: Pair[] }, done: SearchCallback): void;
  clear(): void;
}

/** As much of the map's script as is used. */
export interface MapScript {
  plugin(names: string[], ready: () => void): void;
  Map: new (container: HTMLElement, options: object) => SdkMap;
  Marker: new (options: object) => SdkMarker;
  InfoWindow: new (options: object) => SdkInfoWindow;
  Pixel: new (x: number, y: number) => object;
  Geocoder: new (options: object) => { getLocation(address: string, done: SearchCallback): void };
  DistrictSearch: new (options: object) => { search(keyword: string, done: SearchCallback): void };
  Driving: new (options: object) => SdkDriving;
  Transfer: new (options: object) => { search(from: Pair, to: Pair, done: SearchCallback): void };
}

interface DrawnMarker {
  /** All that it was made of. */
  made: string;
  marker: SdkMarker;
}

/**
 * What belongs to one map and has to be taken down with it. Card and route are made only when
 * first needed.
 */
interface ShownMap {
  container: HTMLElement;
  map: SdkMap;
  markers: DrawnMarker[];
  card?: SdkInfoWindow;
  /** At which the card was opened last. */
  cardMarker?: SdkMarker;
  route?: SdkDriving;
}

/**
 * Runs once in the frame. It listens for calls, offers storage and then loads the script. Each
 * call is looked up by name in `calls`, and `answer` sends back the outcome under the call's id.
 * Clicks on a card's button and moves of a map are told without being asked for.
 */
export function runMapFrame(
  settings: FrameSettings,
  readCenter: (point: unknown) => LngLat | undefined,
  countClicks: () => (event: MouseEvent) => number,
): void {
  const clickCount = countClicks();
  const holder = parent;
  const maps = new Map<MapName, ShownMap>();
  const scope = globalThis as typeof globalThis & { AMap?: MapScript; _AMapSecurityConfig?: object };
  const tell = (message: FrameMessage) => holder.postMessage(message, "*");
  const pair = ({ lng, lat }: LngLat): Pair => [lng, lat];
  // Holds only after "loaded" was told and the script made its object. Before that, using it
  // throws, and the caller gets an error as its answer.
  const sdk = () => scope.AMap!;

  /** Only plain data can leave the frame, and the course of a route is long. */
  const plain = (value: unknown) =>
    JSON.parse(
      JSON.stringify(value ?? null, function (this: Record<string, { getLng?: unknown } | undefined>, key, given) {
        // Returning nothing leaves the key out at any depth. Distances and names stay, as they
        // stand under other keys.
        if (key === "steps" || key === "path" || key === "boundaries") return;
        // A point's own `toJSON` has run by now, and may have dropped what it is.
        return typeof this[key]?.getLng === "function" ? readCenter(this[key]) : given;
      }),
    );

  // Every status resolves, also one that reports a failure, and judging it is left to the page. An
  // exception thrown by the search itself rejects. If the script never calls back, no answer is
  // sent.
  const answered = (search: (done: SearchCallback) => void) =>
    new Promise<SdkAnswer>((resolve) =>
      search((status, result) => resolve({ status: String(status), result: plain(result) })),
    );

  function makeMarker(shown: ShownMap, options: MapMarker): SdkMarker {
    const { lng, lat, title, content, card, opensOn, leadsNearer } = options;
    // What has a card is there to be chosen; a stop's number must not be hidden by it.
    const zIndex = card ? 100 : 120;
    const marker = new (sdk().Marker)({ position: [lng, lat], title, content, anchor: "center", zIndex });
    // Two levels nearer, with the marker in the middle: from zoom 6 to 8.
    if (leadsNearer) marker.on("click", () => shown.map.setZoomAndCenter(shown.map.getZoom() + 2, [lng, lat]));
    if (!card) return marker;
    const open = () => {
      // One card serves all markers of a map, so opening it at another marker moves it there.
      shown.card ??= new (sdk().InfoWindow)({ isCustom: false, offset: new (sdk().Pixel)(0, -14), autoMove: true });
      shown.card.setContent(card);
      shown.card.open(shown.map, [lng, lat]);
      // Kept so that `drawMarkers` can tell whether the card's marker is among those that go.
      shown.cardMarker = marker;
    };
    // Hovering is the default when `opensOn` is absent. A card opened by a click has no
    // `mouseout`, or its button could not be reached.
    marker.on(opensOn === "click" ? "click" : "mouseover", open);
    if (opensOn !== "click") marker.on("mouseout", () => shown.card?.close());
    return marker;
  }

  function clearRoute(shown: ShownMap): void {
    try {
      shown.route?.clear();
    } catch (error) {
      console.warn("[field-sales] 清除驾车路线覆盖物失败", error);
    }
    // Dropped even if clearing failed, so the next route starts with a new search object.
    delete shown.route;
  }

  function searchDriving(driving: SdkDriving, points: LngLat[]): Promise<SdkAnswer> {
    // The first point is the start, the last the end, and those between are waypoints: A, B, C, D
    // gives A to D by way of B and C. At least two points are needed.
    const [from, ...rest] = points.map(pair);
    const to = rest.pop()!;
    return answered((done) => driving.search(from!, to, { waypoints: rest }, done));
  }

  const calls: { [Name in keyof MapCalls]: (...args: Parameters<MapCalls[Name]>) => unknown } = {
    createMap(name, { zoom, center, mapStyle }) {
      const container = document.body.appendChild(document.createElement("div"));
      container.className = "map";
      const map = new (sdk().Map)(container, { zoom, center: pair(center), mapStyle });
      maps.set(name, { container, map, markers: [] });
      const tellView = () => {
        // Without a readable centre nothing is told, so the page never gets half a view.
        const middle = readCenter(map.getCenter());
        if (middle) tell({ kind: "moved", map: name, view: { center: middle, zoom: map.getZoom() } });
      };
      for (const event of ["moveend", "zoomend"]) map.on(event, tellView);
    },
    destroyMap(name) {
      const shown = maps.get(name);
      if (!shown) return;
      // Taken from the list first, so that later calls for this name find no map even if a step
      // below throws.
      maps.delete(name);
      shown.card?.close();
      clearRoute(shown);
      shown.map.destroy();
      shown.container.remove();
    },
    showMap(name) {
      // Both maps are gone through, so showing one hides the other.
      for (const [other, { container }] of maps) container.classList.toggle("shown", other === name);
    },
    moveTo: (name, zoom, center) => maps.get(name)?.map.setZoomAndCenter(zoom, pair(center)),
    setStyle(name, mapStyle, theme) {
      document.documentElement.style.colorScheme = theme;
      maps.get(name)?.map.setMapStyle(mapStyle);
    },
    drawMarkers(name, markers) {
      const shown = maps.get(name);
      if (!shown) return;
      // Customers that stay aren't made anew: there may be thousands, and one may have its card open. The few numbered
      // stops are, so that they stay in their order.
      const old = Map.groupBy(shown.markers, ({ made }) => made);
      const added: SdkMarker[] = [];
      shown.markers = markers.map((options) => {
        // The whole content is the key, so a change in the title or the card is enough for a new
        // marker.
        const made = JSON.stringify(options);
        // `pop` uses up one old marker for each equal new one. With A, A, B drawn and A, C wanted,
        // all with cards, one A is kept, C is made, and the other A and B are left over for
        // removal.
        const known = options.card && old.get(made)?.pop();
        if (known) return known;
        const marker = makeMarker(shown, options);
        added.push(marker);
        return { made, marker };
      });
      const removed = [...old.values()].flat().map(({ marker }) => marker);
      // A card at a marker that stays is left open.
      if (shown.cardMarker && removed.includes(shown.cardMarker)) shown.card?.close();
      shown.map.remove(removed);
      shown.map.add(added);
    },
    clearRoute(name) {
      const shown = maps.get(name);
      if (shown) clearRoute(shown);
    },
    drawRoute(name, points) {
      // Unlike the calls above, this one throws for an unknown map, so the page hears of it as an
      // error.
      const shown = maps.get(name)!;
      // The stops have their own numbered markers.
      shown.route ??= new (sdk().Driving)({ policy: 0, map: shown.map, hideMarkers: true });
      return searchDriving(shown.route, points);
    },
    geocode: (address) => answered((done) => new (sdk().Geocoder)({}).getLocation(address, done)),
    searchDistrict: (adcode) =>
      answered((done) => new (sdk().DistrictSearch)({ subdistrict: 1, extensions: "base" }).search(adcode, done)),
    // This object has no `map`, so it measures without drawing and leaves the shown route as it
    // is.
    measureDriving: (points) => searchDriving(new (sdk().Driving)({ policy: 0 }), points),
    measureTransit: (city, from, to) =>
      answered((done) => new (sdk().Transfer)({ city, policy: 0 }).search(pair(from), pair(to), done)),
  };

  async function answer({ id, name, args }: MapCall): Promise<void> {
    try {
      // `await` takes plain results and promises alike, and an unknown name throws here, within
      // the `try`.
      const value = await (calls[name] as (...args: unknown[]) => unknown)(...args);
      // Only the object of a search is passed on; for the other calls the answer merely says that
      // they are done.
      tell({ kind: "answer", id, value: value && typeof value === "object" ? value : undefined });
    } catch (error) {
      tell({ kind: "answer", id, error: error instanceof Error ? error.message : String(error) });
    }
  }

  function load(): void {
    // The script reads this global, so it must be set before the script is added.
    scope._AMapSecurityConfig = { securityJsCode: settings.securityJsCode };
    const script = Object.assign(document.createElement("script"), { src: settings.script, async: true });
    script.onerror = () => tell({ kind: "failed", cause: "script" });
    script.onload = () => {
      // The file may load and still not have made its object, which the page is told as a separate
      // cause.
      if (!scope.AMap) return tell({ kind: "failed", cause: "object" });
      try {
        // "loaded" waits for the plugins, since the searches are made from their classes.
        scope.AMap.plugin(settings.plugins, () => tell({ kind: "loaded" }));
      } catch {
        // Each search then says for itself that it can't be made.
        tell({ kind: "loaded" });
      }
    };
    document.head.append(script);
  }

  /** A page without an origin has no storage, and merely asking for it throws; the map's script may keep its cache there. */
  function offerStorage(): void {
    for (const name of ["localStorage", "sessionStorage"]) {
      // Each of the two storages gets its own map, which lasts as long as the frame.
      const kept = new Map<string, string>();
      const storage = {
        getItem: (key: string) => kept.get(key) ?? null,
        setItem: (key: string, value: string) => void kept.set(key, String(value)),
        removeItem: (key: string) => void kept.delete(key),
        clear: () => kept.clear(),
      };
      // Defining the property replaces the getter that would throw; a look at the old value is
      // avoided.
      Object.defineProperty(scope, name, { value: storage, configurable: true });
    }
    // The same for cookies: a property on the document itself hides the inherited one. Writing
    // replaces the value, where real cookies would be added up.
    Object.defineProperty(document, "cookie", { value: "", writable: true, configurable: true });
  }

  addEventListener("message", ({ source, data }) => {
    // Only calls from the page that holds the frame are taken, and a call needs a numeric id to be
    // answered. `answer` catches its own failures, so nothing waits for it.
    if (source === holder && typeof data?.id === "number") void answer(data);
  });
  addEventListener("click", (event) => {
    const { target } = event;
    // The click may land on an element inside the button, so the search goes upwards from there.
    const button = target instanceof Element && target.closest<HTMLElement>("[data-fs-plan-add-site]");
    // A double click adds one customer.
    if (button && clickCount(event) < 2) tell({ kind: "add", siteId: button.dataset.fsPlanAddSite! });
  });
  // Must come before `load`, as the script may ask for storage as soon as it runs.
  offerStorage();
  load();
}
