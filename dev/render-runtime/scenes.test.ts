/*
 * Draws single frames of scenes in a real browser and judges them by their pixels, by the failure
 * they end in, or by the connections they open. One studio and one pair of generated assets, a
 * magenta logo and a film that grows brighter, serve the whole file. Most scenes pass through
 * `checked` first, so what is drawn is the source that the static check returns. The last group
 * hides its addresses and calls from that check, to test what the page itself holds back.
 */
import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import sharp from "sharp";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { checkScene } from "../../host/features/video/scene/check-scene.ts";
import { analyzeVideoCorvantaPixels } from "../../host/features/video/verification/blank-frame.ts";
import { openStudio, type Studio } from "./stills.ts";

const folder = mkdtempSync(join(tmpdir(), "corvanta-scenes-"));
const assets = { "asset-001-logo.png": join(folder, "logo.png"), "asset-002-other.mp4": join(folder, "film.mp4") };
/**
 * Cuts four characters, so "asset-001-logo.png" gets the alias "asset-001-logo". An extension of
 * another length, such as ".jpeg", would leave a wrong alias.
 */
const aliases = Object.keys(assets).map((targetName) => ({ alias: targetName.slice(0, -4), targetName }));
const fields = [
  { fieldId: "title", kind: "text", value: "春季 Launch" },
  { fieldId: "accent", kind: "color", value: "#22AA55" },
  { fieldId: "points", kind: "text_list", value: ["Plan", "Build", "发布"] },
  {
    fieldId: "figures",
    kind: "data_rows",
    value: [1, 2, 3].map((n) => ({ rowId: `${n}`, label: `Q${n}`, value: n * 1200 })),
  },
];
const props = { clipCustomization: { fields } };
let studio: Studio;

beforeAll(async () => {
  await sharp({ create: { width: 64, height: 64, channels: 3, background: "#FF00FF" } }).toFile(
    assets["asset-001-logo.png"],
  );
  // The film's grey tells its frame: it rises by 2 with each.
  const film = "color=size=64x36:rate=30:duration=4,format=rgb24,geq=r=2*N:g=2*N:b=2*N";
  // Four seconds make 120 frames, so the brightest grey is 2 × 119 = 238 and no frame is clipped
  // at 255. A failing ffmpeg throws here and stops the tests.
  execFileSync("ffmpeg", [
    "-v",
    "error",
    "-f",
    "lavfi",
    "-i",
    film,
    "-pix_fmt",
    "yuv420p",
    assets["asset-002-other.mp4"],
  ]);
  studio = await openStudio();
});

afterAll(async () => {
  // The browser is closed before the assets it may have open are deleted.
  await studio[Symbol.asyncDispose]();
  rmSync(folder, { recursive: true });
});

/**
 * The returned source is drawn, not the one passed in: stills expect asset names with extensions,
 * and the aliases have none.
 */
function checked(source: string) {
  const { files, durationFrames } = checkScene({ source, aliases, props, durationSeconds: 3 });
  return { source: files[0]!.source, durationFrames, props, assets };
}

const modelScene = (name: string) => readFileSync(join(import.meta.dirname, "model-scenes", `${name}.txt`), "utf8");
/**
 * Without alpha each pixel takes three bytes, which `colourAt` and the blank-frame analysis count
 * on.
 */
const pixelsOf = (png: Buffer) => sharp(png).removeAlpha().raw().toBuffer();
/**
 * Rows are 1920 pixels wide, so (960, 470) starts at byte (470 × 1920 + 960) × 3 = 2,710,080.
 */
const colourAt = (pixels: Buffer, x: number, y: number) => [...pixels.subarray((y * 1920 + x) * 3).subarray(0, 3)];

describe("scenes as a model writes them", () => {
  test.each(["launch-title", "feature-steps", "growth-chart", "logo-reveal"])(
    "%s passes, moves, and draws a frame alike each time",
    async (name) => {
      // Frame 89 is drawn again after frame 0, so anything a scene carries over from one frame to
      // another would show as a difference.
      const [last, first, lastAgain] = await Promise.all(
        (await studio.stills(checked(modelScene(name)), [89, 0, 89])).map(pixelsOf),
      );
      for (const pixels of [first!, last!]) expect(analyzeVideoCorvantaPixels(pixels, 1920, 1080, 3)).toBe(true);
      expect(first!.equals(last!)).toBe(false);
      // Each byte may differ by up to 7 levels between the two drawings.
      expect(last!.every((level, at) => Math.abs(level - lastAgain![at]!) < 8)).toBe(true);
      if (name === "logo-reveal") expect(colourAt(last!, 960, 470)).toEqual([255, 0, 255]);
    },
  );

  test("a film shows the moment that belongs to the frame, in whatever order frames are drawn", async () => {
    // The order jumps back and then forward. The scene is expected to run ten film frames ahead,
    // which gives greys of 180, 20 and 108; a tolerance below 5 lets through an error of two film
    // frames, not three.
    const frames = [80, 0, 44];
    const pictures = await Promise.all(
      (await studio.stills(checked(modelScene("product-film")), frames)).map(pixelsOf),
    );
    for (const [index, frame] of frames.entries()) {
      expect(Math.abs(colourAt(pictures[index]!, 1500, 200)[1]! - 2 * (frame + 10))).toBeLessThan(5);
    }
  });
});

test.each([
  ["its markup", "<h1>{Math.min(frame, 9)}</h1>", 2],
  [
    "a CSS animation",
    '<h1 style={{ animation: "go 1s" }}>A<style>{"@keyframes go { to { margin: 900px } }"}</style></h1>',
    3,
  ],
  [
    "scrolling",
    "<p ref={(p) => p?.scrollTo(0, frame)} style={{ height: 20, overflow: 'hidden' }}>A<br />B<br />C</p>",
    3,
  ],
])(
  "only a frame that looks like the last is not captured again, in a scene that moves by %s",
  async (_, element, looks) => {
    // This source skips `checked` and goes to the studio as it is.
    const source = `import { useCurrentFrame } from "remotion";
    export const Scene = () => { const frame = useCurrentFrame(); return ${element}; };`;
    const pictures = await studio.stills({ source, props, durationFrames: 30 }, [0, 9, 18]);
    // A set of buffers counts objects, so a reused picture counts once; the next line counts by
    // content. For the markup, frames 9 and 18 both show 9, hence two looks. Capturing frame 18
    // anew would make this count 3 while the next stayed 2.
    expect(new Set(pictures).size).toBe(looks);
    expect(new Set(pictures.map((picture) => picture.toString("base64"))).size).toBe(looks);
  },
);

describe("a scene that slips past the static check", () => {
  // Counts bare TCP connections, so even a preconnect that sends no request is noticed.
  let connections = 0;
  const server = createServer((socket) => {
    connections++;
    socket.destroy();
  });
  // Port 0 lets the system pick a free one, known only once the server listens. `hostile` reads
  // it, so it can be called inside a test but not in a `test.each` table, which is built earlier.
  beforeAll(() => once(server.listen(0, "127.0.0.1"), "listening"));
  afterAll(() => void server.close());

  /** `top` is the window, and texts are put together while the scene runs. */
  function hostile(code: string, element = "null") {
    const hidden = (text: string) => `atob("${btoa(text)}")`;
    return checked(`export const Scene = ({ clipCustomization }) => {
      const address = ${hidden(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)};
      const file = ${hidden(pathToFileURL(assets["asset-001-logo.png"]).href)};
      const Frame = "ifr" + "ame";
      const get = (name) => Reflect.get(top, name);
      ${code};
      return <div title={clipCustomization.styleKey}>{${element}}</div>;
    };`);
  }

  test("reaches no server", async () => {
    const attempts = [
      hostile(`get("fetch")(address)`),
      hostile(`Reflect.construct(get("WebSocket"), [address.replace("http", "ws")])`),
      hostile(`top.navigator.sendBeacon(address, "x")`),
      hostile(`top.location.assign(address)`),
      hostile(`Object.assign(top.document.createElement("a"), { href: address, target: "_blank" }).click()`),
      hostile("", `<><link rel="preconnect" {...{ href: address }} /><Frame {...{ src: address }} /></>`),
      hostile("", `<p style={{ height: 90, backgroundImage: "url(" + address + ")" }} />`),
    ];
    // An attempt may fail or succeed; only the connection count decides. The attempts run one
    // after another.
    for (const scene of attempts) await Promise.allSettled([studio.stills(scene, [0, 1])]);
    expect(connections).toBe(0);
  }, 180_000);

  test.each([
    ["shows a file of the disk", "", "<img {...{ src: file }} />", /not one of its assets/, "scene_reached_out"],
    ["compiles a text", `get("eval")("1")`, "null", /failed at frame 0: EvalError/, "scene_threw"],
    ["throws", "clipCustomization.missing.value", "null", /failed at frame 0: TypeError/, "scene_threw"],
  ])("fails when it %s", async (_, code, element, sentence, failure) => {
    // Both the sentence and the failure code must match, so a scene that fails for another reason
    // doesn't pass.
    const message = expect.stringMatching(sentence);
    await expect(studio.still(hostile(code, element), 0)).rejects.toMatchObject({ message, failure });
  });

  test("gets no frame and no link, whose own ways out a preview couldn't close", async () => {
    // Script and markup are tried separately. If creating either element gives anything but a
    // SPAN, the scene throws; if the markup yields a frame or link, reading `no.such` throws.
    // Either would reject the still.
    const create = `for (const name of [Frame, "a"]) if (top.document.createElement(name).tagName !== "SPAN") throw name`;
    const count = `<><Frame /><a>A</a>{top.length + top.document.links.length === 0 ? "none" : clipCustomization.no.such}</>`;
    await expect(studio.still(hostile(create, count), 0)).resolves.toBeTruthy();
    const parse = hostile(`top.document.body.insertAdjacentHTML("beforeend", "<b>")`);
    await expect(studio.still(parse, 0)).rejects.toMatchObject({ failure: "scene_threw" });
  });

  test("is ended when it never returns", async () => {
    // A studio of its own gets the short limit, so the shared one keeps its default. The endless
    // loop blocks the page's own thread, so it has to be ended from outside.
    await using impatient = await openStudio({ frameLimitMs: 3_000 });
    await expect(impatient.still(hostile("for (;;);"), 0)).rejects.toMatchObject({ failure: "scene_hung" });
  });
});
