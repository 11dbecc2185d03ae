// The map's script as far as the application uses it. It is sent to the browser as text, so each function may use nothing
// from outside itself but what it is handed.
import type { Place } from "./places.ts";

/**
 * Longitude, then latitude, in degrees.
 */
type Pair = [number, number];
/**
 * Either a place in the world square that project makes or a position in screen pixels; toScreen
 * turns the first into the second.
 */
interface Point {
  x: number;
  y: number;
}

/**
 * Reaches the browser as JSON, so it can hold plain data but no functions or class instances.
 */
export interface StandInMapData {
  key: string;
  places: readonly Place[];
  /** The coasts and borders, each a closed line. */
  land: Pair[][];
  /**
   * Open lines, so they are stroked without being closed.
   */
  rivers: Pair[][];
}

export function defineStandInMap(
  { key, places, land, rivers }: StandInMapData,
  findAddress: (address: string) => object | null,
  roadBetween: (points: { lng: number; lat: number }[]) => { distance: number; time: number },
): void {
  // The security code is read at each request, so the page may set it after this script has run.
  const scope = globalThis as unknown as Record<string, unknown> & {
    _AMapSecurityConfig?: { securityJsCode?: string };
  };

  class LngLat {
    lng: number;
    lat: number;
    constructor(lng: number, lat: number) {
      this.lng = lng;
      this.lat = lat;
    }
    getLng() {
      return this.lng;
    }
    getLat() {
      return this.lat;
    }
    /**
     * JSON.stringify then writes a place as a pair such as [114.06,22.54] instead of an object.
     */
    toJSON() {
      return [this.lng, this.lat];
    }
  }

  class Pixel {
    x: number;
    y: number;
    constructor(x: number, y: number) {
      this.x = x;
      this.y = y;
    }
  }

  // The world as a square of size 1.
  const project = ([lng, lat]: Pair): Point => {
    // The Mercator projection. y grows southwards, as on the screen: longitude 90 on the equator
    // becomes x 0.75, y 0.5. The poles would lie at infinity.
    const sine = Math.sin((lat * Math.PI) / 180);
    return { x: lng / 360 + 0.5, y: 0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI) };
  };
  /** The same number between 0 and 1 for the same input. */
  const chance = (...numbers: number[]) => {
    // Each number is weighted by its position, so (1, 2) and (2, 1) differ: their weighted sums
    // are 5 and 4 before scaling.
    const value = Math.sin(numbers.reduce((sum, number, at) => sum + number * (at + 1) * 12.9898, 3)) * 43758.5453;
    return value - Math.floor(value);
  };

  // Projected once, since moving or zooming the map changes just the later step to the screen.
  const projectedLand = land.map((line) => line.map(project));
  const projectedRivers = rivers.map((line) => line.map(project));
  const marked = places.map((place) => ({ ...place, at: project([place.lng, place.lat]) }));
  const provinces = marked.filter(({ parent }) => parent === "100000");
  const cities = marked.filter(({ adcode }) => /00$/.test(adcode) && !/0000$/.test(adcode));
  const districts = marked.filter(({ adcode }) => !/00$/.test(adcode));

  /** Cuts the country into the parts that lie nearest to each capital. */
  const cells = provinces.map((own) => ({
    name: own.name,
    lines: projectedLand.map((line) =>
      provinces.reduce((left, other) => (other === own ? left : nearer(left, own.at, other.at)), line),
    ),
  }));
  // Cuts a closed line along the perpendicular bisector between two capitals and keeps the side of
  // own. Applied for each other capital in turn, it leaves the part nearest to own, or an empty
  // line if nothing is left.
  function nearer(line: Point[], own: Point, other: Point): Point[] {
    const across = { x: other.x - own.x, y: other.y - own.y };
    // The value of the bisector itself. With own at (0, 0) and other at (4, 0) it is 8, so a point
    // at x 3 has side 12 - 8 = 4 and belongs to other.
    const middle = (own.x * across.x + own.y * across.y + other.x * across.x + other.y * across.y) / 2;
    const side = ({ x, y }: Point) => x * across.x + y * across.y - middle;
    return line.flatMap((point, at) => {
      // The remainder joins the last point to the first, because the line is closed.
      const next = line[(at + 1) % line.length]!;
      const [here, there] = [side(point), side(next)];
      const kept = here <= 0 ? [point] : [];
      if (here <= 0 === there <= 0) return kept;
      // How far along this edge the bisector is crossed. In the same example an edge from x 1
      // (side -4) to x 4 (side 8) gives 1/3, which is x 2, the middle.
      const share = here / (here - there);
      return [...kept, { x: point.x + (next.x - point.x) * share, y: point.y + (next.y - point.y) * share }];
    });
  }

  /** Each city's roads to its nearest neighbours. */
  const roads = cities.flatMap((from) =>
    cities
      .filter((to) => to !== from)
      .map((to) => ({ from: from.at, to: to.at, length: Math.hypot(to.at.x - from.at.x, to.at.y - from.at.y) }))
      .sort((one, other) => one.length - other.length)
      .slice(0, 3),
  );

  // Both looks need the same keys, since the type of the map's look comes from the light one.
  const looks = {
    light: {
      sea: "#dbe7ee",
      land: "#f6f5f1",
      tint: "#efede6",
      border: "#b9bfc4",
      road: "#ffffff",
      edge: "#d9d5ca",
      highway: "#f3d9a4",
      green: "#dcebd3",
      text: "#56616a",
    },
    dark: {
      sea: "#131c24",
      land: "#232b32",
      tint: "#272f37",
      border: "#49535c",
      road: "#37424c",
      edge: "#1c242b",
      highway: "#5b5140",
      green: "#24352e",
      text: "#9aa7b1",
    },
  };

  // The map calls attach when an overlay is added, place after each painting and remove when it is
  // taken off. To take one off, go through the map's remove, or it stays in the set and is still
  // placed.
  interface Overlay {
    attach(map: StandInMap): void;
    place(): void;
    remove(): void;
  }

  class StandInMap {
    /**
     * In the world square, not in degrees; getCenter converts it back.
     */
    center: Point;
    /**
     * May be a fraction: the wheel moves it by halves and a route sets whatever fits.
     */
    zoom: number;
    look = looks.light;
    readonly container: HTMLElement;
    readonly canvas = document.createElement("canvas");
    readonly overlays = new Set<Overlay>();
    #frame = 0;
    #rest: ReturnType<typeof setTimeout> | undefined;
    /**
     * Holds one listener; a later one replaces it.
     */
    #atRest: (() => void) | undefined;
    /** Kept, since asking for it between two markers would lay all of them out again. */
    size: { width: number; height: number };
    readonly #resized = new ResizeObserver(() => {
      this.size = this.#measure();
      this.draw();
    });

    constructor(container: HTMLElement, options: { zoom: number; center: Pair; mapStyle?: string }) {
      // The container must be set before it is measured.
      this.container = container;
      this.size = this.#measure();
      this.center = project(options.center);
      this.zoom = options.zoom;
      this.canvas.style.cssText = "position: absolute; width: 100%; height: 100%; touch-action: none; cursor: grab";
      container.append(this.canvas);
      // Also asks for the first painting; an empty style gives the light look.
      this.setMapStyle(options.mapStyle ?? "");
      this.#listen();
      this.#resized.observe(container);
    }

    get scale() {
      // The width of the whole world in CSS pixels: 2048 at zoom 3, doubling with each step.
      return 256 * 2 ** this.zoom;
    }

    /**
     * The center falls in the middle of the container. At zoom 3 and a width of 800, a point 0.1
     * to the right of it lands at 204.8 + 400 = 604.8.
     */
    toScreen({ x, y }: Point): Point {
      const { width, height } = this.size;
      return { x: (x - this.center.x) * this.scale + width / 2, y: (y - this.center.y) * this.scale + height / 2 };
    }

    #measure() {
      return { width: this.container.clientWidth, height: this.container.clientHeight };
    }

    /**
     * Adding an overlay again doesn't double it in the set but attaches it anew, which InfoWindow
     * and Driving rely on when they are shown a second time.
     */
    add(overlays: Overlay[]) {
      for (const overlay of overlays) {
        this.overlays.add(overlay);
        overlay.attach(this);
      }
    }

    remove(overlays: Overlay[]) {
      for (const overlay of overlays) {
        this.overlays.delete(overlay);
        overlay.remove();
      }
    }

    on(event: string, listener: () => void) {
      if (event === "moveend") this.#atRest = listener;
    }

    getZoom() {
      return this.zoom;
    }

    getCenter() {
      const { x, y } = this.center;
      // Undoes project: y 0.5 gives latitude 0 and smaller values lie north.
      return new LngLat((x - 0.5) * 360, (Math.asin(Math.tanh(2 * Math.PI * (0.5 - y))) * 180) / Math.PI);
    }

    setZoomAndCenter(zoom: number, center: Pair) {
      this.zoom = zoom;
      this.center = project(center);
      this.draw();
    }

    setMapStyle(style: string) {
      this.look = style.endsWith("/dark") ? looks.dark : looks.light;
      this.draw();
    }

    destroy() {
      this.remove([...this.overlays]);
      // Otherwise the listener for "moveend" could still be called after the map is gone.
      clearTimeout(this.#rest);
      this.#resized.disconnect();
      this.canvas.remove();
    }

    /** Moves the map by pixels. */
    pan(x: number, y: number) {
      // Subtracts, because the land follows the pointer: dragging to the right moves the center to
      // the west.
      this.center = { x: this.center.x - x / this.scale, y: this.center.y - y / this.scale };
      this.draw();
    }

    #listen() {
      // Keeps a drag going when the pointer leaves the canvas.
      this.canvas.addEventListener("pointerdown", (event) => this.canvas.setPointerCapture(event.pointerId));
      this.canvas.addEventListener(
        "pointermove",
        (event) => event.buttons && this.pan(event.movementX, event.movementY),
      );
      this.canvas.addEventListener(
        "wheel",
        (event) => {
          // Works because the listener is registered as not passive; without it the page would
          // scroll along.
          event.preventDefault();
          const pointer = {
            x: event.offsetX - this.canvas.clientWidth / 2,
            y: event.offsetY - this.canvas.clientHeight / 2,
          };
          // Must be read before the zoom changes, since the scale follows from it.
          const before = this.scale;
          this.zoom = Math.min(18, Math.max(3, this.zoom - Math.sign(event.deltaY) * 0.5));
          // Keeps the place under the pointer still. For a pointer 200 px right of the middle,
          // going from zoom 3 to 3.5 shifts the center by 200 * (1/2048 - 1/2896) = 0.0286. At
          // either zoom limit the scale stays the same and so does the center.
          const held = 1 / before - 1 / this.scale;
          this.center = { x: this.center.x + pointer.x * held, y: this.center.y + pointer.y * held };
          this.draw();
        },
        { passive: false },
      );
    }

    /**
     * Several calls before the next frame lead to one painting. Each also restarts the timer, so
     * "moveend" comes 100 ms after the last of them, and follows a new style or size too.
     */
    draw() {
      cancelAnimationFrame(this.#frame);
      this.#frame = requestAnimationFrame(() => this.#paint());
      clearTimeout(this.#rest);
      this.#rest = setTimeout(() => this.#atRest?.(), 100);
    }

    #paint() {
      const { width, height } = this.size;
      const pixels = devicePixelRatio;
      // Setting the size clears the canvas and resets its state, so the scale and line styles must
      // be set again after it. From then on all drawing is in CSS pixels.
      Object.assign(this.canvas, { width: width * pixels, height: height * pixels });
      const pen = this.canvas.getContext("2d")!;
      pen.scale(pixels, pixels);
      pen.lineJoin = pen.lineCap = "round";
      pen.fillStyle = this.look.sea;
      pen.fillRect(0, 0, width, height);
      this.#paintCountry(pen);
      // Keeps streets and highways off the sea. The restore lifts the clipping again, so that
      // names may reach over the coast.
      pen.save();
      this.#clipToLand(pen);
      if (this.zoom >= 9) this.#paintStreets(pen, width, height);
      if (this.zoom >= 5) this.#paintHighways(pen);
      pen.restore();
      this.#paintNames(pen);
      // In the same frame as the canvas, so that markers and routes don't lag behind the land.
      for (const overlay of this.overlays) overlay.place();
    }

    /**
     * Only lays the path and leaves it open; the caller closes, fills or strokes it. On an empty
     * path the first lineTo acts as a moveTo.
     */
    #trace(pen: CanvasRenderingContext2D, line: readonly Point[]) {
      pen.beginPath();
      for (const point of line) {
        const { x, y } = this.toScreen(point);
        pen.lineTo(x, y);
      }
    }

    #paintCountry(pen: CanvasRenderingContext2D) {
      const { look, zoom } = this;
      for (const [at, { lines }] of cells.entries()) {
        for (const line of lines) {
          this.#trace(pen, line);
          pen.closePath();
          pen.fillStyle = at % 2 ? look.tint : look.land;
          pen.fill();
          pen.strokeStyle = look.border;
          pen.lineWidth = 0.75;
          pen.stroke();
        }
      }
      pen.strokeStyle = look.sea;
      // At zoom 5 a river is 2.4 px wide.
      pen.lineWidth = Math.min(14, Math.max(1.5, (zoom - 3) * 1.2));
      for (const river of projectedRivers) {
        this.#trace(pen, river);
        pen.stroke();
      }
    }

    /**
     * All outlines go into one path. Using #trace would start a new path for each, and just the
     * last would be clipped to.
     */
    #clipToLand(pen: CanvasRenderingContext2D) {
      pen.beginPath();
      for (const line of projectedLand) {
        for (const [at, point] of line.entries()) {
          const { x, y } = this.toScreen(point);
          if (at) pen.lineTo(x, y);
          else pen.moveTo(x, y);
        }
        pen.closePath();
      }
      pen.clip();
    }

    #paintHighways(pen: CanvasRenderingContext2D) {
      const { look, zoom } = this;
      // Two passes over all roads, so that no edge cuts across another road at a crossing. At zoom
      // 8 the widths are 3.5 and 2.52 px, which leaves about half a pixel of edge on each side.
      for (const [color, width] of [
        [look.border, zoom - 3],
        [look.highway, zoom - 4.4],
      ] as const) {
        pen.strokeStyle = color;
        pen.lineWidth = Math.min(7, Math.max(1, width * 0.7));
        for (const { from, to } of roads) {
          this.#trace(pen, [from, to]);
          pen.stroke();
        }
      }
    }

    /** Blocks of a bent grid around each city, with parks, and wider streets between them. */
    #paintStreets(pen: CanvasRenderingContext2D, width: number, height: number) {
      const { look, zoom } = this;
      // In the world square: 0.018 degrees of longitude for a block, and a third of that from zoom
      // 12 on.
      const step = (zoom >= 12 ? 0.006 : 0.018) / 360;
      const topLeft = { x: this.center.x - width / 2 / this.scale, y: this.center.y - height / 2 / this.scale };
      // Starts one block outside the screen, because corners are shifted; the 3 added to the
      // counts below covers the far side.
      const [firstColumn, firstRow] = [Math.floor(topLeft.x / step) - 1, Math.floor(topLeft.y / step) - 1];
      const columns = Math.ceil(width / this.scale / step) + 3;
      const rows = Math.ceil(height / this.scale / step) + 3;
      // Leaves out cities that can't show. The reach of 0.4 degrees is wider than the 0.3 to which
      // streets extend at most.
      const near = cities.filter(({ at }) => {
        const { x, y } = this.toScreen(at);
        const reach = (0.4 / 360) * this.scale;
        return x > -reach && y > -reach && x < width + reach && y < height + reach;
      });
      // Moves a corner by up to a quarter of a step. It depends on column and row alone, so
      // neighbouring blocks share their corners and streets stay put while the map moves.
      const corner = (column: number, row: number): Point => ({
        x: (column + (chance(column, row) - 0.5) * 0.5) * step,
        y: (row + (chance(row, column, 5) - 0.5) * 0.5) * step,
      });
      /** Streets thin out from the middle of a city. */
      const isBuilt = (column: number, row: number) =>
        near.some(({ at }) => {
          const away = (Math.hypot(column * step - at.x, row * step - at.y) * 360) / 0.3;
          // The limit varies by groups of four by four blocks, which frays the edge. At 0.15
          // degrees away is 0.5 and streets are certain; at 0.27 it is 0.9 and needs a chance
          // above 0.75.
          return away < 0.6 + chance(column >> 2, row >> 2, 9) * 0.4;
        });
      const blocks: { line: Point[]; isMain: boolean; isPark: boolean }[] = [];
      for (let column = firstColumn; column < firstColumn + columns; column++) {
        for (let row = firstRow; row < firstRow + rows; row++) {
          if (!isBuilt(column, row)) continue;
          const next = [column + 1, row + 1] as const;
          const line = [corner(column, row), corner(next[0], row), corner(...next), corner(column, next[1])];
          const isMain = column % 4 === 0 || row % 4 === 0;
          blocks.push({ line, isMain, isPark: chance(column, row, 2) > 0.92 });
        }
      }
      const draw = (color: string, widths: [main: number, side: number]) => {
        pen.strokeStyle = color;
        for (const { line, isMain } of blocks) {
          this.#trace(pen, [...line, line[0]!]);
          pen.lineWidth = widths[isMain ? 0 : 1];
          pen.stroke();
        }
      };
      // All blocks are filled before any street is drawn, or a later block would cover half of its
      // neighbour's streets.
      for (const { line, isPark } of blocks) {
        this.#trace(pen, line);
        pen.fillStyle = isPark ? look.green : look.tint;
        pen.fill();
      }
      // The wider edge goes below the road: 4 against 2.6 px leaves 0.7 px on each side of a main
      // street.
      draw(look.edge, [4, 2.4]);
      draw(look.road, [2.6, 1.2]);
    }

    #paintNames(pen: CanvasRenderingContext2D) {
      const { look, zoom } = this;
      // Cities come before districts, so a city keeps its name where the two would overlap.
      const named = zoom < 6 ? provinces : zoom < 11 ? cities : [...cities, ...districts];
      const drawn: Point[] = [];
      pen.textAlign = "center";
      pen.font = `${zoom < 6 ? 12 : 13}px "Noto Sans CJK SC", "PingFang SC", "Microsoft YaHei", sans-serif`;
      pen.lineWidth = 3;
      for (const { name, at } of named) {
        const { x, y } = this.toScreen(at);
        // A name within 64 px across and 18 px down of one already drawn is left out, so earlier
        // entries win.
        if (drawn.some((other) => Math.abs(other.x - x) < 64 && Math.abs(other.y - y) < 18)) continue;
        drawn.push({ x, y });
        // An outline in the color of the land keeps the text readable over roads; it must be drawn
        // before the letters.
        pen.strokeStyle = look.land;
        pen.strokeText(name, x, y + 16);
        pen.fillStyle = look.text;
        pen.fillText(name, x, y + 16);
        pen.beginPath();
        pen.arc(x, y, 2, 0, 2 * Math.PI);
        pen.fill();
      }
    }
  }

  class Marker implements Overlay {
    readonly dom = document.createElement("div");
    readonly #at: Point;
    #map: StandInMap | undefined;
    constructor(options: { position: Pair; title: string; content: string; zIndex?: number }) {
      const { position, title, content, zIndex = 100 } = options;
      this.#at = project(position);
      this.dom.className = "amap-marker";
      this.dom.title = title;
      // The translate property centers the element on its point, while place sets transform; the
      // two add up, so neither overwrites the other.
      this.dom.style.cssText = `position: absolute; left: 0; top: 0; translate: -50% -50%; z-index: ${zIndex}`;
      this.dom.innerHTML = content;
    }
    on(event: string, listener: () => void) {
      this.dom.addEventListener(event, listener);
    }
    attach(map: StandInMap) {
      this.#map = map;
      map.container.append(this.dom);
      // Adding an overlay asks for no painting, so it has to be placed here at once.
      this.place();
    }
    place() {
      const { x, y } = this.#map!.toScreen(this.#at);
      this.dom.style.transform = `translate(${x}px, ${y}px)`;
    }
    remove() {
      this.dom.remove();
    }
  }

  class InfoWindow implements Overlay {
    readonly dom = document.createElement("div");
    readonly #offset: Point;
    #at: Point = { x: 0, y: 0 };
    #map: StandInMap | undefined;
    constructor({ offset }: { offset: Point }) {
      this.#offset = offset;
      this.dom.className = "amap-info";
      this.dom.style.cssText = "position: absolute; left: 0; top: 0; translate: -50% -100%; z-index: 1000";
    }
    setContent(markup: string) {
      this.dom.innerHTML = `<div class="amap-info-content">${markup}</div>`;
    }
    open(map: StandInMap, position: Pair) {
      // Set before adding, because attach places the window immediately.
      this.#at = project(position);
      map.add([this]);
    }
    attach(map: StandInMap) {
      this.#map = map;
      map.container.append(this.dom);
      this.place();
      // Measured after placing, since the size and position are known only once the window is in
      // the page.
      const { top, left, right } = this.dom.getBoundingClientRect();
      const { clientWidth } = map.container;
      // How far to push the map so that 8 px stay free: a left edge at -20 gives 28, and a right
      // edge at 420 in a width of 400 gives -28.
      const across = left < 8 ? 8 - left : right > clientWidth - 8 ? clientWidth - 8 - right : 0;
      if (top < 8 || across) map.pan(across, Math.max(0, 8 - top));
    }
    place() {
      const { x, y } = this.#map!.toScreen(this.#at);
      // The offset is in pixels and added after the projection, so it stays the same at any zoom.
      this.dom.style.transform = `translate(${x + this.#offset.x}px, ${y + this.#offset.y}px)`;
    }
    close() {
      this.#map?.remove([this]);
    }
    remove() {
      this.dom.remove();
    }
  }

  type Done = (status: string, result: unknown) => void;
  /** As the service answers: later, and with a refusal for a key that it doesn't know. */
  function answer(done: Done, find: () => object | string): void {
    const isKnown = !key.startsWith("wrong");
    // The key is checked first, then the security code. False means that nothing stands in the
    // way.
    const refusal = isKnown ? !scope._AMapSecurityConfig?.securityJsCode && "INVALID_USER_SCODE" : "INVALID_USER_KEY";
    // On a refusal find isn't run, so a refused search draws no route. Otherwise it runs at once,
    // and just the answer waits.
    const result = refusal || find();
    setTimeout(() => {
      // A string stands for failure: "no_data" is passed as its own status, any other code as the
      // result of "error".
      if (typeof result !== "string") done("complete", { info: "OK", ...result });
      else done(result === "no_data" ? result : "error", result);
    }, 40);
  }

  class Geocoder {
    getLocation(address: string, done: Done) {
      answer(done, () => {
        const found = findAddress(address) as (Place & { province: string; city: string; district: string }) | null;
        if (!found) return "no_data";
        const { lng, lat, province, city, district } = found;
        return { geocodes: [{ location: new LngLat(lng, lat), addressComponent: { province, city, district } }] };
      });
    }
  }

  class DistrictSearch {
    search(adcode: string, done: Done) {
      answer(done, () => {
        const region = places.find((place) => place.adcode === adcode);
        // The country has no entry in places, so its code must be let through here.
        if (!region && adcode !== "100000") return "no_data";
        const center = (place: Place) => ({ ...place, center: new LngLat(place.lng, place.lat) });
        const country = { name: "中华人民共和国", adcode, center: new LngLat(104, 36) };
        const districtList = places.filter(({ parent }) => parent === adcode).map(center);
        return { districtList: [{ ...(region ? center(region) : country), districtList }] };
      });
    }
  }

  const point = ([lng, lat]: Pair) => ({ lng, lat });

  class Driving implements Overlay {
    readonly #map: StandInMap | undefined;
    readonly #dom = document.createElementNS("http://www.w3.org/2000/svg", "svg");
    #course: Point[] = [];
    constructor({ map }: { map?: StandInMap }) {
      this.#map = map;
      this.#dom.style.cssText = "position: absolute; inset: 0; width: 100%; height: 100%; pointer-events: none";
      this.#dom.setAttribute("class", "amap-route");
    }
    search(from: Pair, to: Pair, { waypoints }: { waypoints: Pair[] }, done: Done) {
      answer(done, () => {
        // The returned string reaches the caller as an "error", before anything is drawn.
        if (waypoints.length > 16) return "OVER_WAYPOINTS_LIMIT";
        const stops = [from, ...waypoints, to];
        // Without a map the route is just calculated.
        if (this.#map) this.#show(stops.map(project));
        return { routes: [{ ...roadBetween(stops.map(point)), steps: stops }] };
      });
    }
    /** Streets lead along and across, so the way to the next stop turns once. */
    #show(stops: Point[]) {
      // Even legs go across first, odd ones down first: from (0, 0) to (2, 1) the first leg turns
      // at (2, 0). This shapes the drawing alone; the distance comes from the stops.
      this.#course = stops.flatMap((stop, at) => {
        const next = stops[at + 1];
        return next ? [stop, at % 2 ? { x: stop.x, y: next.y } : { x: next.x, y: stop.y }] : [stop];
      });
      const map = this.#map!;
      const spread = (axis: "x" | "y") => stops.map((stop) => stop[axis]);
      const [left, right] = [Math.min(...spread("x")), Math.max(...spread("x"))];
      const [top, bottom] = [Math.min(...spread("y")), Math.max(...spread("y"))];
      const { clientWidth, clientHeight } = map.container;
      // The largest scale at which both spans fit with 60 px free on each side. The 1e-6 stands in
      // for a span of zero, when stops share a coordinate.
      const fits = Math.min(
        (clientWidth - 120) / (right - left || 1e-6),
        (clientHeight - 120) / (bottom - top || 1e-6),
      );
      // Undoes the map's scale: a fit of 2048 gives zoom 3. The limit of 15 keeps stops that lie
      // close together from zooming in too far.
      map.zoom = Math.min(15, Math.log2(fits / 256));
      map.center = { x: (left + right) / 2, y: (top + bottom) / 2 };
      // Comes after the new zoom and center, which attach uses to place the line; draw then brings
      // the land and the other overlays along.
      map.add([this]);
      map.draw();
    }
    attach(map: StandInMap) {
      // Directly after the canvas, so the line lies above the land but below the markers, which
      // are appended at the end.
      map.canvas.after(this.#dom);
      this.place();
    }
    place() {
      const line = this.#course.map((stop) => this.#map!.toScreen(stop)).map(({ x, y }) => `${x},${y}`);
      const stroke = (color: string, width: number) =>
        `<polyline points="${line.join(" ")}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linejoin="round" stroke-linecap="round"/>`;
      // The white line below shows 1.5 px on each side of the green one.
      this.#dom.innerHTML = stroke("#ffffff", 9) + stroke("#2f8f5b", 6);
    }
    clear() {
      this.#map?.remove([this]);
    }
    remove() {
      this.#dom.remove();
    }
  }

  class Transfer {
    readonly #city: string;
    constructor({ city }: { city: string }) {
      this.#city = city;
    }
    search(from: Pair, to: Pair, done: Done) {
      answer(done, () => {
        if (!this.#city) return "no_data";
        const { distance, time } = roadBetween([from, to].map(point));
        // Takes 1.6 times the driving time: 1000 s become 1600.
        return { plans: [{ distance, time: Math.round(time * 1.6) }] };
      });
    }
  }

  scope.AMap = {
    ...{ Map: StandInMap, Marker, InfoWindow, Pixel, LngLat, Geocoder, DistrictSearch, Driving, Transfer },
    // Everything is there already, so the names are ignored; ready is still called later, not
    // within the call.
    plugin: (_names: string[], ready: () => void) => setTimeout(ready),
  };
}
