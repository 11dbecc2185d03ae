import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { standInMapScript } from "../../../../dev/map/serve-sdk.ts";
import { countClicks } from "../../../controls/floating/click-count.ts";
import type { FrameMessage, MapCalls } from "./frame-messages.ts";
import { runMapFrame } from "./frame-program.ts";
import { parseDistrictSdkResult, readCenter } from "./regions.ts";

const frame = document.createElement("iframe");
const heard: FrameMessage[] = [];
/**
 * Other windows may post to this page too; only what comes from the frame is kept.
 */
const receive = ({ data, source }: MessageEvent) => source === frame.contentWindow && heard.push(data);
let calls = 0;

beforeAll(async () => {
  addEventListener("message", receive);
  const script = URL.createObjectURL(new Blob([standInMapScript("key")], { type: "text/javascript" }));
  const settings = { script, securityJsCode: "code", plugins: [] };
  // The functions go into the markup as their source text, which is why they can't refer to
  // anything in their modules. The settings go in as JSON.
  frame.srcdoc = `<body><script>(${runMapFrame})(${JSON.stringify(settings)}, ${readCenter}, ${countClicks})</script>`;
  document.body.append(frame);
  // Calls sent before this message would find no script to work with.
  await vi.waitUntil(() => heard.some(({ kind }) => kind === "loaded"), { timeout: 20_000 });
});
afterAll(() => {
  removeEventListener("message", receive);
  frame.remove();
});

async function ask<Name extends keyof MapCalls>(name: Name, ...args: Parameters<MapCalls[Name]>): Promise<unknown> {
  // Ids start at 1 and are never reused, so an answer left in the list from an earlier call can't
  // be taken for this one.
  const id = ++calls;
  frame.contentWindow!.postMessage({ id, name, args }, "*");
  const answer = () => heard.find((message) => message.kind === "answer" && message.id === id);
  await expect.poll(answer).toBeDefined();
  return answer();
}

const guangzhou = { lng: 113.26, lat: 23.13 };
const shenzhen = { lng: 114.06, lat: 22.54 };

test("what the map's script finds leaves the frame as plain data", async () => {
  expect(await ask("geocode", "广东省深圳市南山区科技园路1号")).toMatchObject({
    value: {
      status: "complete",
      result: {
        geocodes: [{ location: { lng: expect.any(Number) }, addressComponent: { city: "深圳市", district: "南山区" } }],
      },
    },
  });
  const districts = (await ask("searchDistrict", "440000")) as { value: { result: unknown } };
  // The parser used here gets the result after it has left the frame, so this also shows that the
  // centre survives as plain numbers.
  const { center, subs } = parseDistrictSdkResult(districts.value.result);
  expect(center).toEqual({ lng: 113.27, lat: 23.13 });
  expect(subs).toContainEqual({ name: "深圳市", adcode: "440300", ...shenzhen });
  const distance = expect.any(Number);
  expect(await ask("measureDriving", [guangzhou, shenzhen])).toMatchObject({
    value: { result: { routes: [{ distance }] } },
  });
  expect(await ask("measureTransit", "广州市", guangzhou, shenzhen)).toMatchObject({
    value: { result: { plans: [{ distance }] } },
  });
});

test("a failing call is answered, and a customer is added by the button on its card", async () => {
  // No map named "plan" exists yet, so the call throws inside the frame. The error has to come
  // back as an answer, or the page would wait for ever.
  expect(await ask("drawRoute", "plan", [guangzhou, shenzhen])).toMatchObject({ error: expect.any(String) });
  await ask("createMap", "plan", { zoom: 10, center: shenzhen, mapStyle: "amap://styles/dark" });
  const card = '<button data-fs-plan-add-site="site-1">＋</button>';
  await ask("drawMarkers", "plan", [{ ...shenzhen, title: "客户", content: "<i>＋</i>", card, opensOn: "click" }]);
  const inside = frame.contentDocument!;
  // The card opens on a click here, so its button exists only after the marker has been clicked.
  inside.querySelector<HTMLElement>(".amap-marker i")!.click();
  inside.querySelector<HTMLElement>("[data-fs-plan-add-site]")!.click();
  await expect.poll(() => heard).toContainEqual({ kind: "add", siteId: "site-1" });
  await ask("destroyMap", "plan");
  expect(inside.querySelector(".map")).toBeNull();
});

test("a click on a group leads nearer, the view is told, and markers that stay aren't made anew", async () => {
  await ask("createMap", "customers", { zoom: 6, center: guangzhou, mapStyle: "" });
  const group = { ...shenzhen, title: "9000 家客户", content: "<i>9000</i>", leadsNearer: true };
  const customer = { ...guangzhou, title: "客户", content: "<b></b>", card: "客户" };
  // The same customer is given twice on purpose: equal markers must be counted and not merged.
  await ask("drawMarkers", "customers", [group, customer, customer]);
  const inside = frame.contentDocument!;
  const drawn = () => [...inside.querySelectorAll(".amap-marker b")];
  const before = drawn();
  inside.querySelector<HTMLElement>(".amap-marker i")!.click();
  const near = (degrees: number) => expect.closeTo(degrees, 6);
  // The map starts at zoom 6 and a group's click adds 2, hence 8. The centre is compared loosely,
  // as the map may return it with rounding.
  const view = { center: { lng: near(shenzhen.lng), lat: near(shenzhen.lat) }, zoom: 8 };
  await expect.poll(() => heard).toContainEqual({ kind: "moved", map: "customers", view });
  // The group is gone from the new list and must vanish, while both customers remain.
  await ask("drawMarkers", "customers", [customer, customer]);
  expect([before.length, drawn()]).toEqual([2, before]);
  expect(inside.querySelector(".amap-marker i")).toBeNull();
  await ask("destroyMap", "customers");
});
